/*
 * Shows date and time fields in their various states on one page. The fields are made when the
 * group is shown, since page is the function itself and not its result.
 */
import { DateTimeField } from "../../../src/controls/fields/dateTimeField";
import { ColumnTypes } from "../../../src/core/vocabulary/enums";
import type { Group } from "../gallery";
import { showFields } from "../page";

const { date, datetime, time } = ColumnTypes;
/**
 * Months count from 0, so this is 29 March 2026, 14:38 local time. Fields of different column
 * types get this same object, which shows what each type makes of one value.
 */
const start = new Date(2026, 2, 29, 14, 38);

function makeFields(): Element {
  const invalid = DateTimeField.create({ id: "invalid", label: "Due date", required: true });
  // The message is set after creation, by a call and not by an option.
  invalid.setIsValid(false, "Enter a value");
  return showFields("Dates and times", {
    Meeting: [
      DateTimeField.create({ id: "start", label: "Start", columnType: datetime, value: start }),
      DateTimeField.create({ id: "date", label: "Date", columnType: date, value: start }),
      DateTimeField.create({ id: "time", label: "Reminder", columnType: time, value: start }),
      DateTimeField.create({ id: "empty", label: "Date of birth", columnType: date, placeHolder: "Not known" }),
      invalid,
      DateTimeField.create({ id: "readonly", label: "Created on", columnType: datetime, value: start, readOnly: true }),
      DateTimeField.create({ id: "disabled", label: "Closed on", value: start, disabled: true }),
    ],
  });
}

export const group: Group = { title: "Dates and times", page: makeFields };
