/*
 * Shows two tabs, each with a list over a store of its own.
 */
import { List } from "../../../src/controls/list/list";
import { Container } from "../../../src/screen/container";
import { Tab, TabPanel } from "../../../src/screen/tabPanel";
import { Store } from "../../../src/toolkit/records/store";
import { Contact, makeContacts } from "../contacts";
import type { Group } from "../gallery";

export const group: Group = {
  title: "Tabs",
  page: () => {
    // Made at each opening, so the lists start with new records every time.
    const contacts = makeContacts(40);
    const tab = (title: string, data: typeof contacts) =>
      Tab.create({
        title,
        items: List.create({ store: Store.create({ model: Contact, data }), primaryColumn: "Name" }),
      });
    // Of the 40 contacts the first 30 become customers and the remaining 10 suppliers, so no
    // contact is in both lists.
    const items = [tab("Customers", contacts.slice(0, 30)), tab("Suppliers", contacts.slice(30))];
    return Container.create({ cls: "gallery-page", layout: "fit", items: TabPanel.create({ items }) }).element.dom;
  },
};
