import { checkDbSystemError } from "#core/failures/create";
import { enumeration, named } from "#core/vocabulary/enumeration";
import { DBSystemError, LogActions, SystemColumnName } from "#core/vocabulary/enums";

// What becomes of a change that the server didn't take. A judgement says only what is certain: whoever carries it out asks
// the server for the rest.

/** The kinds of refusal that are told apart to the user. */
export const ExceptionKeys = enumeration(
  ["Quovane.ExceptionKeys"],
  named(
    "ForeignKeyException",
    "PrimaryKeyException",
    "SecurityException",
    "ItemNotFoundException",
    "UniqueIndexException",
  ),
);

export interface Refusal {
  readonly kind: "database" | "rights" | "notFound" | "file" | "other";
  readonly message: string;
  /** What was to be uploaded isn't on the device. */
  readonly isFileMissing?: boolean;
}

/** A lookup column of the refused record. */
export interface Reference {
  readonly column: string;
  readonly caption?: string | null;
  readonly modelName: string;
  readonly id: string | null;
}

export interface RefusedRecord {
  readonly id: string;
  readonly displayValue: unknown;
  readonly primaryColumn: string;
  readonly references: readonly Reference[];
}

/** What the export has learnt so far. */
export interface Knowledge {
  /** Whether the server has refused to make the record. */
  isCreateRefused(id: string): boolean;
  /** The record into which the server has merged another. */
  mergedInto(id: string): string | undefined;
  /** Whether a record that the server doesn't find, and didn't merge, is gone for good. */
  readonly areMergesKnown: boolean;
}

/** A record to which the refused one refers, and which the server may not have any more. */
export interface DoubtfulRecord {
  readonly modelName: string;
  readonly columnName: string;
  readonly id: string;
}

/** What the synchronization error log keeps of a refusal. */
export interface RefusalData {
  exceptionType: string;
  exceptionSubtype?: string;
  primaryDisplayValue?: unknown;
  primaryValue?: string;
  tableName?: string;
  potentialErrorColumns?: string[];
  potentialIrrelevantRecords?: DoubtfulRecord[];
  hideAtSyncErrorLog?: boolean;
  isIgnorable?: boolean;
  /** Of which record it tells, where no change waits that says so. */
  modelName?: string;
  recordId?: string;
  /** Nobody tells of it again: the user has to read it first. */
  isUnread?: boolean;
}

export type Judgement =
  /** The server has what was to be done. */
  | { readonly is: "done" }
  /** The same, if the server has a record with this identifier; else it is refused. */
  | { readonly is: "doneIfThere"; readonly data: RefusalData }
  /** The record is sent again with other values: what it refers to, or itself, was merged. */
  | { readonly is: "repaired"; readonly values: Readonly<Record<string, string>>; readonly doubtful?: DoubtfulRecord[] }
  /** The server has the record no more, or one to which it refers. */
  | { readonly is: "gone"; readonly doubtful?: DoubtfulRecord[] }
  | { readonly is: "refused"; readonly data?: RefusalData }
  /** The record is to be here again as the server has it. */
  | { readonly is: "undone" };

export function judge(action: string, refusal: Refusal, record: RefusedRecord, known: Knowledge): Judgement {
  const isNew = action === LogActions.Create;
  if (action === LogActions.Delete) return { is: refusal.kind === "notFound" ? "done" : "undone" };
  const { id, displayValue: primaryDisplayValue } = record;
  switch (refusal.kind) {
    case "database":
      return judgeDatabaseRefusal(isNew, refusal.message, record, known);
    case "notFound": {
      const merged = known.mergedInto(id);
      if (merged) return { is: "repaired", values: { [record.primaryColumn]: merged } };
      if (!isNew && known.areMergesKnown) return { is: "gone" };
      return { is: "refused", data: { primaryDisplayValue, exceptionType: "Quovane.ODataItemNotFoundException" } };
    }
    case "rights": {
      const exceptionType = "Quovane.ODataSecurityException";
      return { is: "refused", data: { primaryValue: id, primaryDisplayValue, exceptionType } };
    }
    case "file":
      // Without its file the record is as complete as it can be.
      if (refusal.isFileMissing) return { is: "done" };
      if (isNew) return { is: "refused" };
      return { is: "refused", data: { primaryDisplayValue, exceptionType: "Quovane.FileTransferException" } };
    default:
      return { is: "refused" };
  }
}

/** Only a primary key's message is certainly about the identifier; the others tell of any column without equal values. */
const certainlyThere = /PRIMARY KEY|ClusteredPrimaryKeyIndex/;

function judgeDatabaseRefusal(isNew: boolean, message: string, record: RefusedRecord, known: Knowledge): Judgement {
  const data: RefusalData = {
    primaryDisplayValue: record.displayValue,
    exceptionType: "Quovane.ODataDbOperationException",
  };
  const { ForeignKeyException, PrimaryKeyException, UniqueIndexException } = ExceptionKeys;
  if (checkDbSystemError(DBSystemError.ForeignKey, message)) {
    return judgeReferences({ ...data, exceptionSubtype: ForeignKeyException }, message, record, known);
  }
  const isKey = checkDbSystemError(DBSystemError.PrimaryKey, message);
  if (!isKey && !checkDbSystemError(DBSystemError.UniqueIndex, message)) return { is: "refused", data };
  if (!isNew) {
    return { is: "refused", data: { ...data, exceptionSubtype: isKey ? PrimaryKeyException : UniqueIndexException } };
  }
  if (certainlyThere.test(message)) return { is: "done" };
  return { is: "doneIfThere", data: { ...data, exceptionSubtype: UniqueIndexException } };
}

/** The server lacks a record to which this one refers. Its message names the table at best, and never the record. */
function judgeReferences(data: RefusalData, message: string, record: RefusedRecord, known: Knowledge): Judgement {
  const tableName = /dbo\.([a-zA-Z0-9_]+)/.exec(message)?.[1];
  if (!tableName) return { is: "refused", data };
  const isStamp = ({ column }: Reference) => Object.hasOwn(SystemColumnName, column);
  const references = record.references.filter(({ modelName }) => modelName === tableName);
  const suspects = references.filter((reference) => !isStamp(reference));
  const values: Record<string, string> = {};
  const doubtful: DoubtfulRecord[] = [];
  let waits = false;
  // The user's own contact may have been merged: then all that the user did before bears a stamp that is missing there.
  for (const { column, id } of references.filter(isStamp)) {
    const merged = id && known.mergedInto(id);
    if (merged) values[column] = merged;
  }
  for (const { column, id } of suspects) {
    if (!id) continue;
    const merged = known.mergedInto(id);
    if (known.isCreateRefused(id)) waits = true;
    else if (merged) values[column] = merged;
    else doubtful.push({ modelName: tableName, columnName: column, id });
  }
  if (Object.keys(values).length > 0) return { is: "repaired", values, doubtful };
  if (!waits && doubtful.length > 0) return { is: "gone", doubtful };
  const more: Partial<RefusalData> = {
    tableName,
    potentialErrorColumns: suspects.map(({ caption, column }) => caption || column),
    hideAtSyncErrorLog: waits,
    isIgnorable: false,
  };
  if (doubtful.length > 0) more.potentialIrrelevantRecords = doubtful;
  return { is: "refused", data: { ...data, ...more } };
}
