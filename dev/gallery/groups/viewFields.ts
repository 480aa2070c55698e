/*
 * Shows view fields in three sets: plain values of several types, values that offer an action, and
 * fields wrapped so that they can be swiped aside. Most values are written out here, while the
 * notes and the account are read from a made-up contact. The page is the panel's own element,
 * without the navigation bar and routes that other groups get from `showPage`.
 */
import { ColumnSet } from "../../../src/controls/record/columnSet";
import { DraggableActions } from "../../../src/controls/record/draggableActions";
import { ViewPanel } from "../../../src/controls/record/recordPanel";
import { ViewField } from "../../../src/controls/record/viewField";
import { ColumnTypes, ViewTypes } from "../../../src/core/vocabulary/enums";
import { makeContacts } from "../contacts";
import type { Group } from "../gallery";

/**
 * Made once for the module and used again at each opening. By its type it may be undefined, hence
 * the `?? null` for the panel and the `?.` at the two values read from it, which would then stay
 * undefined.
 */
const [contact] = makeContacts(1);

/**
 * Takes the fields as rest arguments, so a set reads as a title followed by its fields.
 */
function set(title: string, ...items: ViewField[]) {
  return ColumnSet.create({ title, items });
}

export const group: Group = {
  title: "View fields",
  // `type` says what kind of value a field holds, `viewType` how it is presented. The account has
  // both: a lookup shown as a preview. Months count from zero here too, so the birthday is 17 May.
  page: () =>
    ViewPanel.create({
      id: "panel",
      isMain: true,
      record: contact ?? null,
      scrollable: true,
      items: [
        set(
          "Values",
          ViewField.create({ label: "Job title", value: "Head of purchasing" }),
          ViewField.create({ label: "Birthday", type: ColumnTypes.date, value: new Date(1984, 4, 17) }),
          ViewField.create({ label: "Discount in per cent", type: ColumnTypes.decimal, value: 12.5 }),
          ViewField.create({ label: "Confirmed", type: ColumnTypes.bool, value: true }),
          ViewField.create({ label: "Notes", isMultiLine: true, value: contact?.get("Notes") }),
        ),
        set(
          "Ways to act",
          ViewField.create({ id: "phone", label: "Mobile phone", viewType: ViewTypes.Phone, value: "+49 721 55512" }),
          ViewField.create({
            id: "mail",
            label: "E-mail",
            viewType: ViewTypes.Email,
            value: "andrea@lindqvist.example",
          }),
          ViewField.create({ id: "web", label: "Web", viewType: ViewTypes.Url, value: "lindqvist.example" }),
          ViewField.create({
            id: "address",
            label: "Address",
            viewType: ViewTypes.Map,
            typeConfig: { allowBuildRoute: true, additionalMapColumns: ["Account.City"] },
            value: "Kaiserstraße 14, entrance through the courtyard",
          }),
          ViewField.create({
            id: "file",
            label: "Contract",
            viewType: ViewTypes.File,
            value: "Frame contract 2027.pdf",
          }),
          ViewField.create({
            id: "account",
            label: "Account",
            type: ColumnTypes.lookup,
            viewType: ViewTypes.Preview,
            value: contact?.get("Account"),
          }),
        ),
        ColumnSet.create({
          title: "Swiped aside",
          items: [
            DraggableActions.create({
              id: "swiped",
              component: ViewField.create({ label: "Phone", viewType: ViewTypes.Phone, value: "+49 721 55513" }),
            }),
            DraggableActions.create({ component: ViewField.create({ label: "City", value: "Karlsruhe" }) }),
          ],
        }),
      ],
    }).element.dom,
};
