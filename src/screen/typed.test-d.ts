/** Nothing here runs: the compiler says where a mistake is no longer found. */
import { type ConfigOf, further } from "#toolkit/classes/base";
import { option, options } from "#toolkit/classes/options";
import { Button } from "./button";
import type { Component } from "./component";
import { Container } from "./container";
import { Controller } from "./controller";
import { makeGiven, type Setting } from "./make";
import { hears, reference, references } from "./references";
import { Toolbar } from "./toolbar";

/**
 * Stands for settings whose keys the compiler doesn't know; the declaration gives it a type and no
 * value.
 */
declare const script: Record<string, unknown>;

class Panel extends options(Container, {
  closeButton: option<Button | null, Setting<Button>>({ iconCls: "x-close" }),
  layout: { type: "hbox" },
}) {
  applyCloseButton(setting: Setting<Button>): Button | null {
    return makeGiven(setting, Button);
  }

  override initialize(): void {
    // Right calls stand beside wrong ones: an expected error that doesn't occur is itself an
    // error, so a check that has grown too loose fails the compilation.
    this.setConfig({ hidden: true });
    // @ts-expect-error
    this.setConfig({ hidden: true, hiden: true });
    // A handler's name must be that of a method of this class: "onTap" is one, "onTapp" isn't.
    this.element.on("tap", "onTap", this);
    // @ts-expect-error
    this.element.on("tap", "onTapp", this);
    this.on("painted", "onTap");
    // @ts-expect-error
    this.on("painted", "onTapp");
  }

  onTap(): void {}
}

/**
 * These must compile without any directive, which shows when the types have grown too strict.
 * Settings with unknown keys pass whole, as an item and as the button's setting.
 */
export const correct = [
  Panel.create({ closeButton: { text: "Close", listeners: { tap: () => false } }, items: [Button.create()] }),
  Panel.create({ ...further({ isMain: true }), closeButton: true }),
  Panel.create(script),
  Panel.create({ items: [{ xtype: "button", text: "Save" }, script], closeButton: script }),
];

/**
 * Defaults are checked too: a misspelt key for an inherited option, a value that docked doesn't
 * take, and a misspelt key in a new option.
 */
export class MistakenDefaults extends options(Panel, {
  // @ts-expect-error
  closeButton: { iconCsl: "x-close" },
  // @ts-expect-error
  docked: "above",
  // @ts-expect-error
  openButton: option<Button | null, Setting<Button>>({ iconCsl: "x-open" }),
}) {}

/**
 * A directive covers only the line after it, so each mistake has its own call; two in one line
 * would hide the loss of one check.
 */
export const mistaken = [
  // @ts-expect-error
  Panel.create({ titel: "" }),
  // @ts-expect-error
  Panel.create({ ...script, width: true }),
  // @ts-expect-error
  Panel.create().setConfig({ closeButon: true }),
  // @ts-expect-error
  Panel.create({ closeButton: { iconCsl: "x-close" } }),
  // @ts-expect-error
  Panel.create({ items: [{ xtype: "button", txet: "Save" }] }),
  // @ts-expect-error
  Panel.create({ scrollable: { dirction: "both" } }),
  // @ts-expect-error
  Panel.create({ listeners: { painted: "onTapp" } }),
  // @ts-expect-error
  Toolbar.create({ title: { txet: "Contacts" } }),
];

@hears({ view: { initialize: "onView" } })
class Page extends references(Controller, { view: reference<Container>("#Page") }) {
  onView(_view: Component): void {}
}

/**
 * A handler may be a bare name or an object with more settings, and a key may be a selector such
 * as "#Other" that isn't a declared reference.
 */
@hears({ view: { painted: { fn: "onPanel", single: true } }, save: { tap: "onPanel" }, "#Other": { tap: "onPanel" } })
export class PanelPage extends references(Page, {
  view: reference<Panel>("#Panel"),
  save: reference<Button>("#Panel_save"),
}) {
  /**
   * Since closeButton is an option of Panel, this needs getView to be typed by the reference
   * declared here and not by Page's Container.
   */
  onPanel(): (ConfigOf<Button>["iconCls"] | undefined)[] {
    return [this.getView()?.closeButton?.iconCls, this.getSave()?.iconCls];
  }
}

// @ts-expect-error
@hears({ view: { initialize: "onVeiw" } })
export class MistakenHandler extends PanelPage {}

// @ts-expect-error
@hears({ veiw: { initialize: "onView" } })
export class MistakenReference extends PanelPage {}
