/*
 * Builds a section's page from a navigation bar, a search input and a list of two hundred
 * contacts. The first two are docked at the top, and the fit layout gives the list the room that
 * remains.
 */
import { NavigationPanel } from "../../../src/controls/bars/navigationPanel";
import { List } from "../../../src/controls/list/list";
import { Button } from "../../../src/screen/button";
import { Container } from "../../../src/screen/container";
import { SearchInputField } from "../../../src/screen/fields/textKinds";
import { Store } from "../../../src/toolkit/records/store";
import { Contact, makeContacts } from "../contacts";
import type { Group } from "../gallery";

/** A section's page: its bar, its search and its records. */
function makePage(): Container {
  const page = Container.create({ cls: "gallery-page", layout: "fit" });
  page.add(
    NavigationPanel.create({
      docked: "top",
      title: "Contacts",
      menuButton: true,
      toolItems: [Button.create({ iconCls: "x-action-add", accessibleName: "Add" })],
    }),
  );
  page.add(SearchInputField.create({ docked: "top", cls: "x-field-search gallery-search", placeHolder: "Search" }));
  // The id is fixed, so two of these pages alive at once would carry the same one.
  page.add(
    List.create({
      id: "contacts",
      store: Store.create({ model: Contact, data: makeContacts(200) }),
      primaryColumn: "Name",
      subtitleColumns: ["JobTitle", "Account"],
      secondaryColumn: "ModifiedOn",
      imageColumn: "Photo",
      actions: [{ name: "call" }],
    }),
  );
  return page;
}

/**
 * Hands over the bare DOM element of a new page, without a helper that would show it.
 */
export const group: Group = { title: "Record list", page: () => makePage().element.dom };
