import type { Value } from "../../store/model";
import type { Condition } from "../../store/query";
import { type Reading, readExpression } from "./expressions";
import { readFilter } from "./filters";
import { type Given, given, unreadable } from "./json";
import { convert } from "./values";

/** The values that an insert or update writes, by column. */
export function readValues(reading: Reading, model: string, { columnValues }: Given): Record<string, Value> {
  const items = given(given(columnValues, "values").items, "values");
  return Object.fromEntries(
    Object.entries(items).map(([name, expression]) => {
      const { name: kept, type } = reading.models.column(model, name);
      const { operand } = readExpression(reading, model, expression, readFilter);
      if (!("value" in operand)) throw unreadable(`"${name}" takes values only`);
      return [kept, convert(operand, type, reading.asker).value];
    }),
  );
}

/** Which records are changed or deleted. A request that doesn't say so would change them all, and is refused. */
export function readWhere(reading: Reading, model: string, { filters }: Given): Condition {
  const where = readFilter(reading, model, filters);
  if (!where) throw unreadable(`The change of "${model}" has no filter`);
  return where;
}
