/*
 * Shows a record panel with five details, some for editing and some for reading. Two small models
 * are tied together by one association for each name in names, makeOwner fills the association's
 * stores, and the panel then gets the finished owner. The same name links an association, its rows
 * and its detail, so a new detail needs an entry in names and, unless it is to be empty, in lines.
 */
import {
  EditEmbeddedDetailItem,
  ViewEmbeddedDetailItem,
  ViewEmbeddedDetailLinkItem,
} from "../../../src/controls/record/detailItems";
import { EditEmbeddedDetail, ViewEmbeddedDetail } from "../../../src/controls/record/detailKinds";
import { DraggableActions } from "../../../src/controls/record/draggableActions";
import { ViewPanel } from "../../../src/controls/record/recordPanel";
import { ViewField } from "../../../src/controls/record/viewField";
import { ColumnTypes } from "../../../src/core/vocabulary/enums";
import { defineModel } from "../../../src/data/models/modelFactory";
import { TextField } from "../../../src/screen/fields/textField";
import { HasManyAssociation } from "../../../src/toolkit/records/association";
import type { Group } from "../gallery";

const names = ["Numbers", "Visits", "Guests", "Reports", "Files"];
const column = (name: string) => ({ name, columnType: ColumnTypes.string });

/**
 * The columns are general because the five details share this model: Kind holds a type of number
 * in one, a guest's name in another and a report's title in a third.
 */
const Line = defineModel({
  name: "GalleryLine",
  primaryDisplayColumnName: "Kind",
  columns: [column("Id"), column("Kind"), column("Text"), column("More"), column("Owner")],
});
const Owner = defineModel({ name: "GalleryOwner", columns: [column("Id")] });
// Has to run before makeOwner, which asks the owner for a store by each of these names.
for (const name of names) {
  const models = { ownerModel: Owner, associatedModel: Line };
  Owner.getAssociations().add(HasManyAssociation.create({ ...models, name, primaryKey: "Id", foreignKey: "Owner" }));
}

/**
 * The values are in the order Kind, Text, More, and the last may be missing. Files has no entry
 * here, and a guest has an empty Text, so the details also get an empty list and a gap in a row.
 */
const lines: Record<string, [Kind: string, Text: string, More?: string][]> = {
  Numbers: [
    ["Mobile", "+49 721 55512"],
    ["E-mail", "andrea.lindqvist@nordwind-logistics.example"],
  ],
  Visits: [
    ["Spring offer", "12 April 2027"],
    ["Complaint", "3 May 2027"],
  ],
  Reports: [
    ["Spring offer", "12 April 2027", "Wants the larger pallets"],
    ["Complaint", "3 May 2027", "Two boxes were wet"],
  ],
  Guests: [
    ["Tomasz Zieliński", "Accountant", "Halden & Sons"],
    ["Priya Raman", "", "Brightwater Clinics"],
    ["Hugo Marchetti", "Managing director", "Officina Moretti"],
  ],
};

/** A record with details; always the same one. */
function makeOwner() {
  const owner = Owner.create({ Id: "owner" });
  for (const name of names) {
    // The name in the id keeps rows of different details apart, as all are of one model: the
    // second visit is Visits-1. A name without lines gives an empty list.
    const rows = (lines[name] ?? []).map(([Kind, Text, More], index) => ({ Id: `${name}-${index}`, Kind, Text, More }));
    owner.getAssociationStore(name).setData(rows);
  }
  return owner;
}

export const group: Group = {
  title: "Details",
  page: () => {
    const panel = ViewPanel.create({
      id: "panel",
      isMain: true,
      scrollable: true,
      items: [
        EditEmbeddedDetail.create({
          name: "Numbers",
          title: "Numbers and addresses",
          displaySeparator: false,
          // A function and not a finished item, so that each call makes new fields; one component
          // could not stand for several rows at once.
          createEmbeddedDetailItemFn: () =>
            EditEmbeddedDetailItem.create({
              isRelated: true,
              items: [
                TextField.create({ name: "Kind", placeHolder: "Kind" }),
                TextField.create({ name: "Text", placeHolder: "Number" }),
              ],
            }),
        }),
        EditEmbeddedDetail.create({
          name: "Visits",
          title: "Visits",
          createEmbeddedDetailItemFn: () =>
            EditEmbeddedDetailItem.create({
              items: [
                TextField.create({ name: "Kind", label: "Title" }),
                TextField.create({ name: "Text", label: "Day" }),
              ],
            }),
        }),
        ViewEmbeddedDetail.create({
          name: "Guests",
          title: "Guests",
          recordsLimit: 3,
          // The wrapper goes round each item, not round the detail. The limit of three above
          // equals the number of guests.
          createEmbeddedDetailItemFn: () =>
            DraggableActions.create({
              component: ViewEmbeddedDetailLinkItem.create({
                label: { column: "Kind" },
                valueColumn: ["Text", "More"],
              }),
            }),
        }),
        ViewEmbeddedDetail.create({
          name: "Reports",
          title: "Reports",
          collapsible: true,
          isCollapsed: true,
          // Kind serves as the label of its own field here, so it has no label option as the other
          // two have.
          createEmbeddedDetailItemFn: () =>
            ViewEmbeddedDetailItem.create({
              items: [
                ViewField.create({ name: "Kind", useAsLabel: true }),
                ViewField.create({ name: "Text", label: "Day" }),
                ViewField.create({ name: "More", label: "Result" }),
              ],
            }),
        }),
        EditEmbeddedDetail.create({
          name: "Files",
          title: "Files",
          createEmbeddedDetailItemFn: () =>
            EditEmbeddedDetailItem.create({ items: [TextField.create({ name: "Kind", label: "Name" })] }),
        }),
      ],
    });
    // The record comes last, when the panel has its details and the owner's stores are filled.
    panel.setRecord(makeOwner());
    return panel.element.dom;
  },
};
