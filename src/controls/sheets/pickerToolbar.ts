/*
 * Makes the buttons of a picker from its options and passes their taps on as events of the bar
 * itself. Each option goes through makeButton, which joins the caller's setting with the defaults
 * from getButtonDefaults, and then through replaceButton, which swaps the old button for the new
 * one. The bar neither closes nor chooses anything; whoever listens to it decides that. Cancel and
 * clear are there by default, while choose has to be asked for.
 */
import { type TextKey, text } from "#core/texts/texts";
import { noteStep } from "#screen/arrivals";
import type { Button } from "#screen/button";
import type { Component } from "#screen/component";
import type { Gesture } from "#screen/gestures";
import { type Made, makeGiven, type Setting } from "#screen/make";
import { Toolbar } from "#screen/toolbar";
import { option, options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import { fillUp } from "#toolkit/objects";

/**
 * The textKey names the caption among the texts; makeButton takes it out before the rest becomes
 * button options.
 */
export type ButtonDefaults = Made<Button> & { textKey?: TextKey };

/** What the three buttons of a picker are when nothing else is said. */
export const pickerButtons = {
  cancel: {
    textKey: "Sys.Picker.Button.Close",
    cls: "x-button-secondary qv-picker-cancel-button",
    minWidth: "60px",
  },
  clear: {
    textKey: "Sys.Picker.Button.Clear",
    cls: "x-button-secondary",
    minWidth: "60px",
    markerValue: "Clear",
  },
  choose: {
    textKey: "Sys.Picker.Button.Choose",
    cls: "x-button-primary-blue",
    iconCls: "x-choose",
    markerValue: "Choose",
  },
} satisfies Record<string, ButtonDefaults>;

/** Makes a button from what an option takes; the defaults fill what that leaves out. */
export function makeButton(setting: Setting<Button>, { textKey, ...defaults }: ButtonDefaults): Button | null {
  // The caption is looked up when a button is made, not when the defaults are declared. A setting
  // of {text: "OK"} keeps its own caption and still gets the default classes.
  return makeGiven<Button>(setting, "button", (config) =>
    fillUp(config, defaults, textKey ? { text: text(textKey) } : null),
  );
}

/** The buttons of a picker. Raises "cancelbuttontap", "clearbuttontap" and "choosebuttontap" (button, event). */
@published("Quovane.PickerToolbar", { type: "qvpickertoolbar" })
export class PickerToolbar extends options(Toolbar, {
  docked: "bottom",
  cancelButton: option<Button | null, Setting<Button>>(true),
  clearButton: option<Button | null, Setting<Button>>(true),
  chooseButton: option<Button | null, Setting<Button>>(false),
}) {
  override initialize(): void {
    super.initialize();
    this.addCls("x-picker-toolbar");
  }

  /** The defaults of a button, which subclasses change. */
  protected getButtonDefaults(name: keyof typeof pickerButtons): ButtonDefaults {
    // The apply methods ask here rather than read pickerButtons, so an override changes a button's
    // look without touching how it is made or wired.
    return pickerButtons[name];
  }

  applyCancelButton(setting: Setting<Button>): Button | null {
    return makeButton(setting, this.getButtonDefaults("cancel"));
  }

  applyClearButton(setting: Setting<Button>): Button | null {
    return makeButton(setting, this.getButtonDefaults("clear"));
  }

  applyChooseButton(setting: Setting<Button>): Button | null {
    return makeButton(setting, this.getButtonDefaults("choose"));
  }

  updateCancelButton(button: Button | null, old?: Button | null): void {
    this.replaceButton("cancelbuttontap", button, old);
    // An arrow, or a word.
    if (button) noteStep(button.element.dom, button.text ? "dismiss" : "back");
  }

  updateClearButton(button: Button | null, old?: Button | null): void {
    this.replaceButton("clearbuttontap", button, old);
    if (button) noteStep(button.element.dom, "dismiss");
  }

  updateChooseButton(button: Button | null, old?: Button | null): void {
    this.replaceButton("choosebuttontap", button, old);
    if (button) noteStep(button.element.dom, "choose");
  }

  private replaceButton(event: string, button: Button | null, old?: Component | null): void {
    // The old button goes even when no new one follows, so setting the option to null takes the
    // button off the bar.
    old?.destroy();
    if (!button) return;
    // The tap is raised again under the bar's own event name, so listeners on the bar stay valid
    // when a button is replaced.
    button.on("tap", (tapped: Button, gesture: Gesture) => this.fire(event, tapped, gesture));
    this.add(button);
  }
}
