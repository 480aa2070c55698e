import { genGuid } from "#core/values/guid";
import { type ColumnType, ColumnTypes, type LogAction, LogActions, SystemColumnName } from "#core/vocabulary/enums";

// In which order the server hears of the changes that were made on the device, and in which pieces.

/** A row of the change log. */
export interface Change {
  readonly Id: string;
  readonly ModelName: string;
  readonly RecordId: string;
  readonly RecordPrimaryDisplayValue: string | null;
  readonly Action: LogAction;
  readonly ActionDateTime: Date | null;
  /** The changed columns; none stands for all of the model. */
  readonly ColumnNames: readonly string[];
  /** An export has taken the change up before: it is divided, and the server may know of it. */
  readonly IsSplit: boolean;
}

export interface Column {
  readonly name: string;
  readonly columnType: ColumnType;
  /** The model to which a lookup refers. */
  readonly modelName?: string | null;
}

/** What of the application's structure decides the order. */
export interface Structure {
  /** The models in the order in which their new records must reach the server. */
  readonly topologicalOrder: readonly string[];
  /** Groups of models whose lookups refer to each other. */
  readonly loops: readonly (readonly string[])[];
  /** The columns of a model in their order; none for a model that isn't known. */
  columnsOf(modelName: string): readonly Column[];
  /** Whether the new records of a model are sent whole. */
  isSentWhole(modelName: string): boolean;
}

/** New records and files come first, in the order of their models; then all the rest, as it was done. */
export interface Tiers {
  readonly first: readonly Change[];
  readonly second: readonly Change[];
}

const { Create, Update, Delete } = LogActions;

/** Takes the changes as they were made, and gives them back as they are to be sent. */
export function organize(changes: readonly Change[], structure: Structure): Change[] {
  const { first, second } = divide(merge(changes), structure);
  return [...inOrderOfModels(first, structure.topologicalOrder), ...second];
}

/** Leaves out what later changes of the same record have overtaken. */
export function merge(changes: readonly Change[]): Change[] {
  const byRecord = new Map<string, Change[]>();
  for (const change of changes) {
    const known = byRecord.get(change.RecordId);
    if (known) known.push(change);
    else byRecord.set(change.RecordId, [change]);
  }
  return [...byRecord.values()].flatMap(mergeRecord);
}

function mergeRecord(changes: readonly Change[]): readonly Change[] {
  const [first] = changes as [Change];
  const isOnlyHere = first.Action === Create && !first.IsSplit;
  const end = changes.map(({ Action }) => Action).lastIndexOf(Delete);
  const hasMore = end < changes.length - 1 || changes.slice(0, end).some(({ Action }) => Action !== Update);
  if (end >= 0 && hasMore) {
    // The record ended here, and may have begun anew. The server has to hear of its end only if it may know the record.
    return changes.slice(isOnlyHere ? end + 1 : end);
  }
  return isOnlyHere && first.ColumnNames.length === 0 ? [first] : changes;
}

export function divide(changes: readonly Change[], structure: Structure): Tiers {
  const first: Change[] = [];
  const second: Change[] = [];
  const tierOfNew = ({ ModelName }: Change) => (structure.isSentWhole(ModelName) ? second : first);
  const created = new Map(
    changes.filter(({ Action }) => Action === Create).map((change) => [change.RecordId, tierOfNew(change)]),
  );
  const partsOf = partsByModel(structure);
  for (const change of changes) {
    const { Action, ModelName, RecordId, IsSplit } = change;
    const isNew = Action === Create;
    // The delete of a record that was made anew goes before its create.
    const tier = (Action !== Update && created.get(RecordId)) || second;
    if (IsSplit || Action === Delete || (isNew && tier === second)) {
      tier.push(isNew && !IsSplit ? { ...change, IsSplit: true } : change);
      continue;
    }
    const { names, loop, files } = partsOf(ModelName);
    if (names.length === 0) {
      // The model is gone. When it is back, somebody has to divide this.
      tier.push(change);
      continue;
    }
    const isLoop = isNew && loop.length > 0;
    const left = isLoop ? names.filter((name) => !loop.includes(name)) : change.ColumnNames;
    const told = isLoop || left.length > 0 ? left : names;
    const ownFiles = told.filter((name) => files.has(name));
    const hasBoth = ownFiles.length > 0 && ownFiles.length < told.length;
    const ColumnNames = hasBoth ? told.filter((name) => !files.has(name)) : left;
    tier.push(isNew || hasBoth ? { ...change, ColumnNames, IsSplit: true } : change);
    if (isLoop) second.push(pieceOf(change, loop));
    // A file can only follow its record.
    if (hasBoth) (created.get(RecordId) ?? first).push(pieceOf(change, ownFiles));
  }
  return { first, second };
}

const pieceOf = (change: Change, columns: readonly string[]): Change => ({
  ...change,
  Id: genGuid(),
  Action: Update,
  ColumnNames: columns,
  IsSplit: true,
});

/** The columns of a model, and by which of them its changes are divided. */
interface Parts {
  readonly names: readonly string[];
  /** The lookups that may refer to records which the server gets later. */
  readonly loop: readonly string[];
  readonly files: ReadonlySet<string>;
}

/** Thousands of changes are of a few models. */
function partsByModel({ columnsOf, loops }: Structure): (modelName: string) => Parts {
  const known = new Map<string, Parts>();
  return (modelName) => {
    const parts = known.get(modelName) ?? partsOf(modelName, columnsOf(modelName), loops);
    known.set(modelName, parts);
    return parts;
  };
}

function partsOf(modelName: string, columns: readonly Column[], loops: Structure["loops"]): Parts {
  const partners = new Set([modelName, ...loops.filter((loop) => loop.includes(modelName)).flat()]);
  const { CreatedBy, ModifiedBy } = SystemColumnName;
  const { lookup, binary, image } = ColumnTypes;
  // Contacts that stamp records are there already.
  const isLoop = ({ name, columnType, modelName }: Column) =>
    columnType === lookup && partners.has(modelName ?? "") && name !== CreatedBy && name !== ModifiedBy;
  const isFile = ({ columnType }: Column) => columnType === binary || columnType === image;
  const namesOf = (columns: readonly Column[]) => columns.map(({ name }) => name);
  return {
    names: namesOf(columns),
    loop: namesOf(columns.filter(isLoop)),
    files: new Set(namesOf(columns.filter(isFile))),
  };
}

/** Models that the order doesn't name come last, in the order in which they occur. */
function inOrderOfModels(changes: readonly Change[], order: readonly string[]): Change[] {
  const places = new Map(order.map((name, place) => [name, place]));
  for (const { ModelName } of changes) {
    if (!places.has(ModelName)) places.set(ModelName, order.length + places.size);
  }
  const placeOf = ({ ModelName }: Change) => places.get(ModelName) as number;
  const ranks = { [Delete]: 0, [Create]: 1, [Update]: 2 };
  return [...changes].sort((a, b) => placeOf(a) - placeOf(b) || ranks[a.Action] - ranks[b.Action]);
}
