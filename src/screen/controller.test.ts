import { expect, test } from "vitest";
import { further } from "#toolkit/classes/base";
import { options } from "#toolkit/classes/options";
import { Evented } from "#toolkit/events";
import { Controller } from "./controller";
import { hears, reference, references } from "./references";
import { componentRegistry } from "./registry";

class Part extends options(Evented, { id: null as string | null }) {
  updateId(id: string): void {
    componentRegistry.add(id, this);
  }
}

const steps: string[] = [];

@hears({ view: { load: "onLoad" } })
class Page extends references(Controller, { view: reference("#Page") }) {
  onLoad(): void {
    steps.push("load");
  }
}

/**
 * `view` now means `#Contacts`, so the `load` handler that comes from `Page` listens there too.
 */
@hears({ view: { save: "onSave" }, "#Contacts_save": { tap: { fn: "onSave", single: true } } })
class Contacts extends references(Page, { view: reference("#Contacts") }) {
  onSave(): void {
    steps.push("save");
  }
}

test("a controller knows its components and answers their events, those that its base names too", () => {
  const controller = Contacts.create();
  expect(controller.getView()).toBeUndefined();
  const [view, save] = [Part.create({ id: "Contacts" }), Part.create({ id: "Contacts_save" })];
  expect(controller.getView()).toBe(view);
  for (const event of ["load", "save"]) view.fire(event);
  // `single` ends the handler after the first tap, so `steps` gets one "save" from the view and
  // one from two taps.
  for (let taps = 0; taps < 2; taps++) save.fire("tap");
  expect(steps).toEqual(["load", "save", "save"]);
});

// `getHandler` finds no method of that name and passes the string on, so creating the controller
// succeeds and only `fire` throws.
test("a script hears of a handler that its controller doesn't have when the event comes", () => {
  Controller.create(further({ control: { "#Notes": { save: "onSvae" } } }));
  expect(() => Part.create({ id: "Notes" }).fire("save")).toThrow('Quovane.app.Controller has no operation "onSvae"');
});
