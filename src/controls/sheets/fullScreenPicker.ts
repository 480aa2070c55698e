import { text } from "#core/texts/texts";
import { noteStep } from "#screen/arrivals";
import type { Button } from "#screen/button";
import type { Component } from "#screen/component";
import { Container } from "#screen/container";
import type { Item } from "#screen/containers/itemContainer";
import { makeGiven, type Setting } from "#screen/make";
import { oncePainted } from "#screen/painted";
import { Title } from "#screen/title";
import { option, options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import { Picker, type TitleSetting, type ToolbarSetting } from "./picker";
import { type ButtonDefaults, makeButton, PickerToolbar, pickerButtons } from "./pickerToolbar";

/** The bar at the top of a full-screen picker: an arrow back, the title, and what else is docked at the right. */
@published("Quovane.controls.FullScreenPickerToolbar", { also: ["Quovane.FullScreenPickerToolbar"] })
export class FullScreenPickerToolbar extends options(PickerToolbar, { docked: "top" }) {
  protected override getButtonDefaults(name: keyof typeof pickerButtons): ButtonDefaults {
    if (name === "clear") return { ...pickerButtons.clear, docked: "right" };
    if (name !== "cancel") return pickerButtons[name];
    const accessibleName = text(pickerButtons.cancel.textKey);
    return { cls: "qv-picker-cancel-button", iconCls: "x-back", docked: "left", accessibleName };
  }

  protected override makeItem(given: Item): Component {
    const item = super.makeItem(given);
    if (!item.docked && !(item instanceof Title)) item.setConfig({ docked: "right" });
    return item;
  }
}

/** A picker over the whole screen, which comes from the right. Its choose button stands in a footer of its own. */
@published("Quovane.controls.FullScreenPicker", { also: ["Quovane.FullScreenPicker"], type: "qvfullscreenpicker" })
export class FullScreenPicker extends options(Picker, {
  enter: "right",
  exit: "right",
  chooseButton: option<Button | null, Setting<Button>>(false),
}) {
  private buttonsContainer: Container | null = null;

  override initialize(): void {
    super.initialize();
    this.addCls("qv-fullscreen-picker");
  }

  /** It sets out at once, beside the screen, and what it holds is laid out on the way. */
  protected override applyHiddenState(hidden: boolean): void {
    const isComing = !hidden && this.showAnimation !== null;
    this.element.toggleCls("x-picker-coming", isComing);
    if (isComing) oncePainted(() => this.element.removeCls("x-picker-coming"));
    super.applyHiddenState(hidden);
  }

  /** A choose button that the toolbar is asked for becomes the picker's own. */
  override applyToolbar(setting: ToolbarSetting): PickerToolbar | null {
    return makeGiven<PickerToolbar>(setting, FullScreenPickerToolbar, ({ chooseButton, ...config }) => {
      if (chooseButton && this.initialConfig.chooseButton === undefined) this.setConfig({ chooseButton });
      return { ...config, docked: "top", chooseButton: false };
    });
  }

  override updateToolbar(toolbar: PickerToolbar | null, old?: PickerToolbar | null): void {
    if (toolbar && old?.title) toolbar.setConfig({ title: old.title.text });
    super.updateToolbar(toolbar, old);
  }

  /** The title stands in the toolbar; without one it isn't shown. */
  override applyTitle(given: TitleSetting): Component | null {
    const title = this.nameAfter(given);
    this.toolbar?.setConfig({ title: given === null ? null : title });
    return this.toolbar?.title ?? null;
  }

  override updateTitle(): void {}

  /** The footer's buttons; further ones may be added to it. */
  getButtonsContainer(): Container {
    if (!this.buttonsContainer) {
      const outer = this.add(
        Container.create({
          cls: "qv-footer-container-outer",
          docked: "bottom",
          layout: { type: "hbox", pack: "center" },
        }),
      );
      this.buttonsContainer = outer.add(
        Container.create({ itemId: "buttonsContainer", cls: "qv-footer-container", layout: "hbox" }),
      );
    }
    return this.buttonsContainer;
  }

  applyChooseButton(setting: Setting<Button>): Button | null {
    return makeButton(setting, { ...pickerButtons.choose, iconCls: "qv-choose-icon" });
  }

  updateChooseButton(button: Button | null, old?: Button | null): void {
    old?.destroy();
    if (button) {
      noteStep(button.element.dom, "choose");
      button.on("tap", () => this.onChooseButtonTap());
      this.getButtonsContainer().add(button);
    }
    this.buttonsContainer?.element.toggleCls("qv-footer-container-green", button !== null);
  }
}
