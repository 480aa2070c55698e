import { options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import { RecordModel } from "#toolkit/records/record";

/** An action in the picker of a page. */
@published("Quovane.model.ActionsPickerModel", { also: ["ActionsPickerModel"] })
export class ActionsPickerModel extends options(RecordModel, {
  fields: ["text", "action", "iconCls", "iconStyle", "iconContent", "record"],
}) {}
