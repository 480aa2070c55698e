/*
 * Shows one kind of list in many variants. A helper turns a title, a size and two configurations
 * into a sample, whose store and list are made when it is shown. The records with unusual texts
 * and the slow store are exceptions: they are made once, when the module loads, and serve every
 * showing.
 */
import { List } from "../../../src/controls/list/list";
import type { ConfigOf } from "../../../src/toolkit/classes/base";
import { DataProxy } from "../../../src/toolkit/records/proxy";
import type { RecordModel } from "../../../src/toolkit/records/record";
import { Store } from "../../../src/toolkit/records/store";
import { Contact, makeContacts } from "../contacts";
import type { Group, Sample } from "../gallery";

/** A list of some contacts, with what one variant adds. */
function sample(
  title: string,
  count: number,
  height: number,
  config: ConfigOf<List>,
  storeConfig: ConfigOf<Store> = {},
): Sample {
  return {
    title,
    show: () => {
      // The variant's settings come last and can replace the data. "Unusual texts" therefore asks
      // for 0 contacts and still shows three, those it passes itself.
      const store = Store.create({ model: Contact, data: makeContacts(count), ...storeConfig });
      // Here too the variant wins, even over the store: the list with a title puts the slow one in
      // its place.
      const list = List.create({ store, height, primaryColumn: "Name", cls: "gallery-list", ...config });
      // Positions may lie beyond the end. The slow store holds two records, so it has a row 1 but
      // no row 2, and the list without records has neither.
      list.select([1, 2]);
      return list.element.dom;
    },
  };
}

/** Names that are long, written from right to left, or short. */
const names = [
  { Name: "Dr. Maximiliane-Alexandra von Hohenstein", JobTitle: "Deputy head of international purchasing and quality" },
  { Name: "פרופ׳ יהושע אברהמוביץ־רוזנבאום מירושלים", JobTitle: "מנהל רכש" },
  { Name: "Bo", JobTitle: "" },
];
/**
 * Keeps the generated fields of each contact and lays the name and job title of the same position
 * over them, so as many contacts are made as there are names.
 */
const unusual = makeContacts(names.length).map(({ data }, index) => Contact.create({ ...data, ...names[index] }));

/** Promises more records, which never come. */
class SlowStore extends Store {
  /**
   * The answer doesn't depend on what is loaded: with two records in the store, 198 seem to be
   * outstanding.
   */
  override getTotalCount(): number {
    return 200;
  }
}
const slowStore = SlowStore.create({ model: Contact, data: makeContacts(2), proxy: DataProxy.create() });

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
        grouper: { groupFn: (record) => (record.get("Account") as RecordModel).get("Name") },
      },
    ),
    sample(
      "Unusual texts",
      0,
      260,
      { subtitleColumns: ["JobTitle", "Account"], secondaryColumn: "ModifiedOn", imageColumn: "Photo", actions: [{}] },
      { data: unusual },
    ),
    sample("Images at the right, several records selected", 4, 210, {
      subtitleColumns: ["JobTitle"],
      imageColumn: "Photo",
      iconPosition: "right",
      mode: "MULTI",
    }),
    sample("More records on their way, below a title", 2, 200, { title: "Recent contacts", store: slowStore }),
    sample("No records", 0, 120, { deferEmptyText: false }),
  ],
};
