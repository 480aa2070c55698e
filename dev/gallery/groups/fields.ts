import { CheckBox, RadioButton } from "../../../src/controls/fields/checkBox";
import { FloatField, IntegerField } from "../../../src/controls/fields/numberField";
import { TextArea } from "../../../src/controls/fields/textArea";
import { ToggleField } from "../../../src/controls/fields/toggle";
import type { Component } from "../../../src/screen/component";
import { TextField } from "../../../src/screen/fields/textField";
import { EmailField, PasswordField, SearchInputField } from "../../../src/screen/fields/textKinds";
import { type Group, make } from "../gallery";

const address = "Kaiserstraße 14\n76133 Karlsruhe\nEntrance through the courtyard, ring at reception";

export const group: Group = {
  title: "Fields",
  samples: [
    {
      title: "Text",
      show: () =>
        card(
          TextField.create({ id: "name", label: "Full name", value: "Andrea Lindqvist" }),
          TextField.create({ id: "job", label: "Job title", placeHolder: "Job title", required: true }),
          TextField.create({ id: "code", placeHolder: "Customer code", value: "LQ-2041", isClearIconStatic: true }),
          EmailField.create({ id: "mail", label: "E-mail", value: "andrea@lindqvist.example" }),
          PasswordField.create({ id: "password", label: "Password", value: "secret" }),
          TextArea.create({ id: "address", label: "Address", value: address }),
        ),
    },
    {
      title: "States",
      show: () => {
        const invalid = TextField.create({ id: "invalid", label: "Account", value: "" });
        invalid.setIsValid(false, "Enter the account this contact works for");
        return card(
          invalid,
          TextField.create({ id: "readonly", label: "Created by", value: "Supervisor", readOnly: true }),
          TextField.create({ id: "disabled", label: "Number", value: "C-10482", disabled: true }),
        );
      },
    },
    {
      title: "Numbers",
      show: () =>
        card(
          IntegerField.create({ id: "employees", label: "Employees", value: 120, minValue: 1, maxValue: 1000 }),
          FloatField.create({ id: "budget", label: "Budget", value: 1250.5 }),
        ),
    },
    { title: "Search", show: () => card(SearchInputField.create({ id: "search", placeHolder: "Search" })) },
    {
      title: "Choices",
      show: () =>
        card(
          CheckBox.create({ id: "check", label: "Send a copy to me" }),
          CheckBox.create({ id: "checked", label: "Remember this device", checked: true }),
          RadioButton.create({ id: "radio1", name: "language", value: "en", label: "English", checked: true }),
          RadioButton.create({ id: "radio2", name: "language", value: "uk", label: "Ukrainian" }),
          ToggleField.create({ id: "toggle", label: "Call allowed" }),
          ToggleField.create({ id: "toggled", label: "Newsletter", value: true }),
          ToggleField.create({ id: "toggleoff", label: "Archived", value: true, disabled: true }),
        ),
    },
  ],
};

function card(...controls: Component[]): Element {
  const element = make("div", "gallery-card");
  for (const control of controls) control.renderTo(element);
  return element;
}
