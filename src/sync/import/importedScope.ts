import { decode } from "#core/texts/json";
import { currentUserInfo } from "#core/user/currentUserInfo";
import type { BaseModelClass } from "#data/models/baseModel";
import { systemData } from "#database/local/systemData";
import type { DataImportSyncItem } from "./syncItem";

// The configuration can want more of a model than before, other columns or other rows, and the user texts in another language.
// Rows that haven't changed since the last import come only if all are read once more.

const key = "ImportedScopes";

export interface Scope {
  columns: readonly string[];
  /** Which rows are wanted, as text. */
  filters: string;
  /** The language in which the server has answered. */
  culture?: string | null;
}
type Scopes = Record<string, Scope | undefined>;

const read = async () => (decode((await systemData.getValue(key)) ?? "", true) as Scopes | null) ?? {};

/** Whoever has made a filter of a description leaves parts of it as filters, which know what they were made of. */
const plain = (_name: string, value: unknown) => (value as { initialConfig?: unknown } | null)?.initialConfig ?? value;

export function scopeOf({
  syncColumns,
  dataImportConfig,
  importBinaryDataColumnConfig: files,
}: DataImportSyncItem): Scope {
  // A column may have been imported before its files were.
  const columns = files ? [...syncColumns, `${files.Name} with files`] : syncColumns;
  const { SyncFilter, QueryFilter, SyncByParentObjectWithRights } = dataImportConfig;
  // The newer form of a filter may have been made of the older one, with other names and dates each time.
  const { cultureName: culture } = currentUserInfo;
  return {
    columns,
    culture,
    filters: JSON.stringify([SyncFilter ?? QueryFilter, SyncByParentObjectWithRights], plain),
  };
}

/** Earlier versions noted no language: what they have imported counts as being in the present one. */
export async function completeScopes(): Promise<void> {
  const { cultureName: culture } = currentUserInfo;
  const known = Object.entries(await read());
  if (!culture || known.every(([, scope]) => scope?.culture)) return;
  const complete = known.map(([name, scope]) => [name, scope && { ...scope, culture: scope.culture ?? culture }]);
  await systemData.setValue(key, JSON.stringify(Object.fromEntries(complete)));
}

/** Whether the last import has brought all that is wanted by now. */
export async function isScopeImported(modelName: string, { columns, filters, culture }: Scope): Promise<boolean> {
  const known = (await read())[modelName];
  if (!known) return true;
  const isSame = known.filters === filters && (known.culture ?? culture) === culture;
  return isSame && columns.every((name) => known.columns.includes(name));
}

export async function noteImportedScope(modelName: string, scope: Scope): Promise<void> {
  const known = await read();
  if (JSON.stringify(known[modelName]) === JSON.stringify(scope)) return;
  await systemData.setValue(key, JSON.stringify({ ...known, [modelName]: scope }));
}

/**
 * For who writes whole rows by the structure in use, while another page has imported by a newer one: the columns that are only
 * in that are missing now, and the next import reads all rows.
 */
export async function forgetNewerColumns(model: BaseModelClass): Promise<void> {
  const scope = (await read())[model.getName()];
  const columns = scope?.columns.filter((path) => !/^\w+$/.test(path) || model.hasColumn(path));
  if (scope && columns) await noteImportedScope(model.getName(), { ...scope, columns });
}
