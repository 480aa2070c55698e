/*
 * Puts bars, buttons and fields on one page, from which message boxes, sheets and masks are
 * opened. `shows` maps a button's text to what its tap does, and `makePage` makes one button for
 * each entry, so a new case needs no more than a new entry. Every handler gets the page, which the
 * page mask needs and the others ignore.
 */
import { NavigationPanel } from "../../../src/controls/bars/navigationPanel";
import { busyMask } from "../../../src/controls/masks/busyMask";
import { messageBox } from "../../../src/controls/messages/messageBox";
import { FullScreenPicker } from "../../../src/controls/sheets/fullScreenPicker";
import { Picker } from "../../../src/controls/sheets/picker";
import { SelectPicker } from "../../../src/controls/sheets/selectPicker";
import { createException } from "../../../src/core/failures/exceptions";
import { Button } from "../../../src/screen/button";
import { Container } from "../../../src/screen/container";
import { FieldSet } from "../../../src/screen/fieldSet";
import { TextField } from "../../../src/screen/fields/textField";
import { Store } from "../../../src/toolkit/records/store";
import { Contact, makeContacts } from "../contacts";
import type { Group } from "../gallery";
import { showPage } from "../page";

const lorem = ["Call back", "Send the offer", "Plan a visit", "Write a note", "Set a reminder"];
/**
 * Made once when the module loads. Every list picker that is opened shows these same records.
 */
const contacts = makeContacts(60);
/**
 * A function, so that each picker gets a container and buttons of its own instead of sharing
 * components that have one parent.
 */
const choices = () =>
  Container.create({
    cls: "gallery-choices",
    scrollable: true,
    items: lorem.map((text) => Button.create({ text, cls: "gallery-choice" })),
  });

/** What a tap on each button of the page shows. */
const shows: Record<string, (page: Container) => unknown> = {
  Message: () => messageBox.showMessage("The contact Ann Lee <ann@example.com> was saved."),
  "Long message": () =>
    messageBox.showMessage("The record is open on another device, which has to save or close it first. ".repeat(20)),
  "Many answers": () =>
    messageBox.show({
      title: "Send the report",
      message: "Who is to get the report of this visit?",
      buttons: ["My manager", "The customer", "Nobody for now"].map((text) => ({ text, cls: "x-button-secondary" })),
    }),
  Confirmation: () => messageBox.showConfirmation("Delete the record? This can't be undone."),
  // The exception is handed over as a value and never thrown, so nothing has to catch it here.
  Error: () =>
    messageBox.showException(createException("Quovane.Exception", { message: "The server can't be reached." })),
  "Message with image": () =>
    messageBox.showMessageWithImage(
      "The file wasn't sent",
      "It will be sent when the phone is online again.",
      "qv-state-image-error",
    ),
  Picker: () => Picker.create({ title: "Next step", component: choices() }).show(),
  "Full-screen picker": () =>
    FullScreenPicker.create({ title: "Account", component: choices(), toolbar: { chooseButton: true } }).show(),
  "List picker": () => {
    // The store is new at each tap, though the records in it are not.
    const store = Store.create({ model: Contact, data: contacts });
    const picker = SelectPicker.create({ title: "Contact", component: { store, subtitleColumns: ["JobTitle"] } });
    picker.show();
  },
  "Busy mask": () => {
    busyMask.showImmediately({ message: "Synchronization<br>Contacts & <accounts>" });
    // The mask ends by this timer, three seconds after the tap, and needs no answer from the user.
    setTimeout(() => busyMask.hide(), 3000);
  },
  "Page mask": (page) => {
    // Masks this one container through its own method, where the entry above uses the shared
    // `busyMask`.
    page.setMasked(true);
    setTimeout(() => page.setMasked(false), 3000);
  },
};

function makePage(): Container {
  const page = Container.create({
    id: "gallery-page",
    cls: "gallery-page",
    layout: "fit",
    delayedMaskConfig: { timeout: 300, indicator: true, transparent: false },
  });
  page.add(
    NavigationPanel.create({
      docked: "top",
      title: "Contacts",
      backButton: true,
      menuButton: true,
      toolItems: [{ text: "Save" }],
    }),
  );
  // The bar is docked at the top, so the list fills the rest of the page and scrolls by itself.
  const list = page.add(Container.create({ cls: "gallery-buttons", scrollable: true }));
  // Buttons stand in the order in which the entries are written. The key is both text and marker
  // value, so renaming an entry changes the two together.
  for (const [text, show] of Object.entries(shows)) {
    list.add(Button.create({ text, cls: "x-button-secondary", markerValue: text, handler: () => show(page) }));
  }
  // The disabled state of each look: the empty string adds no class, and the last entry puts two
  // classes on one button.
  const plain = ["", "x-button-primary", "x-button-secondary", "x-button-secondary qv-button-danger"];
  for (const cls of plain) list.add(Button.create({ text: "Off", cls, disabled: true }));
  list.add(Button.create({ text: "Choose", cls: "x-button-primary-blue", iconCls: "x-choose" }));
  const fields = ["Server", "User"].map((label) => TextField.create({ label }));
  list.add(FieldSet.create({ title: "Field set", items: fields }));
  return page;
}

export const group: Group = {
  title: "Bars, boxes, sheets and masks",
  page: () => showPage(makePage()),
};
