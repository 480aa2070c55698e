import type { Column, ColumnType, Model } from "./model";
import type { Models } from "./models";
import { foldedName } from "./values";

const integers: readonly ColumnType[] = ["number", "bool"];

/** The statements that make the tables of all models. */
export function tablesSql(models: Models): string {
  const stored = [...models].filter(({ isVirtual }) => !isVirtual);
  return stored.flatMap((model) => [table(models, model), ...indexes(model)]).join(";\n");
}

function table(models: Models, { name, columns }: Model): string {
  const folded = columns.filter(({ type }) => type === "string").map((column) => `"${foldedName(column)}" TEXT`);
  return `CREATE TABLE "${name}" (${[...columns.map((column) => definition(models, column)), ...folded].join(", ")})`;
}

function definition(models: Models, { name, type, referenceSchemaName, cascade }: Column): string {
  if (name === "Id") return '"Id" TEXT PRIMARY KEY NOT NULL';
  const kept = `"${name}" ${integers.includes(type) ? "INTEGER" : "TEXT"}`;
  if (!referenceSchemaName || !models.has(referenceSchemaName) || models.get(referenceSchemaName).isVirtual)
    return kept;
  return `${kept} REFERENCES "${referenceSchemaName}" ("Id")${cascade ? " ON DELETE CASCADE" : ""}`;
}

function indexes({ name, columns }: Model): string[] {
  return columns
    .filter(
      (column) => column.isIndexed || column.isUnique || column.referenceSchemaName || column.name === "ModifiedOn",
    )
    .map((column) => {
      const key = column.type === "string" ? foldedName(column) : column.name;
      return `CREATE ${column.isUnique ? "UNIQUE " : ""}INDEX "${name}.${column.name}" ON "${name}" ("${key}")`;
    });
}
