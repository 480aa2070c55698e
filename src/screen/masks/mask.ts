import { options } from "#toolkit/classes/options";
import { Component } from "../component";
import { type Gesture, gestureNames } from "../gestures";

/** A cover that keeps touches from what lies beneath it. Raises "tap" and "swipe" (mask, event). */
export class Mask extends options(Component, {
  baseCls: "x-mask",
  /** Nothing of it can be seen. */
  transparent: false,
  /** False lets touches through. */
  stopEvent: null as boolean | null,
}) {
  override initialize(): void {
    super.initialize();
    for (const name of ["tap", "swipe"]) this.element.on(name, (event: Gesture) => this.fire(name, this, event));
    for (const name of gestureNames) this.element.on(name, (event: Gesture) => event.stop(), null, { order: "after" });
  }

  updateTransparent(transparent: boolean): void {
    this.element.toggleCls("x-mask-transparent", transparent);
  }

  updateStopEvent(stopEvent: boolean | null): void {
    this.element.toggleCls("x-mask-open", stopEvent === false);
  }
}
