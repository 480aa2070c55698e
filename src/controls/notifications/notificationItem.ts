/*
 * Builds a line from two buttons, one with the message and one to close it, and lets either end
 * the item. Both taps take the same path through `leave`, which differs only in the event it
 * raises: listeners hear that first, then the item hides, and the hiding destroys it.
 */
import { text } from "#core/texts/texts";
import { animationOption } from "#screen/animations";
import { Component } from "#screen/component";
import { ScreenElement } from "#screen/element";
import type { Gesture } from "#screen/gestures";
import { icon } from "#screen/look/icons";
import { node } from "#screen/nodes";
import { options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";

/** One line that stays until the user taps it. Raises "tap" (item, event) or "close" (item, event), and is gone. */
@published("Quovane.controls.NotificationItem", { also: ["Quovane.NotificationItem"] })
export class NotificationItem extends options(Component, {
  baseCls: "x-notification-item",
  message: null as string | null,
  /** While it fades, the second tap of a double tap meets nothing. */
  hideAnimation: animationOption({ type: "fade", duration: 150 }),
}) {
  private messageElement!: HTMLButtonElement;
  private closeElement!: HTMLButtonElement;

  protected override createElement(): HTMLElement {
    this.messageElement = node("button", "x-notification-item-message");
    this.closeElement = node("button", "x-notification-item-close", icon("x"));
    this.closeElement.ariaLabel = text("Sys.StateInformationPanel.CloseButton");
    // Without a type, a button inside a form would submit it.
    for (const button of [this.messageElement, this.closeElement]) button.type = "button";
    return node("div", "", this.messageElement, this.closeElement);
  }

  override initialize(): void {
    super.initialize();
    ScreenElement.of(this.messageElement).on("tap", (event: Gesture) => this.leave("tap", event), this);
    ScreenElement.of(this.closeElement).on("tap", (event: Gesture) => this.leave("close", event), this);
  }

  updateMessage(message: string | null): void {
    // Set as plain text, so markup in a message is shown literally; null empties the button.
    this.messageElement.textContent = message;
  }

  private leave(event: "tap" | "close", gesture: Gesture): void {
    this.fire(event, this, gesture);
    // Listens before `hide` is called, so the event is heard even if it comes at once.
    this.on("hide", this.destroy, this);
    this.hide();
  }
}
