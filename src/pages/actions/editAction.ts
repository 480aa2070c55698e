/*
 * Opens the edit page of the record by its id, provided the pages that would be left for it allow
 * that.
 */
import { openEditPage } from "#core/application/pageOpening";
import { ActionIcons, ChangeModes } from "#core/vocabulary/pages";
import type { BaseModel } from "#data/models/baseModel";
import { options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import { canLeave } from "../navigation/leaving";
import { pageNavigator } from "../navigation/pageNavigator";
import { ActionBase } from "./action";

/** Opens the page on which the record is changed. */
@published("Quovane.core.action.ActionEdit", { also: ["Quovane.ActionEdit"] })
export class ActionEdit extends options(ActionBase, {
  title: "Sys.Action.Edit.Caption" as string | null,
  iconCls: ActionIcons.Edit as string,
  changeMode: ChangeModes.Update as number,
  useMask: false,
}) {
  override execute(record: BaseModel, actionData?: object | null): void {
    super.execute(record, actionData);
    const open = () =>
      openEditPage(record.modelName, { isStartRecord: true, recordId: record.getPrimaryColumnValue() });
    // The same function is handed to canLeave and called here if the answer is yes. On a no this
    // method opens nothing itself, yet the execution still ends with success.
    if (canLeave(pageNavigator.getChildrenHistoryItems(), open)) open();
    this.executionEnd(true);
  }
}
