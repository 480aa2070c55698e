import { cancellableOperationManager } from "#core/operations/cancellableOperationManager";
import { genGuid } from "#core/values/guid";
import { SearchInputField } from "#screen/fields/textKinds";
import { DelayedTask } from "#screen/helpers/delayedTask";
import { options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";

/**
 * A search box that searches by itself when the user pauses. Raises "deferredchange" (field) as the text is typed, and
 * "searchchange" (field) when it is to be searched for.
 */
@published("Quovane.controls.SearchField", { also: ["Quovane.SearchField"], type: "qvsearchfield" })
export class SearchField extends options(SearchInputField, {
  /** How many milliseconds no key is pressed before a search; 0 searches at once. */
  deferredSearchDelay: 1000,
  /** Swallows the next search. */
  ignoreChangeValue: false,
}) {
  /** The text last searched for. */
  private searched = "";
  private isBeingChanged = false;
  private task: DelayedTask | null = null;
  private cancellationId: string | null = null;

  override initialize(): void {
    super.initialize();
    this.on("clearicontap", "change", this);
    this.on("action", "change", this);
    this.own(() => this.dropTask());
  }

  updateDeferredSearchDelay(delay: number): void {
    this.dropTask();
    if (delay <= 0) return;
    this.cancellationId = genGuid();
    this.task = DelayedTask.create({ fn: () => this.searchIfChanged(), cancellationId: this.cancellationId });
  }

  private dropTask(): void {
    this.task?.destroy();
    this.task = null;
    if (this.cancellationId) cancellableOperationManager.cancel(this.cancellationId);
    this.cancellationId = null;
  }

  /** Dictated and suggested words come without a key. */
  override onInput(event: InputEvent): void {
    this.isBeingChanged = true;
    super.onInput(event);
    this.onDeferredChange();
  }

  /** Keyboards add a blank to each word that they suggest: at the ends it counts nowhere. */
  override getValue(): unknown {
    const value = super.getValue();
    return typeof value === "string" ? value.trim() : value;
  }

  onDeferredChange(): void {
    this.fire("deferredchange", this);
    if (this.task) this.task.delay(this.deferredSearchDelay);
    else this.searchIfChanged();
  }

  private searchIfChanged(): void {
    if (this.getSearchText() !== this.searched) this.change();
    this.isBeingChanged = false;
  }

  /** What is looked for: a text that is being typed only once it is searched for, since the user may take it back before. */
  getSoughtText(): string {
    return this.isBeingChanged ? this.searched : this.getSearchText();
  }

  private getSearchText(): string {
    return String(this.getValue() ?? "");
  }

  /** Searches for the text as it is now. */
  change(): void {
    this.searched = this.getSearchText();
    this.isBeingChanged = false;
    if (this.ignoreChangeValue) this.ignoreChangeValue = false;
    else this.fire("searchchange", this);
  }

  /** Empties the box; nobody hears of it. */
  clearValue(): void {
    this.suspendEvents();
    this.setValue("");
    this.resumeEvents(true);
    this.searched = "";
    this.isBeingChanged = false;
  }
}
