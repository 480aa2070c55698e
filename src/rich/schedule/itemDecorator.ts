import { add } from "#core/dates/calendar";
import type { Gesture } from "#screen/gestures";
import { Base } from "#toolkit/classes/base";
import { published } from "#toolkit/classes/publish";
import type { Schedule } from "./schedule";
import type { ScheduleItem } from "./scheduleItem";
import type { Span } from "./times";

type Handler = "onTopDragStart" | "onTopDrag" | "onBottomDragStart" | "onBottomDrag" | "onResizeDragEnd";
const handleEvents: readonly (readonly ["top" | "bottom", string, Handler])[] = [
  ["top", "dragstart", "onTopDragStart"],
  ["top", "drag", "onTopDrag"],
  ["top", "dragend", "onResizeDragEnd"],
  ["bottom", "dragstart", "onBottomDragStart"],
  ["bottom", "drag", "onBottomDrag"],
  ["bottom", "dragend", "onResizeDragEnd"],
];

/** What an item does in its own way in a day's column and in the band above the days: where it stands, and how it moves. */
@published("Quovane.controls.ScheduleItemDecorator")
export class ScheduleItemDecorator extends Base {
  component!: ScheduleItem;

  override construct({ component }: { component: ScheduleItem }): void {
    super.construct({});
    this.component = component;
    if (component.getIsDragging()) this.updateDateOnDrag();
    if (component.getIsEditable()) {
      this.addResizeEventHandlers();
      this.fitComponent();
    } else this.unfitComponent();
    this.updateDateTimeTitle();
    this.updatePositionByDate(component.startDate, component.dueDate);
  }

  protected get schedule(): Schedule {
    return this.component.schedule as Schedule;
  }

  getComponent(): ScheduleItem {
    return this.component;
  }

  // Handles

  addResizeEventHandlers(): void {
    const handles = this.component.getHandles();
    for (const [handle, event, handler] of handleEvents) handles?.[handle].on(event, handler, this);
  }

  onTopDragStart(gesture: Gesture): void {
    this.startResize(gesture);
  }

  onTopDrag(gesture: Gesture): void {
    if (this.component.getDrag()) this.resizeTop(gesture);
  }

  onBottomDragStart(gesture: Gesture): void {
    this.startResize(gesture);
  }

  onBottomDrag(gesture: Gesture): void {
    if (this.component.getDrag()) this.resizeBottom(gesture);
  }

  onResizeDragEnd(): void {
    if (this.component.getDrag()) this.endResize();
  }

  startResize(gesture: Gesture): void {
    this.fitComponent();
    this.component.dragStart(gesture);
  }

  endResize(): void {
    this.unfitComponent();
    this.component.dragEnd();
  }

  resizeTop(_gesture: Gesture): void {}

  resizeBottom(_gesture: Gesture): void {}

  // Dates and places

  /** Whole days on, at the same time of day. */
  getDateByXDiff(date: Date, days: number): Date {
    return add(date, "day", days);
  }

  updatePositionByDate(start: Date | null, due: Date | null): void {
    if (start) this.updateStartPosition(start, due);
    if (due) this.updateEndPosition(start ?? this.component.startDate, due);
  }

  updateStartPosition(_start: Date, _due?: Date | null): void {}

  updateEndPosition(_start: Date | null, _due: Date): void {}

  updateDateTimeTitle(): void {}

  /** The item has come into this kind of place under the finger: its dates fit it from now on. */
  updateDateOnDrag(): void {}

  protected moveTo({ start, due }: Span): void {
    this.component.setConfig({ startDate: start, dueDate: due });
  }

  // While it is moved

  /** Takes all the room that there is. */
  fitComponent(): void {}

  unfitComponent(): void {}

  /** The finger is over another column, so many days from where the drag began. */
  onXChange(_x: number, days: number): void {
    const { from } = this.component.getDrag() ?? {};
    if (!from) return;
    this.moveTo({ start: this.getDateByXDiff(from.start, days), due: this.getDateByXDiff(from.due, days) });
  }

  /** The finger is over another row, so many rows from where the drag began. */
  onYChange(_y: number, _rows: number): void {}

  onDateChange(): void {}

  override destroy(): void {
    if (this.isDestroyed) return;
    this.unfitComponent();
    const handles = this.component.getHandles();
    for (const [handle, event, handler] of handleEvents) handles?.[handle].un(event, handler, this);
    super.destroy();
  }
}
