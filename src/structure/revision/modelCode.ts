import { ColumnTypes, ModelColumnDefaultValueTypes, nameOf } from "#core/vocabulary/enums";
import type { ModelColumnMetadata, ModelMetadata } from "#database/schema/modelMetadata";
import { Base } from "#toolkit/classes/base";
import { option, options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";

/** A text as scripts write it, without line breaks; null where there is none. */
function literal(value: unknown): string {
  const text = value === null || value === undefined ? "" : String(value).replace(/[\r\n]/g, "");
  return text ? JSON.stringify(text) : "null";
}

function record(parts: Record<string, unknown>, start: string, separator: string, end: string): string {
  const entries = Object.entries(parts).map(([key, code]) => `${key}: ${code}`);
  return `{${start}${entries.join(separator)}${end}}`;
}

function defaultValueCode({ defaultValue, defaultValueType }: ModelColumnMetadata): string {
  const value = literal(defaultValue);
  const type = nameOf(ModelColumnDefaultValueTypes, defaultValueType);
  if (value === "null" && !type) return "null";
  return record({ value, type: type ? `Quovane.ModelColumnDefaultValueTypes.${type}` : null }, " ", ", ", " ");
}

function columnCode(column: ModelColumnMetadata): string {
  const parts = {
    name: literal(column.name),
    columnType: `Quovane.ColumnTypes.${nameOf(ColumnTypes, column.type) ?? "string"}`,
    modelName: literal(column.referenceSchemaName),
    defValue: defaultValueCode(column),
    isValueCloneable: column.isValueCloneable,
    isRequired: column.isRequired,
    caption: literal(column.caption),
  };
  return record(parts, " ", ", ", " ");
}

/** The module that makes the class of a model, with its parts: the names of the columns, and what describes them. */
export function modelCode(metadata: ModelMetadata): { fields: string; columnConfigs: string; code: string } {
  const fields = metadata.columns.map(({ name }) => literal(name)).join(", ");
  const columnConfigs = metadata.columns.map((column) => `    ${columnCode(column)},\n`).join("");
  const parts = {
    name: literal(metadata.name),
    also: literal(`Quovane.model.${metadata.name}`),
    primaryColumnName: literal(metadata.primaryColumnName),
    primaryDisplayColumnName: literal(metadata.primaryDisplayColumnName),
    primaryImageColumnName: literal(metadata.primaryImageColumnName),
    isVirtual: metadata.isVirtual,
    useRecordDeactivation: metadata.useRecordDeactivation,
    caption: metadata.caption ? literal(metadata.caption) : '""',
    fields: `[${fields}]`,
    columns: `[\n${columnConfigs}  ]`,
  };
  return { fields, columnConfigs, code: `Quovane.defineModel(${record(parts, "\n  ", ",\n  ", ",\n")});\n` };
}

/** Writes the classes of models from the server's descriptions. */
@published("Quovane.CodeGeneration.ModelCodeGenerator")
export class ModelCodeGenerator extends options(Base, {
  metadata: option<ModelMetadata>(null as unknown as ModelMetadata),
}) {
  fields = "";
  columnConfigs = "";
  code = "";

  generate(): string {
    Object.assign(this, modelCode(this.metadata));
    return this.code;
  }
}
