import "#core/platform/platform";
import { system } from "#core/platform/system";
import { text } from "#core/texts/texts";
import { truncate } from "#core/texts/truncate";
import { ListSelectMode } from "#core/vocabulary/enums";
import { Button } from "#screen/button";
import { Component } from "#screen/component";
import type { Gesture } from "#screen/gestures";
import type { ItemTemplate } from "#screen/lists/dataList";
import type { ListRow } from "#screen/lists/listRow";
import type { Scroller } from "#screen/scroller";
import { option, options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import { find } from "#toolkit/classes/registry";
import type { RecordModel } from "#toolkit/records/record";
import type { Store } from "#toolkit/records/store";
import { encodeText } from "#toolkit/text/html";
import { ListPaging } from "./listPaging";
import { RowDataList } from "./rowDataList";
import { type ColumnConfig, type ColumnEntry, type RowData, type RowTemplate, rowPieces } from "./rowTemplate";

const pullRefreshClass = "Quovane.controls.plugin.ListPullRefresh";

/**
 * The records of a store, each with an image, a title, a subtitle of several columns, a secondary column and labelled
 * columns below. Raises "beforeinitialize" (list), in which the columns may still be set, "beforeitemupdate" (list, row,
 * index) and "disclosuretap" (list, actions, record, row).
 */
@published("Quovane.controls.List", { also: ["Quovane.List"], type: "qvlist" })
export class List extends options(RowDataList, {
  primaryColumn: null as ColumnEntry | null,
  /** A path or function alone counts as a list of one; so it does for `groupColumns`. */
  subtitleColumns: null as readonly ColumnConfig[] | ColumnEntry | null,
  subtitleSeparator: " • ",
  secondaryColumn: null as ColumnEntry | null,
  secondaryColumnLabel: null as string | null,
  groupColumns: null as readonly ColumnConfig[] | ColumnEntry | null,
  /** Whether long values of several lines are shortened. */
  shouldTruncateSymbols: true,
  defaultImage: null as string | null,
  /** Shows the icon that a row's own values describe, where there is no image column. */
  useIcons: false,
  iconPosition: "left",
  showGroupTitle: false,
  /** What can be done with a record: offered through the rows' disclosure buttons. */
  actions: null as readonly unknown[] | null,
  /** Whether the text for an empty list waits for the first load. */
  deferEmptyText: true,
  noMoreRecordsText: option<Component | null, Component | boolean | string | null>(null),
  title: null as string | null,
  /** Whether the title scrolls with the rows, or stays above them. */
  isTitleFixed: true,
  listPaging: option<ListPaging | null, boolean>(true as unknown as ListPaging),
  pullRefresh: false,
}) {
  static MaxDisplaySymbols = system.isPhone ? 135 : 283;
  static MaxDisplayLines = 5;

  private titleComponent: Component | null = null;
  private retryButton: Button | null = null;

  override initialize(): void {
    this.fire("beforeinitialize", this);
    if (!this.itemTpl) this.itemTpl = this.getDefaultItemTpl();
    super.initialize();
  }

  // Rows

  /** The template that shows the columns set so far. */
  getDefaultItemTpl(): ItemTemplate {
    const template = this.getDefaultItemTplData();
    this.element.toggleCls("x-list-imaged", Boolean(template.imageColumn));
    return (data: RowData) => template.getRow(data);
  }

  getDefaultItemTplData(): RowTemplate {
    return {
      ...rowPieces,
      primaryColumn: this.primaryColumn,
      subtitleColumns: this.subtitleColumns,
      subtitleSeparator: this.subtitleSeparator,
      secondaryColumn: this.secondaryColumn,
      secondaryColumnLabel: this.secondaryColumnLabel,
      groupColumns: this.groupColumns,
      imageColumn: this.imageColumn,
      imagePrimaryColumn: this.getImagePrimaryColumn(),
      defaultImage: this.defaultImage,
      useImageFileSystemCache: this.useImageFileSystemCache(),
      useIcons: this.useIcons,
      iconPosition: this.iconPosition,
      shorten: this.shouldTruncateSymbols
        ? (value) => shorten(value, this.self as unknown as Limits)
        : (value) => value,
    };
  }

  override updateListItem(row: ListRow, index: number): void {
    this.fire("beforeitemupdate", this, row, index);
    super.updateListItem(row, index);
  }

  applyIconPosition(position: unknown): string | undefined {
    return typeof position === "string" ? position : undefined;
  }

  updateShowGroupTitle(isShown: boolean): void {
    this.element.toggleCls("x-list-group-titled", isShown);
    this.refresh();
  }

  override areGroupsNamed(): boolean {
    return this.showGroupTitle;
  }

  override updateMode(mode: ListSelectMode): void {
    this.element.toggleCls("qv-list-multiselect", mode === ListSelectMode.Multi);
    super.updateMode(mode);
  }

  override updateScrollable(scroller: Scroller | null, old?: Scroller | null): void {
    this.element.toggleCls("qv-noscrollable", !scroller);
    super.updateScrollable(scroller, old);
  }

  // Record actions

  updateActions(actions: readonly unknown[] | null): void {
    if (this.onItemDisclosure === null) this.onItemDisclosure = Boolean(actions?.length);
  }

  override updateOnItemDisclosure(disclosure: List["onItemDisclosure"]): void {
    this.element.toggleCls("qv-list-disclosure-showed", Boolean(disclosure));
    super.updateOnItemDisclosure(disclosure);
  }

  override onItemDisclosureTap(record: RecordModel, row: ListRow, _index: number, event: Gesture): void {
    this.fire("disclosuretap", this, this.actions, record, row);
    event.stop();
  }

  // Title and message

  updateTitle(title: string | null): void {
    if (!this.titleComponent) {
      this.titleComponent = this.createMainHeader();
      if (this.isTitleFixed) this.addComponentToScroller(this.titleComponent, true);
      else this.insert(0, this.titleComponent);
    }
    const isText = typeof title === "string";
    this.titleComponent.setConfig({ html: isText ? title : "", hidden: !isText });
  }

  createMainHeader(): Component {
    return Component.create({ docked: "top", cls: "qv-list-title" });
  }

  /** Takes whether there are records, or a text to be shown at once. */
  applyNoMoreRecordsText(
    given: Component | boolean | string | null,
    old?: Component | null,
  ): Component | null | undefined {
    this.retryButton?.hide();
    if (given instanceof Component) return given;
    const isShown = typeof given === "string" || given === false;
    if (!isShown && !old) return undefined;
    const message = old ?? Component.create({ cls: "x-list-message" });
    if (!old) this.addComponentToScroller(message);
    if (isShown) message.setConfig({ html: given || text("Sys.List_nomorerecords.label") });
    message.setConfig({ hidden: !isShown });
    return message;
  }

  updateNoMoreRecordsLabel(): void {
    if (this.store) this.setConfig({ noMoreRecordsText: this.store.getCount() > 0 });
  }

  /**
   * Says why there are no records, and may offer another try. Where they couldn't be read, a list without any would say that
   * there are none.
   */
  explainAbsence(exception: Failure | null | undefined, retry?: () => void): void {
    this.setConfig({ noMoreRecordsText: encodeText(reasonOf(exception)) });
    if (retry) this.offerRetry(retry);
  }

  private offerRetry(tap: () => void): void {
    this.retryButton?.destroy();
    this.retryButton = makeRetryButton(tap);
    this.addComponentToScroller(this.retryButton);
  }

  // Store and plugins

  override updateStore(store: Store | null, old?: Store | null): void {
    old?.un("load", "updateNoMoreRecordsLabel", this);
    store?.on("load", "updateNoMoreRecordsLabel", this);
    super.updateStore(store, old);
    if (store && !this.deferEmptyText) this.updateNoMoreRecordsLabel();
    else if (old) this.setConfig({ noMoreRecordsText: true });
  }

  override onStoreRefresh(store: Store, keepsPlace?: boolean): void {
    super.onStoreRefresh(store, keepsPlace);
    if (this.getRowCount() > 0) this.updateNoMoreRecordsLabel();
  }

  override onStoreAdd(store: Store, records: readonly RecordModel[]): void {
    super.onStoreAdd(store, records);
    this.updateNoMoreRecordsLabel();
  }

  override onStoreRemove(store: Store, records: readonly RecordModel[], places: readonly number[]): void {
    super.onStoreRemove(store, records, places);
    this.updateNoMoreRecordsLabel();
  }

  applyListPaging(isOn: boolean, old?: ListPaging | null): ListPaging | null {
    const present = old?.isDestroyed ? null : old;
    if (!isOn) present?.destroy();
    else if (!present) {
      const loadMoreText = text("Sys.ListPaging_loadmorerecords.label");
      return this.addPlugin(ListPaging.create({ autoPaging: true, loadMoreText }));
    }
    return isOn ? (present ?? null) : null;
  }

  updatePullRefresh(isOn: boolean): void {
    if (isOn && find(pullRefreshClass)) this.addPlugin({ xclass: pullRefreshClass });
  }

  override destroy(): void {
    if (this.isDestroyed) return;
    const parts = [this.titleComponent, this.noMoreRecordsText, this.retryButton, this.listPaging];
    super.destroy();
    for (const part of parts) part?.destroy();
  }
}

export interface Failure {
  getMessage?(): string | null;
  readonly message?: string | null;
}

export function reasonOf(failure: Failure | null | undefined): string {
  return failure?.getMessage?.() ?? failure?.message ?? text("Sys.Exception.UnknownError");
}

export function makeRetryButton(tap: () => void): Button {
  const caption = text("Sys.RetryConnectPage.RetryButton.Caption");
  return Button.create({ cls: "x-list-retry x-button-secondary", text: caption, listeners: { tap } });
}

type Limits = Pick<typeof List, "MaxDisplaySymbols" | "MaxDisplayLines">;

/** The first lines of a long text, and three dots for the others. */
function shorten(value: unknown, { MaxDisplaySymbols, MaxDisplayLines }: Limits): unknown {
  const given = String(value);
  const short = truncate(given, MaxDisplaySymbols, { linesLimit: MaxDisplayLines, truncateEmptyLines: true });
  // What is cut within a character reference, such as "&amp;", would be read as its first letters.
  return short === given ? value : `${short.replace(/&#?\w*$/, "")}...`;
}
