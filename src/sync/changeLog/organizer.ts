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
  if (end >= 0 && (first.Action !== Update || end < changes.length - 1)) {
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
  for (const change of changes) {
    const { Action, ModelName, RecordId, IsSplit } = change;
    const isNew = Action === Create;
    // The delete of a record that was made anew goes before its create.
    const tier = (Action !== Update && created.get(RecordId)) || second;
    const isWhole = IsSplit || Action === Delete || (isNew && tier === second);
    const columns = isWhole ? [] : structure.columnsOf(ModelName);
    const loop = isNew ? loopColumns(ModelName, columns, structure.loops) : [];
    const others = columns.map(({ name }) => name).filter((name) => !loop.includes(name));
    const left = loop.length > 0 ? others : change.ColumnNames;
    const [files, values] = separate(left.length > 0 ? left : others, columns);
    const hasBoth = files.length > 0 && values.length > 0;
    const isDivided = loop.length > 0 || hasBoth;
    tier.push({ ...change, ColumnNames: hasBoth ? values : left, IsSplit: IsSplit || isNew || isDivided });
    if (loop.length > 0) second.push(pieceOf(change, loop));
    // A file can only follow its record.
    if (hasBoth) (created.get(RecordId) ?? first).push(pieceOf(change, files));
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

/** The lookups that may refer to records which the server gets later. Contacts that stamp records are there already. */
function loopColumns(modelName: string, columns: readonly Column[], loops: Structure["loops"]): string[] {
  const partners = new Set([modelName, ...loops.filter((loop) => loop.includes(modelName)).flat()]);
  const { CreatedBy, ModifiedBy } = SystemColumnName;
  const isLoop = ({ name, columnType, modelName }: Column) =>
    columnType === ColumnTypes.lookup && partners.has(modelName ?? "") && name !== CreatedBy && name !== ModifiedBy;
  return columns.filter(isLoop).map(({ name }) => name);
}

function separate(names: readonly string[], columns: readonly Column[]): [files: string[], values: string[]] {
  const { binary, image } = ColumnTypes;
  const isFile = ({ columnType }: Column) => columnType === binary || columnType === image;
  const files = new Set(columns.filter(isFile).map(({ name }) => name));
  return [names.filter((name) => files.has(name)), names.filter((name) => !files.has(name))];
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
