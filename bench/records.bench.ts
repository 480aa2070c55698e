/*
 * Prints how long it takes to make 10,000 records and to change three columns in each, in three
 * rounds, as the first may be slower than those after it. Only the number of records is checked,
 * not the times.
 */
import { expect, test } from "vitest";
import { ColumnTypes } from "#core/vocabulary/enums";
import { defineModel } from "#data/models/modelFactory";

test("making and changing records", () => {
  const types = [ColumnTypes.string, ColumnTypes.number, ColumnTypes.bool, ColumnTypes.lookup];
  const columns = Array.from({ length: 12 }, (_, index) => ({
    name: `Column${index}`,
    columnType: types[index % types.length] ?? ColumnTypes.string,
  }));
  const Thing = defineModel({ name: "Thing", columns: [{ name: "Id", columnType: ColumnTypes.guid }, ...columns] });
  // Every value is a string, whatever the column's type: Column1 is a number column and gets "1".
  const row = Object.fromEntries(columns.map(({ name }, index) => [name, String(index)]));
  for (let round = 1; round <= 3; round++) {
    let started = performance.now();
    const records = Array.from({ length: 10_000 }, () => Thing.create(row));
    const making = performance.now() - started;
    // Stands between the two timings, so committing counts in neither.
    for (const record of records) record.commit();
    started = performance.now();
    // "7" differs from the "0", "1" and "2" that these columns were made with.
    for (const record of records) for (const { name } of columns.slice(0, 3)) record.set(name, "7");
    const changing = performance.now() - started;
    console.log(
      `10,000 records of 12 columns: made in ${making.toFixed(1)} ms, 3 columns changed in ${changing.toFixed(1)} ms`,
    );
    expect(records).toHaveLength(10_000);
  }
});
