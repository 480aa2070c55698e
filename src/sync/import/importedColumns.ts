import { logger } from "#core/log/logger";
import { SystemColumnName } from "#core/vocabulary/enums";
import type { BaseModelClass } from "#data/models/baseModel";
import { modelUtils } from "#data/models/modelUtils";
import type { ImportItem } from "#structure/manifest";

type ConfiguredColumn = NonNullable<ImportItem["SyncColumns"]>[number];
export type FileColumn = Exclude<ConfiguredColumn, string>;

/** True stands for all lookups. */
export type ExpandedLookups = boolean | readonly string[] | null | undefined;

const { CreatedOn, ModifiedOn, RecordInactive } = SystemColumnName;
const nameOf = (column: ConfiguredColumn) => (typeof column === "string" ? column : column.Name);

/** The column in question for files: the first of which the configuration says whether they are imported. */
export function findFileColumn({ SyncColumns }: ImportItem): FileColumn | undefined {
  return SyncColumns?.find(
    (column): column is FileColumn => typeof column !== "string" && "ImportBinaryData" in column,
  );
}

/** The columns to import: those configured that there are, and those without which no record can be, or all. */
export function importedColumns(model: BaseModelClass, configured?: readonly ConfiguredColumn[] | null): string[] {
  if (!configured) return model.getColumnNames();
  const { PrimaryColumnName, PrimaryDisplayColumnName, UseRecordDeactivation } = model;
  const needed = [
    PrimaryColumnName,
    ...[CreatedOn, ModifiedOn].filter((name) => model.hasColumn(name)),
    UseRecordDeactivation && RecordInactive,
    PrimaryDisplayColumnName,
  ];
  const known = configured.map(nameOf).filter((name) => isKnown(model, name));
  return [...new Set([...known, ...needed.filter((name) => typeof name === "string")])];
}

/** The configuration may be older than the model, or newer. */
function isKnown(model: BaseModelClass, path: string | undefined): path is string {
  if (path && (modelUtils.isOppositeReferenceColumn(path) || modelUtils.getColumnConfig(model, path).column))
    return true;
  logger.error(`The model ${model.getName()} has no column ${path}, which is to be imported`);
  return false;
}

/** Adds what is shown of the records to which lookups refer. Simple lookups are on the device anyway. */
export function withLookups(model: BaseModelClass, columns: readonly string[], expanded: ExpandedLookups): string[] {
  const names = Array.isArray(expanded) ? (expanded as string[]) : expanded ? columns : [];
  const paths = names.flatMap((name) => {
    const column = model.ColumnConfigs.get(name);
    const lookup = modelUtils.isLookupColumn(column) ? modelUtils.getClass(column?.modelName ?? "") : undefined;
    if (!lookup || lookup.isSimple()) return [];
    const { PrimaryDisplayColumnName, PrimaryImageColumnName } = lookup;
    return [PrimaryDisplayColumnName, PrimaryImageColumnName].flatMap((shown) =>
      shown ? modelUtils.getSubColumnPath(name, shown) : [],
    );
  });
  return [...new Set([...columns, ...paths])];
}
