import type { Component } from "#screen/component";

/** What is edited in place, and how that is to end. */
export interface Editing {
  /** The editor, or the focused input of a plain field. */
  editComponent: Component | HTMLElement;
  /** What the editor stands in for; a plain field replaces nothing. */
  replacedComponent?: Component | null;
  /** Completing waits until the rules let the record be saved. */
  shouldExecuteRulesBeforeSave?: boolean;
  completeEditingCallback?: ((replaced: Component) => void) | null;
  cancelEditingCallback?: ((replaced: Component) => void) | null;
  /** Whoever asks for the end meanwhile isn't heard. */
  ignoreHiding?: boolean;
  /** It ends as soon as it may. */
  shouldClose?: boolean;
  /** The user is choosing: a value may come, or none. */
  isChoosing?: boolean;
  /** The rules look at what was changed. */
  editing?: boolean;
}

interface Reaction {
  changes?: Partial<Editing>;
  /** Whether the editing is asked to end. */
  stops?: boolean;
}

/** What each event means for the editing under way. */
const reactions = {
  fieldLeft: () => ({ stops: true }),
  /** The second time the touch is meant for what lies there. */
  touchedElsewhere: ({ shouldClose }) => ({
    changes: shouldClose ? { ignoreHiding: true } : { shouldClose: true },
    stops: true,
  }),
  lookupTapped: () => ({ changes: { ignoreHiding: true, isChoosing: true } }),
  /** The same value was chosen again, or none after all. */
  lookupKept: ({ isChoosing }) =>
    isChoosing
      ? { changes: { ignoreHiding: false, isChoosing: false, shouldExecuteRulesBeforeSave: false }, stops: true }
      : {},
  /** Without a choice there is nothing to check. */
  lookupClosed: ({ ignoreHiding }) => ({
    changes: ignoreHiding ? {} : { shouldExecuteRulesBeforeSave: false },
    stops: true,
  }),
  lookupChanges: () => ({ changes: { ignoreHiding: true, isChoosing: false } }),
  lookupChosen: () => ({ changes: { ignoreHiding: false }, stops: true }),
  lookupCleared: () => ({ changes: { shouldClose: true } }),
  /** The record that the user adds comes back as a change. */
  lookupAwaited: () => ({ changes: { ignoreHiding: true, shouldClose: false, isChoosing: true } }),
  detailEntered: () => ({ changes: { ignoreHiding: true, shouldClose: false } }),
  detailLeft: ({ editing }) => (editing ? {} : { changes: { ignoreHiding: false } }),
  detailChanges: () => ({ changes: { ignoreHiding: true, editing: true } }),
  detailChanged: () => ({ changes: { ignoreHiding: false, editing: false } }),
  pageLeft: () => ({ changes: { ignoreHiding: false, editing: false }, stops: true }),
  detailDeleted: () => ({ changes: { ignoreHiding: false }, stops: true }),
} satisfies Record<string, (editing: Editing) => Reaction>;
export type EditingEvent = keyof typeof reactions;

/** What the editing needs of its page, whose operations may be replaced. */
export interface EditingPage {
  completeInPlaceEditingComponent(isRejected?: boolean): void;
  doStopInPlaceEditingComponent(): void;
  updateInPlaceEditingConfig(changes?: Partial<Editing> | null): Editing | null;
  stopInPlaceEditingComponent(changes?: Partial<Editing> | null): void;
  executeAllRulesBeforeSave(success: () => void, failure?: (() => void) | null): unknown;
  showEditor(editing: Editing): void;
  hideEditor(editing: Editing): void;
  rejectChanges(): void;
}

/** The one editing in place that a page has at a time, from its start to its end. */
export class InPlaceEditing {
  current: Editing | null = null;
  /** The one whose end waits for the rules. */
  private ending: Editing | null = null;

  constructor(private readonly page: EditingPage) {}

  /** Takes the place of another editing: one that was closing has its changes kept. Or leaves it that place. */
  start(editing: Editing, cancelPrevious = true): void {
    if (this.current) {
      if (!cancelPrevious) return;
      this.endForNext();
    }
    if (editing.replacedComponent) this.page.showEditor(editing);
    this.current = editing;
  }

  endForNext(): void {
    this.page.completeInPlaceEditingComponent(!this.current?.shouldClose);
  }

  hear(event: EditingEvent): void {
    if (!this.current) return;
    const { changes, stops }: Reaction = reactions[event](this.current);
    if (stops) this.page.stopInPlaceEditingComponent(changes);
    else if (changes) this.page.updateInPlaceEditingConfig(changes);
  }

  update(changes?: Partial<Editing> | null): Editing | null {
    const { current } = this;
    if (!current) return null;
    Object.assign(current, changes);
    if (!current.ignoreHiding && current.shouldClose) this.page.doStopInPlaceEditingComponent();
    return current;
  }

  stop(changes?: Partial<Editing> | null): void {
    const editing = this.page.updateInPlaceEditingConfig(changes);
    if (editing && !editing.ignoreHiding) this.page.doStopInPlaceEditingComponent();
  }

  end(): void {
    const { current } = this;
    if (!current || current === this.ending) return;
    if (!current.shouldExecuteRulesBeforeSave) {
      this.page.completeInPlaceEditingComponent();
      return;
    }
    this.ending = current;
    const finish = (isValid: boolean) => {
      this.ending = null;
      if (isValid && current === this.current) this.page.completeInPlaceEditingComponent();
    };
    this.page.executeAllRulesBeforeSave(
      () => finish(true),
      () => finish(false),
    );
  }

  /** The page has gone, and neither takes the changes over nor back. */
  abandon(): void {
    const { current } = this;
    this.current = null;
    if (current?.replacedComponent) this.page.hideEditor(current);
  }

  complete(isRejected = false): void {
    const { current } = this;
    if (!current) return;
    this.current = null;
    const { replacedComponent, completeEditingCallback, cancelEditingCallback } = current;
    if (!replacedComponent) return;
    this.page.hideEditor(current);
    if (isRejected) this.page.rejectChanges();
    (isRejected ? cancelEditingCallback : completeEditingCallback)?.call(this.page, replacedComponent);
  }
}
