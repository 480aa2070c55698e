/*
 * Checks the joined list for slips that the types let through, such as a lookup to a model that
 * does not exist.
 */
import { expect, test } from "vitest";
import { models } from ".";

const named = new Map(models.map((model) => [model.name, model]));

test("models fit together", () => {
  // A check gives a text or something falsy, and the filter keeps the texts.
  const faults = models.flatMap(({ name, caption, columns, ...model }) => {
    const names = columns.map((column) => column.name);
    return [
      new Set(names).size < names.length && `${name} has a column twice`,
      ...[model.primaryDisplayColumnName, model.primaryImageColumnName].map(
        (column) => column && !names.includes(column) && `${name} has no ${column}`,
      ),
      ...columns.map(
        (column) =>
          column.referenceSchemaName &&
          !named.has(column.referenceSchemaName) &&
          `${name}.${column.name} leads nowhere`,
      ),
      ...[caption, ...columns.flatMap((column) => column.caption ?? [])].map(
        (texts) => Object.values(texts).some((text) => !text) && `"${texts["en-GB"]}" lacks a language`,
      ),
    ].filter(Boolean);
  });
  // A name used twice makes the map smaller than the list.
  expect(named.size).toBe(models.length);
  expect(faults).toEqual([]);
});
