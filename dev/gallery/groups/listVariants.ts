/*
 * Shows three relatives of the plain list: one with fields in its rows, one with actions unfolded
 * under a row, and a table with links. Each builder makes a store of twelve contacts and returns
 * the DOM element of its list. Nothing is built until a sample is shown.
 */
import { EditList } from "../../../src/controls/list/editList";
import { Grid } from "../../../src/controls/list/grid";
import { List } from "../../../src/controls/list/list";
import { ListActions } from "../../../src/controls/list/listActions";
import type { ListRow } from "../../../src/screen/lists/listRow";
import type { RecordModel } from "../../../src/toolkit/records/record";
import { Store } from "../../../src/toolkit/records/store";
import { Contact, makeContacts } from "../contacts";
import type { Group } from "../gallery";

const makeStore = (count: number) => Store.create({ model: Contact, data: makeContacts(count) });
/**
 * Spread last into each configuration, so these two settings win over any of the same name there.
 */
const shared = { cls: "gallery-list", height: 300 };

function makeEditList(): Element {
  const list = EditList.create({
    id: "editlist",
    store: makeStore(12),
    primaryColumn: "Name",
    subtitleColumns: ["Account"],
    title: "Contact",
    editColumns: [{ name: "Calls", title: "Calls" }, { name: "IsActive" }],
    ...shared,
  });
  return list.element.dom;
}

/** The buttons in the rows unfold what can be done. */
function makeActionList(): Element {
  const actions = ListActions.create({
    id: "actions",
    actions: [
      { name: "call", title: "Call", isDisplayTitle: true },
      { name: "write", title: "Write", isDisplayTitle: true },
    ],
  });
  // Serves both the tap on a row's button and the call below that unfolds a row from the start.
  const toggle = (record: RecordModel, row: ListRow, index: number) => actions.toggle(record, row, index);
  const list = List.create({
    id: "actionlist",
    store: makeStore(12),
    primaryColumn: "Name",
    onItemDisclosure: toggle,
    ...shared,
  });
  // The actions are made apart from the list, so they have to be destroyed when it is.
  list.on("destroy", () => actions.destroy());
  // Positions count from zero, so this is the second row. If there is no such row, or it has no
  // record yet, the list simply starts folded.
  const row = list.getItemAt(1);
  const record = row?.getRecord();
  if (row && record) toggle(record, row, 1);
  return list.element.dom;
}

function makeGrid(): Element {
  // The value of the Account column is a record, not a text; the link takes its id and name. A row
  // without an account would fail here.
  const link = (value: unknown) => {
    const account = value as RecordModel;
    return Grid.generateRecordLink("GalleryAccount", account.getId(), account.get("Name"));
  };
  const grid = Grid.create({
    id: "grid",
    store: makeStore(12),
    columnsConfig: [
      { name: "Name", cols: 8 },
      { name: "Account", cols: 8, convert: link },
      { name: "ModifiedOn", caption: "Modified on", cols: 8 },
    ],
    ...shared,
  });
  return grid.element.dom;
}

export const group: Group = {
  title: "Further lists",
  samples: [
    { title: "Fields in the rows", show: makeEditList },
    { title: "Actions unfolded in a row", show: makeActionList },
    { title: "A table with links", show: makeGrid },
  ],
};
