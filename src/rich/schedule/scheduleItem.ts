import { enumeration, type OneOf } from "#core/vocabulary/enumeration";
import { Component } from "#screen/component";
import { ScreenElement } from "#screen/element";
import { claimTouch, type Gesture } from "#screen/gestures";
import { classList, node, nodeFromMarkup } from "#screen/nodes";
import { options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import type { ScheduleItemDecorator } from "./itemDecorator";
import { MultiDayDecorator } from "./multiDayDecorator";
import type { Schedule } from "./schedule";
import { SingleDayDecorator } from "./singleDayDecorator";
import { endOfSpan } from "./times";

export const ScheduleItemStatus = enumeration(["Quovane.ScheduleItemStatus"], {
  New: 1,
  Done: 2,
  Overdue: 3,
  Canceled: 4,
});
export type ScheduleItemStatus = OneOf<typeof ScheduleItemStatus>;

const statusClasses: Readonly<Record<number, string>> = {
  [ScheduleItemStatus.Done]: "x-done",
  [ScheduleItemStatus.Overdue]: "x-overdue",
  [ScheduleItemStatus.Canceled]: "x-canceled",
};

const itemMarkup = `<div><button class="x-inner" type="button">
  <span class="x-schedule-item-title"></span> <span class="x-schedule-item-datetime"></span></button></div>`;
/** Hundreds are made at once: copies of one take half the time. */
let plainItem: HTMLElement | null = null;

/** As the styles have them, in pixels: above the text of an item, and of its lines. */
const textOffset = 4;
const lineHeight = 16;

/** The grid's measures, in pixels of the page. */
export interface Rects {
  readonly top: number;
  readonly left: number;
  readonly columnWidth: number;
  readonly scrollPositionY: number;
}

/** A drag under way: the column and row under the finger, and where and with what dates it began. */
interface Drag {
  x: number;
  y: number;
  readonly from: { readonly x: number; readonly y: number; readonly start: Date; readonly due: Date };
}

/**
 * One record on the schedule: in a column of its day, or in the band above the days. The schedule lets one at a time be moved
 * with a finger and be stretched by two handles. Raises "multiplicitychange" (item, whether it takes days).
 */
@published("Quovane.controls.ScheduleItem", { also: ["Quovane.ScheduleItem"] })
export class ScheduleItem extends options(Component, {
  baseCls: "x-schedule-item",
  schedule: null as Schedule | null,
  recordId: null as unknown,
  title: null as string | null,
  startDate: null as Date | null,
  dueDate: null as Date | null,
  status: ScheduleItemStatus.New as ScheduleItemStatus,
  readOnly: false,
}) {
  decorator: ScheduleItemDecorator | null = null;
  /** Taken when a drag begins. */
  scheduleRects: Rects | null = null;
  private takesDays: boolean | null = null;
  private drag: Drag | null = null;
  private handles: { readonly top: ScreenElement; readonly bottom: ScreenElement } | null = null;
  declare bodyElement: HTMLElement;
  declare timeElement: HTMLElement;
  declare private titleElement: HTMLElement;

  protected override createElement(): HTMLElement {
    plainItem ??= nodeFromMarkup(itemMarkup);
    const element = plainItem.cloneNode(true) as HTMLElement;
    this.bodyElement = element.firstElementChild as HTMLElement;
    this.titleElement = this.bodyElement.firstElementChild as HTMLElement;
    this.timeElement = this.bodyElement.lastElementChild as HTMLElement;
    return element;
  }

  override initialize(): void {
    super.initialize();
    this.setIsMultiDay(this.schedule?.getIsMultiDayByDate(this.startDate, this.dueDate) ?? false);
  }

  updateTitle(title: string | null): void {
    this.titleElement.textContent = title;
    this.decorator?.updateDateTimeTitle();
  }

  /** Names it to those who can't see where it stands; the name begins with what is written on it. */
  setNames(...names: readonly string[]): void {
    this.bodyElement.ariaLabel = [this.title, ...names].filter(Boolean).join(", ");
  }

  /** Its share of its day's width, in percent. */
  setLane(left: number, width: number): void {
    const { style } = this.element.dom;
    style.insetInlineStart = `${left}%`;
    style.width = `${width}%`;
  }

  /** Its height in pixels, and whether its times are written above the title. */
  setRoom(height: number, areTimesShown: boolean): void {
    const { style } = this.element.dom;
    style.height = `${height}px`;
    const lines = Math.floor((height - textOffset) / lineHeight) - (areTimesShown ? 1 : 0);
    style.setProperty("--lines", String(Math.max(1, lines)));
    this.timeElement.hidden = !areTimesShown;
  }

  updateStatus(status: ScheduleItemStatus, old?: ScheduleItemStatus): void {
    const { classList: present } = this.element.dom;
    if (old !== undefined) present.remove(...classList(this.getStatusCls(old)));
    present.add(...classList(this.getStatusCls(status)));
  }

  getStatusCls(status: ScheduleItemStatus): string {
    return statusClasses[status] ?? "x-new";
  }

  // Its kind

  getIsMultiDay(): boolean {
    return this.takesDays === true;
  }

  setIsMultiDay(isMultiDay: boolean): void {
    if (isMultiDay === this.takesDays) return;
    const { decorator: old } = this;
    old?.destroy();
    const config = { component: this };
    this.decorator = isMultiDay ? MultiDayDecorator.create(config) : SingleDayDecorator.create(config);
    this.takesDays = isMultiDay;
    if (old) this.fire("multiplicitychange", this, isMultiDay);
  }

  /** Puts the item where its dates say. */
  updatePosition(): void {
    this.decorator?.updateDateTimeTitle();
    this.decorator?.updatePositionByDate(this.startDate, this.dueDate);
  }

  updateScheduleItemTimeElements(): void {
    this.schedule?.updateScheduleItemTimeElements(this, true);
  }

  // Changing it

  getIsEditable(): boolean {
    return this.handles !== null;
  }

  setEditable(isEditable: boolean): void {
    if (isEditable === this.getIsEditable() || (isEditable && this.readOnly)) return;
    if (isEditable) this.createEditComponent();
    else this.destroyEditComponent();
    this.element.toggleCls("x-editable", isEditable);
  }

  createEditComponent(): void {
    const make = (cls: string) => {
      const handle = ScreenElement.of(node("div", cls, node("div", "x-knob")));
      this.element.append(handle);
      return handle;
    };
    this.handles = { top: make("x-resize-top"), bottom: make("x-resize-bottom") };
    const body = ScreenElement.of(this.bodyElement);
    body.on("dragstart", "onDragStart", this);
    body.on("drag", "onDrag", this);
    body.on("dragend", "onDragEnd", this);
    this.decorator?.addResizeEventHandlers();
  }

  destroyEditComponent(): void {
    if (this.getIsDragging()) this.cancelDrag();
    this.handles?.top.destroy();
    this.handles?.bottom.destroy();
    this.handles = null;
    const body = ScreenElement.of(this.bodyElement);
    body.un("dragstart", "onDragStart", this);
    body.un("drag", "onDrag", this);
    body.un("dragend", "onDragEnd", this);
  }

  getHandles(): ScheduleItem["handles"] {
    return this.handles;
  }

  // Places under the finger

  getX(pageX: number): number {
    return this.schedule?.getX(pageX, this.scheduleRects as Rects) ?? 0;
  }

  getY(pageY: number): number {
    return this.schedule?.getY(pageY, this.scheduleRects as Rects) ?? 0;
  }

  getCoords({ pageX, pageY }: Pick<Gesture, "pageX" | "pageY">): { x: number; y: number } {
    return { x: this.getX(pageX), y: this.getY(pageY) };
  }

  getMaxX(): number {
    return (this.schedule?.getDayList().length ?? 0) - 1;
  }

  isXInRange(x: number): boolean {
    return x >= 0 && x <= this.getMaxX();
  }

  /** Whether a point lies above the hours that can be seen, where the band is. */
  getIsMultiDayByYPosition(pageY: number): boolean {
    const { top, scrollPositionY } = this.scheduleRects as Rects;
    return pageY < top + scrollPositionY;
  }

  // A drag

  getIsDragging(): boolean {
    return this.drag !== null;
  }

  /** Whether the schedule could be measured when the last drag began. */
  isVisible(): boolean {
    return this.scheduleRects !== null;
  }

  /** The column and row under the finger, and what the drag under way began with: each of its steps counts from there. */
  getDrag(): Readonly<Drag> | null {
    return this.drag;
  }

  onDragStart(gesture: Gesture): void {
    this.decorator?.fitComponent();
    this.dragStart(gesture);
  }

  dragStart(gesture: Gesture): void {
    claimTouch();
    this.scheduleRects = this.schedule?.getRects() ?? null;
    if (!this.scheduleRects) return;
    // The finger has gone some way before that counts as a drag.
    const { pageX, pageY, deltaX, deltaY } = gesture;
    this.beginDrag(this.getCoords({ pageX: pageX - deltaX, pageY: pageY - deltaY }));
    this.setScrollDisabled(true);
  }

  private beginDrag({ x, y }: { x: number; y: number }): void {
    const { startDate: start, dueDate: due } = this;
    if (start && due) this.drag = { x, y, from: { x, y, start, due: endOfSpan({ start, due }) } };
  }

  onDrag(gesture: Gesture): void {
    const { drag } = this;
    if (!drag || !this.scheduleRects) return;
    const { x, y } = this.getCoords(gesture);
    if (x !== drag.x && this.isXInRange(x)) {
      drag.x = x;
      this.decorator?.onXChange(x, x - drag.from.x);
    }
    const isMultiDay = this.getIsMultiDayByYPosition(gesture.pageY);
    if (isMultiDay !== this.getIsMultiDay()) {
      Object.assign(drag, { x, y });
      this.setIsMultiDay(isMultiDay);
      // The band may have come or gone, which moves the grid.
      this.scheduleRects = this.schedule?.getRects() ?? this.scheduleRects;
      this.beginDrag(this.getCoords(gesture));
    } else if (y !== drag.y) {
      drag.y = y;
      this.decorator?.onYChange(y, y - drag.from.y);
    }
    this.updateScheduleItemTimeElements();
  }

  onDragEnd(): void {
    if (!this.drag) return;
    this.dragEnd();
  }

  dragEnd(): void {
    this.drag = null;
    this.decorator?.unfitComponent();
    if (!this.scheduleRects) return;
    this.setScrollDisabled(false);
    this.onDateChange();
  }

  /** The item goes while the finger still holds it: nothing has been moved. */
  private cancelDrag(): void {
    this.drag = null;
    this.setScrollDisabled(false);
  }

  onDateChange(): void {
    const { recordId, startDate, dueDate, schedule } = this;
    schedule?.doScheduleItemDateChange(recordId, startDate as Date, dueDate as Date, this);
    this.decorator?.onDateChange();
  }

  setScrollDisabled(disabled: boolean): void {
    this.schedule?.getScrollable()?.setConfig({ disabled });
    this.schedule?.getMultiDayScrollable().setConfig({ disabled });
  }

  override destroy(): void {
    if (this.isDestroyed) return;
    this.setEditable(false);
    this.decorator?.destroy();
    super.destroy();
  }
}
