/*
 * Shows the simple fields by kind and by state, with a card for each sample. The show functions
 * create the controls when they are called, and card renders them in the given order into a new
 * element. The ids differ across the whole group, because its samples stand on one page together.
 */
import { CheckBox, RadioButton } from "../../../src/controls/fields/checkBox";
import { FloatField, IntegerField } from "../../../src/controls/fields/numberField";
import { TextArea } from "../../../src/controls/fields/textArea";
import { ToggleField } from "../../../src/controls/fields/toggle";
import type { Component } from "../../../src/screen/component";
import { TextField } from "../../../src/screen/fields/textField";
import { EmailField, PasswordField, SearchInputField } from "../../../src/screen/fields/textKinds";
import { node } from "../../../src/screen/nodes";
import type { Group } from "../gallery";

/**
 * Three lines in one value, for the field that takes more than one.
 */
const address = "Kaiserstraße 14\n76133 Karlsruhe\nEntrance through the courtyard, ring at reception";
/**
 * Used twice, as the value of a text field and within the label of a check box, to show how each
 * copes with a text that is too long for a short line.
 */
const long = "Brightwater Clinics and Rehabilitation Centres Northern Europe Ltd";

export const group: Group = {
  title: "Fields",
  samples: [
    {
      title: "Text",
      show: () =>
        card(
          TextField.create({ id: "name", label: "Full name", value: "Andrea Lindqvist" }),
          TextField.create({ id: "job", label: "Job title", placeHolder: "As on the business card", required: true }),
          TextField.create({ id: "code", placeHolder: "Customer code", value: "LQ-2041", isClearIconStatic: true }),
          EmailField.create({ id: "mail", label: "E-mail", value: "andrea@lindqvist.example" }),
          PasswordField.create({ id: "password", label: "Password", value: "secret" }),
          TextArea.create({ id: "address", label: "Address", value: address }),
        ),
    },
    {
      title: "States",
      // Has a body of its own, unlike the other samples, because setIsValid is called on two
      // fields between their creation and their rendering. The messages are fixed texts: the
      // number 3 is marked invalid by the call, not by a limit. The last field holds Hebrew, which
      // runs from right to left beside an English label.
      show: () => {
        const invalid = TextField.create({ id: "invalid", label: "Account", value: "" });
        invalid.setIsValid(false, "Enter the account this contact works for");
        const number = IntegerField.create({ id: "invalidnumber", label: "Share", value: 3 });
        number.setIsValid(false, "Shares of all contacts may not be more than 100 per cent together");
        return card(
          invalid,
          number,
          TextField.create({ id: "readonly", label: "Created by", value: "Supervisor", readOnly: true }),
          TextField.create({ id: "disabled", label: "Number", value: "C-10482", disabled: true }),
          TextField.create({ id: "empty", label: "Second phone" }),
          TextField.create({ id: "required", label: "Country", required: true }),
          TextField.create({
            id: "long",
            label: "Name as it stands in the register of companies",
            value: long,
            required: true,
          }),
          TextField.create({ id: "hebrew", label: "Name", value: "יהושע רוזנבאום" }),
        );
      },
    },
    {
      title: "Numbers",
      // The first field has limits, 1 and 1000, with 120 between them; the second has none and
      // holds a fraction.
      show: () =>
        card(
          IntegerField.create({ id: "employees", label: "Employees", value: 120, minValue: 1, maxValue: 1000 }),
          FloatField.create({ id: "budget", label: "Budget", value: 1250.5 }),
        ),
    },
    { title: "Search", show: () => card(SearchInputField.create({ id: "search", placeHolder: "Search" })) },
    {
      title: "Choices",
      // The two radio buttons share the name language, which makes them one choice, and they
      // differ in value. Check boxes and radio buttons start switched on through checked, toggles
      // through value.
      show: () =>
        card(
          CheckBox.create({ id: "check", label: "Send a copy to me" }),
          CheckBox.create({ id: "checked", label: "Remember this device", checked: true }),
          CheckBox.create({ id: "checkoff", label: "Agreed", checked: true, disabled: true }),
          CheckBox.create({ id: "checklong", label: `${long} receives all messages of the companies it belongs to` }),
          RadioButton.create({ id: "radio1", name: "language", value: "en", label: "English", checked: true }),
          RadioButton.create({ id: "radio2", name: "language", value: "uk", label: "Ukrainian" }),
          ToggleField.create({ id: "toggle", label: "Call allowed" }),
          ToggleField.create({ id: "toggled", label: "Newsletter", value: true }),
          ToggleField.create({ id: "toggleoff", label: "Archived", value: true, disabled: true }),
        ),
    },
  ],
};

/**
 * The element is not yet in the document while the controls render; the caller puts it there
 * afterwards. A control that needs its measured size therefore cannot take it during renderTo.
 * Without controls the result is an empty card.
 */
function card(...controls: Component[]): Element {
  const element = node("div", "gallery-card");
  for (const control of controls) control.renderTo(element);
  return element;
}
