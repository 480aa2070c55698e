/*
 * Defines four related models for database tests from a short notation, in which a column is
 * either a type's name or, after a ">", the name of the model it looks up. The helper expands this
 * into full column descriptions and adds an Id and the four stamps to every model.
 */
import { ColumnTypes } from "#core/vocabulary/enums";
import type { ColumnConfig } from "#data/models/columns";
import { defineModel } from "#data/models/modelFactory";
import "#data/models/systemModels";

type Columns = Record<string, keyof typeof ColumnTypes | `>${string}`>;

const stamps: Columns = {
  CreatedBy: ">Contact",
  CreatedOn: "datetime",
  ModifiedBy: ">Contact",
  ModifiedOn: "datetime",
};

/**
 * PrimaryContact with ">Contact" becomes a lookup column with the model name Contact, while
 * "string" is looked up in ColumnTypes. Deactivation is switched on by the mere presence of a
 * RecordInactive column, here in Deal alone.
 */
function model(name: string, columns: Columns, primaryDisplayColumnName = "Name") {
  return defineModel({
    name,
    primaryDisplayColumnName,
    useRecordDeactivation: "RecordInactive" in columns,
    columns: Object.entries({ Id: "guid" as const, ...columns, ...stamps }).map(([column, type]) => ({
      name: column,
      ...((type.startsWith(">")
        ? { columnType: ColumnTypes.lookup, modelName: type.slice(1) }
        : { columnType: ColumnTypes[type as keyof typeof ColumnTypes] }) as ColumnConfig),
    })),
  });
}

/** Models as the server describes them, for the tests of the database. */
export function defineBusinessModels() {
  return {
    Account: model("Account", { Name: "string", Code: "string", PrimaryContact: ">Contact" }),
    Contact: model("Contact", {
      Name: "string",
      Account: ">Account",
      Owner: ">Contact",
      Age: "number",
      Rate: "decimal",
      Birth: "date",
      Wakes: "time",
      Met: "datetime",
      Active: "bool",
      Photo: "image",
    }),
    Activity: model("Activity", { Title: "string", Contact: ">Contact", Amount: "decimal" }, "Title"),
    Deal: model("Deal", { Name: "string", RecordInactive: "bool" }),
  };
}
