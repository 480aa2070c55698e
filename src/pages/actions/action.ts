import { busyMask } from "#controls/masks/busyMask";
import { messageBox } from "#controls/messages/messageBox";
import type { Exception } from "#core/failures/exception";
import { findText } from "#core/texts/texts";
import { bitMask } from "#core/values/bitMask";
import { ActionIcons, ChangeModes } from "#core/vocabulary/pages";
import { isSilence } from "#toolkit/answer";
import { abstractCall } from "#toolkit/classes/define";
import { options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import { Evented } from "#toolkit/events";
import { type Turn, Turns } from "#toolkit/turns";
import { pageNavigator } from "../navigation/pageNavigator";
import type { ActionManager } from "./actionManager";

/** What pages, lists and pickers read of an action: its options, and whatever else it was configured with. */
export interface ActionSettings {
  name: string | null;
  title: string | null;
  iconCls: string;
  position?: unknown;
  [further: string]: unknown;
}

/**
 * Something that a user can start. Raises "executionstart" (action), and when all is done "executionend" (action, whether
 * it was).
 */
@published("Quovane.core.action.AbstractAction")
export class AbstractAction extends options(Evented, {
  name: null as string | null,
  title: null as string | null,
  iconCls: ActionIcons.Default as string,
  /** Whether the busy mask is shown from start to end. */
  useMask: false,
}) {
  settings!: ActionSettings;

  override construct(config: Record<string, unknown>): void {
    super.construct(config);
    this.settings = { ...this.getCurrentConfig(), ...config, title: this.title } as ActionSettings;
  }

  updateTitle(title: string | null): void {
    if (this.settings) this.settings.title = title;
  }

  executionStart(): void {
    if (this.useMask) busyMask.show();
    this.fire("executionstart", this);
  }

  executionEnd(success: boolean): void {
    if (this.useMask) busyMask.hide();
    this.fire("executionend", this, success);
  }

  execute(..._args: unknown[]): void {
    abstractCall(this, "execute");
  }
}

/** The name of a setting that has to be true, or a question about all of them. */
export type ActionCondition = string | ((config: Readonly<Record<string, unknown>>) => unknown) | null;

/** Something that can be done on a page, mostly with its record. Alone it only tells that it was chosen. */
@published("Quovane.core.action.Base", { also: ["Quovane.ActionBase"] })
export class ActionBase extends options(AbstractAction, {
  type: null as string | null,
  /** What it does to records: a mask of `ChangeModes`. */
  changeMode: ChangeModes.Read as number,
  /** Of the present execution, as is what the page hands over. */
  record: null as unknown,
  actionConfig: null as object | null,
  useMask: true,
}) {
  manager: ActionManager | null = null;

  override construct(config: Record<string, unknown>): void {
    super.construct(config);
    this.initialize();
  }

  initialize(): void {}

  /** Takes a text or its key. */
  applyTitle(title: string | null): string | null {
    return title && (findText(title) ?? title);
  }

  override execute(record?: unknown, actionConfig?: object | null): void {
    this.setConfig({ record: record ?? null, actionConfig: actionConfig ?? null });
    this.executionStart();
  }

  /** Whoever has gone on to another page expects nothing more of what he has chosen here. */
  getServed(): unknown {
    return pageNavigator.getAllHistoryItems().at(-1);
  }

  /** Does the work of an execution, which answers whether it was done, and then ends it, once. A failure is shown. */
  protected async perform(work: (turn: Turn) => Promise<boolean>): Promise<void> {
    let isDone = false;
    let failure: unknown = null;
    try {
      isDone = await work(new Turns(this).begin());
    } catch (error) {
      if (!isSilence(error)) failure = error;
    }
    this.executionEnd(isDone);
    if (failure) messageBox.showException(failure as Exception);
  }

  isExecutable(condition?: ActionCondition, changeMode?: unknown): boolean {
    return this.isExecutableByCondition(condition) && this.isExecutableByChangeMode(changeMode);
  }

  isExecutableByCondition(condition?: ActionCondition): boolean {
    if (typeof condition === "string") return this.initialConfig[condition] === true;
    return typeof condition !== "function" || condition(this.initialConfig) === true;
  }

  /** Whether the page allows all that the action does. */
  isExecutableByChangeMode(changeMode?: unknown): boolean {
    return typeof changeMode !== "number" || bitMask.contains(changeMode, this.changeMode);
  }
}
