/*
 * Turns models into the SQL text that makes their tables and indexes, or that adds what existing
 * tables lack. Text columns get a second column for their folded form, and lookups become foreign
 * keys where their target has a table. The store also derives its version number from this text,
 * so equal models must give equal text.
 */
import type { Column, ColumnType, Model } from "./model";
import type { Models } from "./models";
import { foldedName } from "./values";

/**
 * Booleans are kept as 1 and 0. All other types are TEXT, so decimals keep their digits as
 * written.
 */
const integers: readonly ColumnType[] = ["number", "bool"];

/** The statements that make the tables of all models, or what is missing where the columns of tables are given. */
export function tablesSql(models: Models, known: ReadonlyMap<string, ReadonlySet<string>> = new Map()): string {
  const stored = [...models].filter(({ isVirtual }) => !isVirtual);
  return stored
    .flatMap((model) => {
      const columns = known.get(model.name);
      if (!columns) return [table(models, model), ...indexes(model, model.columns)];
      const added = model.columns.filter(({ name }) => !columns.has(name));
      const definitions = columnsOf(models, added).map((column) => `ALTER TABLE "${model.name}" ADD COLUMN ${column}`);
      return [...definitions, ...indexes(model, added)];
    })
    .join(";\n");
}

function table(models: Models, { name, columns }: Model): string {
  return `CREATE TABLE "${name}" (${columnsOf(models, columns).join(", ")})`;
}

function columnsOf(models: Models, columns: readonly Column[]): string[] {
  const folded = columns.filter(({ type }) => type === "string").map((column) => `"${foldedName(column)}" TEXT`);
  return [...columns.map((column) => definition(models, column)), ...folded];
}

function definition(models: Models, { name, type, referenceSchemaName, cascade }: Column): string {
  // SQLite would accept null in a text primary key without NOT NULL.
  if (name === "Id") return '"Id" TEXT PRIMARY KEY NOT NULL';
  const kept = `"${name}" ${integers.includes(type) ? "INTEGER" : "TEXT"}`;
  // A target without a table can't be referenced, so such a lookup stays a plain column.
  if (!referenceSchemaName || !models.has(referenceSchemaName) || models.get(referenceSchemaName).isVirtual)
    return kept;
  return `${kept} REFERENCES "${referenceSchemaName}" ("Id")${cascade ? " ON DELETE CASCADE" : ""}`;
}

function indexes({ name }: Model, columns: readonly Column[]): string[] {
  return columns
    .filter(
      (column) => column.isIndexed || column.isUnique || column.referenceSchemaName || column.name === "ModifiedOn",
    )
    .map((column) => {
      // Texts are indexed by their folded form, so a unique column refuses "ANNA" beside "Anna".
      const key = column.type === "string" ? foldedName(column) : column.name;
      return `CREATE ${column.isUnique ? "UNIQUE " : ""}INDEX "${name}.${column.name}" ON "${name}" ("${key}")`;
    });
}
