/*
 * Shows a contact in an edit panel with four column sets: a plain one, two that can collapse, of
 * which one starts collapsed, and one with a title alone. The panel is built with its fields first
 * and then given the record. The field names are columns of the contact, so they have to change
 * along with the model.
 */
import { TextArea } from "../../../src/controls/fields/textArea";
import { ToggleField } from "../../../src/controls/fields/toggle";
import { ColumnSet } from "../../../src/controls/record/columnSet";
import { EditPanel } from "../../../src/controls/record/recordPanel";
import { TextField } from "../../../src/screen/fields/textField";
import { makeContacts } from "../contacts";
import type { Group } from "../gallery";

export const group: Group = {
  title: "Column sets",
  page: () => {
    const panel = EditPanel.create({
      id: "panel",
      isMain: true,
      scrollable: true,
      items: [
        ColumnSet.create({
          name: "main",
          items: [
            TextField.create({ name: "Name", label: "Full name", required: true }),
            TextField.create({ name: "JobTitle", label: "Job title" }),
          ],
        }),
        ColumnSet.create({
          name: "account",
          title: "Account",
          collapsible: true,
          items: [
            TextField.create({ name: "Account.Name", label: "Name", readOnly: true }),
            TextField.create({ name: "Account.City", label: "City", readOnly: true }),
          ],
        }),
        ColumnSet.create({
          name: "notes",
          title: "Notes and everything else that somebody should know before calling",
          collapsible: true,
          isCollapsed: true,
          items: [TextArea.create({ name: "Notes", label: "Notes" })],
        }),
        ColumnSet.create({
          name: "settings",
          title: "Settings",
          items: [ToggleField.create({ name: "Calls", label: "Wants to be called" })],
        }),
      ],
    });
    // The second contact has Calls 1, where the first has 0, so the toggle gets a value other than
    // zero. Its Account is a record too, which the dotted names Account.Name and Account.City
    // refer to.
    panel.setRecord(makeContacts(2)[1]);
    return panel.element.dom;
  },
};
