/** Values by column. It has no prototype to find: a column may have any name. */
export type Values = Record<string, unknown>;

// Objects made by a constructor stay fast to read and write; those made without a prototype don't.
const Table = function Values() {} as unknown as new () => Values;
Table.prototype = Object.create(null);

export function valuesOf(): Values {
  return new Table();
}

export function copyValues(values: Readonly<Values>): Values {
  return Object.assign(new Table(), values);
}
