import { expect, test } from "vitest";
import { ColumnTypes, ModelColumnDefaultValueTypes } from "#core/vocabulary/enums";
import type { BaseModelClass } from "#data/models/baseModel";
import { ModelMetadata } from "#database/schema/modelMetadata";
import { find } from "#toolkit/classes/registry";
import { ModelCodeGenerator } from "./modelCode";
import "#data/models/modelFactory";

test("the module of a model makes the class that the server describes", () => {
  const metadata = ModelMetadata.create({
    name: "Card",
    primaryColumnName: "Id",
    primaryDisplayColumnName: 'The "name"\\',
    columns: [
      { name: "Id", type: "guid", isRequired: true },
      { name: 'The "name"\\', type: "string", caption: 'Two\r\nlines, a "quote"', defaultValueType: "None" },
      { name: "Owner", type: "lookup", referenceSchemaName: "Contact", isValueCloneable: false, caption: "" },
      { name: "Count", type: "number", defaultValueType: "Const", defaultValue: 5 },
    ],
  });
  new Function(ModelCodeGenerator.create({ metadata }).generate())();
  const Card = find<BaseModelClass>("Card") as BaseModelClass;
  expect(find("Quovane.model.Card")).toBe(Card);
  const { PrimaryColumnName, PrimaryDisplayColumnName, PrimaryImageColumnName } = Card;
  expect([PrimaryColumnName, PrimaryDisplayColumnName, PrimaryImageColumnName]).toEqual(["Id", 'The "name"\\', null]);
  expect([Card.IsVirtual, Card.UseRecordDeactivation, Card.Caption]).toEqual([false, null, ""]);
  const column = { modelName: null, defValue: null, isValueCloneable: true, isRequired: false, caption: null };
  const { None, Const } = ModelColumnDefaultValueTypes;
  const columns: unknown[] = [];
  Card.ColumnConfigs.eachKey((name, config) => columns.push([name, config]));
  expect(columns).toEqual([
    ["Id", { ...column, columnType: ColumnTypes.guid, isRequired: true }],
    [
      'The "name"\\',
      {
        ...column,
        columnType: ColumnTypes.string,
        caption: 'Twolines, a "quote"',
        defValue: { value: null, type: None },
      },
    ],
    ["Owner", { ...column, columnType: ColumnTypes.lookup, modelName: "Contact", isValueCloneable: false }],
    ["Count", { ...column, columnType: ColumnTypes.number, defValue: { value: "5", type: Const } }],
  ]);
  const record = Card.create({ Count: 3 });
  expect([record.get("Count"), Card.getColumnNames()]).toEqual([3, columns.map((entry) => (entry as [string])[0])]);
});
