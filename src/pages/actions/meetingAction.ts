/*
 * Builds the starting values for a record of another model and opens its edit page with them. The
 * lookups of that model are loaded first, then the given record is read again with the columns
 * needed, and its values are merged with the configured ones by a fixed precedence. A title is
 * made last from the merged values. The two lists of column names belong together by place, so
 * changing the order of one alone sends values to the wrong columns.
 */
import { openEditPage } from "#core/application/pageOpening";
import { findText } from "#core/texts/texts";
import { ActionIcons, ChangeModes } from "#core/vocabulary/pages";
import type { BaseModel, BaseModelClass } from "#data/models/baseModel";
import { isRecord } from "#data/models/converters";
import { modelUtils } from "#data/models/modelUtils";
import { readAgain } from "#data/utilities/readAgain";
import { section } from "#sdk/section";
import { promised } from "#toolkit/answer";
import { options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import { isEmpty } from "#toolkit/objects";
import { type EvaluatedColumn, evaluateColumns, type Values } from "../defaults/evaluatedColumns";
import { ActionBase, type ActionCondition, type ActionSettings } from "./action";

interface MeetingSettings extends ActionSettings {
  /** The model of the new record. */
  modelName: string;
  /** Columns of this record, or of those to which it refers, and by place those that take their values. */
  sourceModelColumnNames?: readonly string[];
  destinationModelColumnNames?: readonly string[];
  evaluateModelColumnConfig?: readonly EvaluatedColumn[];
  /** Makes the title, or is the key of how it begins. */
  defineTitle?: string | ((record: BaseModel, values: Values) => string);
}

/** Begins a record of another model, mostly an activity, with what this one says. */
@published("Quovane.core.action.ActionMeeting", { also: ["Quovane.ActionMeeting"] })
export class ActionMeeting extends options(ActionBase, {
  title: "Sys.Action.Meeting.Caption" as string | null,
  iconCls: ActionIcons.Meeting as string,
  changeMode: ChangeModes.Create as number,
}) {
  private get meeting(): MeetingSettings {
    return this.settings as MeetingSettings;
  }

  /** What may be done with records of the other model decides. */
  override isExecutable(condition?: ActionCondition, _changeMode?: unknown): boolean {
    // The change mode passed in is ignored: that of the other model's section takes its place, as
    // the new record belongs there.
    return super.isExecutable(condition, section.getConfig(this.meeting.modelName).changeMode);
  }

  override execute(record: BaseModel, actionData?: object | null): void {
    super.execute(record, actionData);
    const { modelName } = this.meeting;
    void this.perform(async (turn) => {
      const model = modelUtils.getClass(modelName) as BaseModelClass;
      await turn.wait(
        promised<void>(({ success, failure, cancelled }) =>
          model.loadLookups(success, failure, null, null, { cancelled }),
        ),
      );
      openEditPage(modelName, { defaultRecordData: await turn.wait(this.getValues(record, model)) });
      return true;
    });
  }

  private async getValues(given: BaseModel, model: BaseModelClass): Promise<Values> {
    const {
      sourceModelColumnNames = [],
      destinationModelColumnNames = [],
      evaluateModelColumnConfig = [],
    } = this.meeting;
    const { PrimaryColumnName: id, PrimaryDisplayColumnName: name } = given.self;
    // Of a path the lookup's own column counts.
    const sources = sourceModelColumnNames.map((path) => path.split(".").slice(0, 2).join("."));
    // The set spares double columns, for instance when the id is also a source. A model without a
    // display column gives an empty name, which is filtered out.
    const columns = [...new Set([id, name, ...sources])].filter((column) => !isEmpty(column)) as string[];
    const record = await readAgain(given, { columns });
    // From here on the action holds the record just read instead of the one it was given.
    this.setConfig({ record });
    const isPath = (source: string) => source.includes(".");
    const valuesOf = (isWanted: (source: string) => boolean) =>
      Object.fromEntries(
        sources.flatMap((source, place) => {
          // The id as a source stands for the record itself, so that a lookup of the new record
          // gets a whole record. An undefined value is skipped and can't hide a configured one,
          // while null is passed on.
          const value = source === id ? record : record.get(source);
          return isWanted(source) && value !== undefined ? [[destinationModelColumnNames[place], value]] : [];
        }),
      );
    // Later entries win: paths give way to configured values, and those to the record's own
    // columns. With an Age of 41 and a configured 7 for the same column the result is 41, but a
    // configured "Ours" beats what "Account.Name" gives.
    const values = {
      ...valuesOf(isPath),
      ...(await evaluateColumns(model, evaluateModelColumnConfig)),
      ...valuesOf((source) => !isPath(source)),
    };
    const [firstSource] = sources.filter((source) => !isPath(source));
    const title = this.getMeetingTitle(record, values, firstSource);
    // The title replaces any value already gathered for the display column. Without such a column
    // it is dropped.
    return model.PrimaryDisplayColumnName ? { ...values, [model.PrimaryDisplayColumnName]: title } : values;
  }

  private getMeetingTitle(record: BaseModel, values: Values, firstSource?: string): string {
    const { defineTitle } = this.meeting;
    if (typeof defineTitle === "function") return defineTitle(record, values);
    const hasName = Boolean(record.self.PrimaryDisplayColumnName);
    // A model without a display column falls back on the first source that isn't a path. Should
    // that be a lookup, the name of the record it refers to is shown.
    const value = hasName ? record.getPrimaryDisplayColumnValue() : record.get(firstSource);
    const shown = isRecord(value) ? value.getPrimaryDisplayColumnValue() : value;
    const beginning = defineTitle ? (findText(defineTitle) ?? defineTitle) : "";
    // "Meeting:" and Ben Smith give Meeting: "Ben Smith". An empty part leaves no stray space or
    // quotes, and two empty parts give an empty title.
    return [beginning, isEmpty(shown) ? "" : `"${shown}"`].filter(Boolean).join(" ");
  }
}
