/*
 * Creates a new record with its default values, lays the copyable values of the given one over
 * them and opens the result on an edit page, still unsaved. The columns come from the record query
 * of the model and are read again from the source before they are copied. The execution ends once
 * the page has been asked for, not when the copy is saved.
 */
import { openEditPage } from "#core/application/pageOpening";
import { type ProxyType, SystemColumnName } from "#core/vocabulary/enums";
import { ActionIcons, ChangeModes } from "#core/vocabulary/pages";
import type { BaseModel } from "#data/models/baseModel";
import { readAgain } from "#data/utilities/readAgain";
import { applicationConfig } from "#structure/applicationConfig";
import { promised } from "#toolkit/answer";
import { options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import { ActionBase } from "./action";

interface CopyData {
  cancellationId?: string;
  proxyType?: ProxyType;
}

const systemColumns: readonly string[] = Object.values(SystemColumnName);

/** Begins a new record that has the values of another one. */
@published("Quovane.core.action.ActionCopy", { also: ["Quovane.ActionCopy"] })
export class ActionCopy extends options(ActionBase, {
  title: "Sys.Action.Copy.Caption" as string | null,
  iconCls: ActionIcons.Copy as string,
  changeMode: ChangeModes.Create as number,
  useMask: false,
}) {
  override execute(record: BaseModel, actionData?: object | null): void {
    super.execute(record, actionData);
    const { cancellationId, proxyType }: CopyData = actionData ?? {};
    void this.perform(async (turn) => {
      const columns = columnsToCopy(record);
      const copy = await turn.wait(
        promised<BaseModel>(({ success, failure, cancelled }) =>
          record.self.createWithDefaultValues(success, failure, null, {
            cancellationId: cancellationId ?? null,
            cancelled,
          }),
        ),
      );
      // With nothing to copy the second read is spared, and the new record keeps its defaults.
      if (columns.length > 0) {
        const source = await turn.wait(readAgain(record, { columns, cancellationId, proxyType }));
        // This has to follow the creation, so that the source's values win over the defaults,
        // empty ones included.
        for (const column of columns) copy.set(column, source.get(column));
      }
      openEditPage(record.modelName, { newRecord: copy });
      return true;
    });
  }
}

/** What its page shows, as far as another record may have the same. */
function columnsToCopy({ self: model, modelName }: BaseModel): string[] {
  // A name has to pass three tests: it isn't the primary key, isn't a system column, and is marked
  // as cloneable. A column without a configuration gives undefined, not true, and is left out.
  return applicationConfig
    .getRecordQueryConfig(modelName)
    .columns.filter(
      (name) =>
        name !== model.PrimaryColumnName &&
        !systemColumns.includes(name) &&
        model.ColumnConfigs.get(name)?.isValueCloneable === true,
    );
}
