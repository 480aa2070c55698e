import type { QueryConfig } from "#data/queries/queryConfig";

/** For each query the columns that settings need, by the setting; under "" what is read for good. */
const needed = new WeakMap<QueryConfig, Map<string, Set<string>>>();

function settingsOf(query: QueryConfig): Map<string, Set<string>> {
  const known = needed.get(query) ?? new Map<string, Set<string>>();
  needed.set(query, known);
  return known;
}

/** Has a query read columns, for good or as long as a setting needs them. */
export function needColumns(query: QueryConfig, columns: readonly string[], setting = ""): void {
  const settings = settingsOf(query);
  settings.set(setting, new Set([...(settings.get(setting) ?? []), ...columns]));
  query.addColumns(columns);
}

/** A setting needs these no more: those that nothing else needs leave the query. */
export function releaseColumns(query: QueryConfig, columns: readonly string[], setting: string): void {
  const settings = settingsOf(query);
  for (const column of columns) settings.get(setting)?.delete(column);
  const others = [...settings.values()];
  query.removeColumns(columns.filter((column) => !others.some((known) => known.has(column))));
}

/** A setting is gone: what it had read is read on, until whatever else needs that releases it. */
export function forgetSetting(query: QueryConfig, setting: string): void {
  settingsOf(query).delete(setting);
}

/** Takes columns out of a query, whatever needs them. */
export function dropColumns(query: QueryConfig, columns: readonly string[]): void {
  for (const known of settingsOf(query).values()) for (const column of columns) known.delete(column);
  query.removeColumns(columns);
}
