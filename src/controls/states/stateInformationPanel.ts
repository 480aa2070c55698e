/*
 * Builds a panel from a message, an additional message and a row of buttons, and hides it on a tap
 * outside. Its options share a pattern: an apply method turns text or a configuration into a
 * component, then the update method destroys the old one and places the new. The close button and
 * the other buttons share one docked container. `applyHiddenState` ties the listening for taps on
 * the viewport to whether the panel is shown.
 */
import { text } from "#core/texts/texts";
import { Button } from "#screen/button";
import { Component } from "#screen/component";
import { Container } from "#screen/container";
import type { Gesture } from "#screen/gestures";
import { type Made, makeGiven, type Setting } from "#screen/make";
import { viewport } from "#screen/viewport";
import { option, options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import { fillUp } from "#toolkit/objects";

/** Markup of our own texts, or a component. */
type Message = string | Made<Component> | Component | null;

/** Explains the state of a page, with buttons for what can be done. A tap beside it closes it. */
@published("Quovane.controls.StateInformationPanel", {
  also: ["Quovane.StateInformationPanel"],
  type: "stateinformationpanel",
})
export class StateInformationPanel extends options(Container, {
  message: option<Component | null, Message>(null),
  additionalMessage: option<Component | null, Message>(null),
  closeButton: option<Button | null, Setting<Button>>(true),
  buttons: option<readonly Button[] | null, readonly (Button | Made<Button>)[] | null>(null),
}) {
  private buttonsContainer: Container | null = null;

  override initialize(): void {
    super.initialize();
    this.addCls("qv-state-information-panel");
    this.element.dom.role = "status";
    // The listener sits on the viewport, outside this panel, so its removal is also handed to
    // `own` and doesn't depend on hiding alone.
    this.own(() => this.listen(false));
  }

  // Messages

  applyMessage(given: Message): Component | null {
    return makeLabel(given);
  }

  updateMessage(label: Component | null, old?: Component | null): void {
    old?.destroy();
    // Index 0 keeps this before the additional message, which is appended, whichever of the two is
    // set first.
    if (label) this.insert(0, label);
  }

  applyAdditionalMessage(given: Message): Component | null {
    return makeLabel(given, "qv-state-information-panel-additional-message");
  }

  updateAdditionalMessage(label: Component | null, old?: Component | null): void {
    old?.destroy();
    if (label) this.add(label);
  }

  // Buttons

  getButtonsContainer(): Container {
    // Made on first use, so a panel without buttons has no empty row; later calls get the same
    // container.
    this.buttonsContainer ??= this.add(
      Container.create({
        docked: "bottom",
        cls: "qv-state-information-buttons",
        layout: { type: "hbox", pack: "end" },
      }),
    );
    return this.buttonsContainer;
  }

  applyCloseButton(setting: Setting<Button>): Button | null {
    const defaults = { text: text("Sys.StateInformationPanel.CloseButton") };
    return makeGiven<Button>(setting, Button, (config) => fillUp(config, defaults));
  }

  updateCloseButton(button: Button | null, old?: Button | null): void {
    old?.destroy();
    if (button) this.getButtonsContainer().add(button.on("tap", () => this.hide()));
  }

  /**
   * Null stays null, while an empty array stays an empty array; ready buttons and configurations
   * may be mixed.
   */
  applyButtons(given: readonly (Button | Made<Button>)[] | null): readonly Button[] | null {
    return given?.map((one) => makeGiven<Button>(one, Button) as Button) ?? null;
  }

  /** They stand before the one that closes. */
  updateButtons(buttons: readonly Button[] | null, old?: readonly Button[] | null): void {
    for (const button of old ?? []) button.destroy();
    // Inserting at 0 keeps the order even when the closing button was added earlier.
    if (buttons) this.getButtonsContainer().insert(0, buttons);
  }

  // Taps beside it

  protected override applyHiddenState(hidden: boolean): void {
    super.applyHiddenState(hidden);
    this.listen(!hidden);
  }

  private listen(isShown: boolean): void {
    if (isShown) viewport.element.on("tap", "onViewportTap", this);
    else viewport.element.un("tap", "onViewportTap", this);
  }

  onViewportTap({ target }: Gesture): void {
    // A tap on the panel or on something inside it leaves it open, as `contains` is also true for
    // the element itself.
    if (!this.element.dom.contains(target as Node)) this.hide();
  }
}

function makeLabel(given: Message, cls?: string): Component | null {
  // The class goes to plain text alone; a configuration or a component keeps the classes it
  // brings.
  return makeGiven<Component>(typeof given === "string" ? { html: given, ...(cls && { cls }) } : given, Component);
}
