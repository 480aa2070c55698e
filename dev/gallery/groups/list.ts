import { List } from "../../../src/controls/list/list";
import { Store } from "../../../src/toolkit/records/store";
import { Contact, makeContacts } from "../contacts";
import type { Group } from "../gallery";

export const group: Group = {
  title: "Record list",
  page: () => {
    const list = List.create({
      id: "contacts",
      height: "100%",
      store: Store.create({ model: Contact, data: makeContacts(200) }),
      primaryColumn: "Name",
      subtitleColumns: ["JobTitle", "Account"],
      secondaryColumn: "ModifiedOn",
      imageColumn: "Photo",
      actions: [{ name: "call" }],
    });
    return list.element.dom;
  },
};
