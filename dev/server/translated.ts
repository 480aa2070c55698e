import type { Value } from "./store/model";
import type { Records } from "./store/query";

/** The records as somebody reads them who speaks another language. Conditions and orders are those of the English names. */
export function translatedRecords(records: Records, translate: (name: string) => string): Records {
  const { models } = records;
  return {
    ...records,
    select(query, asker) {
      const columns = Object.entries(query.columns).flatMap(([name, operand]) =>
        "path" in operand && models.columnAt(query.model, operand.path).isTranslated ? [name] : [],
      );
      const shown = (value: Value | undefined) => (typeof value === "string" ? translate(value) : (value ?? null));
      const rows = records.select(query, asker);
      if (columns.length === 0) return rows;
      return rows.map((row) => ({ ...row, ...Object.fromEntries(columns.map((name) => [name, shown(row[name])])) }));
    },
  };
}
