import { decode } from "#core/texts/json";
import { systemData } from "#database/local/systemData";
import type { DataImportSyncItem } from "./syncItem";

// The configuration can want more of a model than before: other columns, or other rows. Those that haven't changed since the
// last import come only if all are read once more.

const key = "ImportedScopes";

interface Scope {
  columns: readonly string[];
  /** Which rows are wanted, as text. */
  filters: string;
}
type Scopes = Record<string, Scope | undefined>;

const read = async () => (decode((await systemData.getValue(key)) ?? "", true) as Scopes | null) ?? {};

function scopeOf({ syncColumns, dataImportConfig, importBinaryDataColumnConfig: files }: DataImportSyncItem): Scope {
  // A column may have been imported before its files were.
  const columns = files ? [...syncColumns, `${files.Name} with files`] : syncColumns;
  const { SyncFilter, QueryFilter, SyncByParentObjectWithRights } = dataImportConfig;
  // The newer form of a filter may have been made of the older one, with other names and dates each time.
  return { columns, filters: JSON.stringify([SyncFilter ?? QueryFilter, SyncByParentObjectWithRights]) };
}

/** Whether the last import has brought all that is wanted by now. */
export async function isScopeImported(item: DataImportSyncItem): Promise<boolean> {
  const known = (await read())[item.modelName];
  const { columns, filters } = scopeOf(item);
  return !known || (known.filters === filters && columns.every((name) => known.columns.includes(name)));
}

export async function noteImportedScope(item: DataImportSyncItem): Promise<void> {
  const known = await read();
  const scope = scopeOf(item);
  if (JSON.stringify(known[item.modelName]) === JSON.stringify(scope)) return;
  await systemData.setValue(key, JSON.stringify({ ...known, [item.modelName]: scope }));
}
