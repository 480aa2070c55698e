import { noteArrival } from "#screen/arrivals";
import type { Component } from "#screen/component";
import { Container } from "#screen/container";
import { viewport } from "#screen/viewport";
import { options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";

/** Takes the top of the screen while there is something in it, and the pages make room; the newest comes last. */
@published("Quovane.controls.NotificationPanel", {
  also: ["Quovane.NotificationPanel"],
  type: "qvnotificationpanel",
})
export class NotificationPanel extends options(Container, {
  cls: "x-notification-panel",
  defaultType: "Quovane.controls.NotificationItem",
  hidden: true,
}) {
  override initialize(): void {
    super.initialize();
    this.element.setAttribute("aria-live", "polite");
    // As high as the last time, it hasn't changed its size.
    for (const event of ["painted", "resize"]) this.on(event, () => this.takeRoom(this.element.dom.offsetHeight));
    this.on("hide", () => this.takeRoom(0));
    this.own(() => this.takeRoom(0));
  }

  /** What lies under the fingers moves. */
  private takeRoom(height: number): void {
    viewport.element.setStyle("--notices", height);
    noteArrival(document.body);
  }

  override onItemAdd(item: Component, index: number): void {
    super.onItemAdd(item, index);
    this.show();
  }

  override onItemRemove(item: Component, index: number): void {
    super.onItemRemove(item, index);
    if (this.items.length === 0) this.hide();
  }

  override show(...args: unknown[]): this {
    if (!this.parent) {
      viewport.element.append(this.element);
      this.setParent(viewport);
    }
    return super.show(...args);
  }
}
