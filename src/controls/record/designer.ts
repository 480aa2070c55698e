import { type TextKey, text } from "#core/texts/texts";
import { Button } from "#screen/button";
import { Container } from "#screen/container";
import type { Gesture } from "#screen/gestures";
import { Base } from "#toolkit/classes/base";
import { option, options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import { letPress } from "./pressing";
import type { ViewField } from "./viewField";

/** A button beside the value: the style class of its icon, and the designer's operation that it runs. */
export interface ActionButton {
  readonly cls: string;
  readonly listener: string;
  readonly textKey?: TextKey;
}

/** What can be done with the value of a view field, by a tap on it and by buttons beside it. */
@published("Quovane.controls.viewfield.Designer", { also: ["Quovane.viewfield.Designer"] })
export class Designer extends options(Base, {
  field: null as ViewField | null,
  buttons: option<Container | null, readonly ActionButton[] | null>(null),
}) {
  override construct(config: Record<string, unknown>): void {
    super.construct(config);
    // The option is made on its first reading, where only a class's own default gives it.
    this.initialize();
    const label = this.field?.component?.element;
    if (!label) return;
    label.on("tap", "fieldComponentOnTap", this);
    letPress(label, true);
    this.own(() => {
      if (label.isDestroyed) return;
      label.un("tap", "fieldComponentOnTap", this);
      letPress(label, false);
    });
  }

  /** Runs once, when the options are set. */
  initialize(): void {}

  /** Makes the buttons from their descriptions. */
  applyButtons(list: readonly ActionButton[] | null): Container | null {
    if (!list || !this.field) return null;
    const items = list.map((description) => this.getButton(description));
    const panel = Container.create({ cls: "x-viewfield-buttons", layout: "hbox", items });
    panel.setParent(this.field);
    this.field.element.append(panel.element);
    return panel;
  }

  getButton({ cls, listener, textKey }: ActionButton): Button {
    return Button.create({
      cls: "x-action-button",
      iconCls: cls,
      accessibleName: textKey ? text(textKey) : (this.field?.label ?? null),
      scope: this,
      ...{ handler: listener as never },
    });
  }

  /** A tap on the value itself. */
  fieldComponentOnTap(_tap?: Gesture): void {
    this.field?.fire("viewfieldtap", this.field);
  }

  getValue(): unknown {
    return this.field?.value;
  }

  show(): void {
    this.buttons?.show();
  }

  hide(): void {
    this.buttons?.hide();
  }

  override destroy(): void {
    if (this.isDestroyed) return;
    this.buttons?.setParent(null);
    this.buttons?.destroy();
    super.destroy();
  }
}
