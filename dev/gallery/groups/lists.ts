import { List } from "../../../src/controls/list/list";
import { Store } from "../../../src/toolkit/records/store";
import { Contact, makeContacts } from "../contacts";
import type { Group, Sample } from "../gallery";

/** A list of some contacts, with what one variant adds. */
function sample(title: string, count: number, height: number, config: object, grouper: object | null = null): Sample {
  return {
    title,
    show: () => {
      const store = Store.create({ model: Contact, data: makeContacts(count), grouper });
      const list = List.create({ store, height, primaryColumn: "Name", cls: "gallery-list", ...config });
      list.select(1);
      return list.element.dom;
    },
  };
}

export const group: Group = {
  title: "Lists",
  samples: [
    sample("Labelled columns, a record selected", 8, 400, {
      secondaryColumn: "Calls",
      secondaryColumnLabel: "Calls",
      groupColumns: [
        { name: "Account", label: "Account" },
        { name: "Notes", label: "Notes", isMultiline: true },
      ],
    }),
    sample(
      "Groups with captions",
      12,
      320,
      { subtitleColumns: ["JobTitle"], grouped: true, showGroupTitle: true },
      {
        groupFn: (record: { get(column: string): { get(column: string): string } }) =>
          record.get("Account").get("Name"),
      },
    ),
    sample("No records", 0, 120, { deferEmptyText: false }),
  ],
};
