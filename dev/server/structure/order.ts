import type { Model } from "../store/model";

/** In which order new records of different models are written, and which models refer to one another. */
export interface ModelOrder {
  /** What a model refers to stands before it, as far as that is possible. */
  readonly order: readonly string[];
  readonly loops: readonly (readonly string[])[];
}

/** Who wrote a record says nothing about the order: without that, everything would be one loop with the contacts. */
const stamps = new Set(["CreatedBy", "ModifiedBy"]);

/** Finds the groups of models that reach one another over lookups; each is complete after all that it refers to. */
export function orderModels(models: readonly Model[]): ModelOrder {
  const names = models.map(({ name }) => name);
  const targets = new Map(
    models.map(({ name, columns }) => [
      name,
      columns.flatMap((column) => (stamps.has(column.name) ? [] : (column.referenceSchemaName ?? []))),
    ]),
  );
  const groups: string[][] = [];
  const places = new Map<string, number>();
  const open: string[] = [];

  /** Answers the place of the earliest model that is reached from here and belongs to no group yet. */
  const visit = (name: string): number => {
    const place = places.size;
    places.set(name, place);
    open.push(name);
    let earliest = place;
    for (const target of targets.get(name) ?? []) {
      if (!targets.has(target)) continue;
      if (!places.has(target)) earliest = Math.min(earliest, visit(target));
      else if (open.includes(target)) earliest = Math.min(earliest, places.get(target) ?? place);
    }
    if (earliest === place) groups.push(open.splice(open.indexOf(name)));
    return earliest;
  };
  for (const name of names) if (!places.has(name)) visit(name);

  const sorted = groups.map((group) => group.sort((one, other) => names.indexOf(one) - names.indexOf(other)));
  return { order: sorted.flat(), loops: sorted.filter(({ length }) => length > 1) };
}
