import { findParentModelByModelName } from "#core/application/manifestChoices";
import type { Exception } from "#core/failures/exception";
import {
  FileTransferException,
  FileTransferExceptionCodes,
  ODataDbOperationException,
  ODataException,
  ODataItemNotFoundException,
  ODataSecurityException,
} from "#core/failures/exceptions";
import { LogActions } from "#core/vocabulary/enums";
import { applicationUtils } from "#data/application/applicationUtils";
import type { BaseModel } from "#data/models/baseModel";
import { convertGuid, isRecord } from "#data/models/converters";
import { modelUtils } from "#data/models/modelUtils";
import { builtInModels } from "#data/models/systemModels";
import { answer, isSilence, promised, run } from "#toolkit/answer";
import { Base } from "#toolkit/classes/base";
import { published, singleton } from "#toolkit/classes/publish";
import { classNameOf } from "#toolkit/classes/registry";
import { LogManager, type LogRecord } from "../changeLog/logManager";
import { isAtServer } from "../serverRecords";
import {
  type DoubtfulRecord,
  judge,
  type Knowledge,
  type Reference,
  type Refusal,
  type RefusalData,
  type RefusedRecord,
} from "./judgement";
import { forgetCreate, ignoreDetailsOf, isCreateRefused, keepData, noteRefusal, type RefusalMemory } from "./memory";

/** A change that the server didn't take. */
export interface RefusedChange {
  logRecord: LogRecord;
  /** The record as it was sent; a delete has none, or one that holds only its identifier. */
  record?: BaseModel | null;
  exception: Exception;
  /** What this very export has learnt; else what the latest has. */
  memory?: RefusalMemory;
  /** Whether the run to which the export belongs has read which records were merged. */
  areMergesRead?: boolean;
  callback: (resolution: Resolution) => void;
  cancelled?: (() => void) | null;
  scope?: unknown;
}

/** What the export has to do about it. */
export interface Resolution {
  /** False: the change stays in the log, and the user hears of it. Else it is done, unless one of the next two is true. */
  isIgnorable: boolean;
  /** The record is gone at the server, or one of those to which it may refer. */
  isNotActual?: boolean;
  /** The record now has other values, and is to be sent again. */
  isResolved?: boolean;
  /** The user's change was taken back here. It is done, but the user hears of it. */
  isUndone?: boolean;
  potentialIrrelevantRecords?: DoubtfulRecord[];
  additionalData?: RefusalData;
}

/** Finds out what a refusal means, and does what can be done about it here. One object for each refusal. */
@published("Quovane.Sync.BaseActionExceptionResolver")
export class BaseActionExceptionResolver extends Base {
  /** What the latest export has learnt of records, by their identifiers. */
  static ExceptionsData: RefusalMemory = {};

  static setExceptionsData({ record, logRecord, exception, memory }: RefusedChange): void {
    if (!record) return;
    const column = findParentModelByModelName(record.modelName);
    const parent = column ? record.get(column) : null;
    const id = record.getPrimaryColumnValue() as string;
    noteRefusal(memory ?? this.ExceptionsData, {
      id,
      name: record.getPrimaryDisplayColumnValue(),
      parent: parent ? { id: convertGuid(parent) as string, name: nameOf(parent) } : null,
      action: logRecord.get("Action") as string,
      exception,
      isNotFound: exception instanceof ODataItemNotFoundException && !mergedInto(id),
    });
  }

  static markDetailRecordsAsIgnorable(parentRecordId: string): void {
    ignoreDetailsOf(this.ExceptionsData, parentRecordId);
  }

  resolve(change: RefusedChange): void {
    BaseActionExceptionResolver.setExceptionsData(change);
    const { callback: success, cancelled, scope } = change;
    answer<[Resolution]>({ success, cancelled, scope }, async () => {
      const resolution = await this.findResolution(change);
      // A new record that is there after all keeps nobody waiting.
      if (resolution.isIgnorable) forgetCreate(memoryOf(change), change.logRecord.get("RecordId") as string);
      return [resolution];
    });
  }

  private async findResolution(change: RefusedChange): Promise<Resolution> {
    const { logRecord, record, exception } = change;
    const memory = memoryOf(change);
    const refuse = (data: RefusalData): Resolution => {
      keepData(memory, logRecord.get("RecordId") as string, data);
      return { isIgnorable: false, additionalData: data };
    };
    const known = knowledgeOf(memory, change.areMergesRead === true);
    const judgement = judge(logRecord.get("Action") as string, readRefusal(exception), describe(record), known);
    switch (judgement.is) {
      case "done":
        return { isIgnorable: true };
      case "doneIfThere":
        return (await isAtServer(logRecord, false)) ? { isIgnorable: true } : refuse(judgement.data);
      case "refused":
        return judgement.data ? refuse(judgement.data) : withoutData(exception);
      case "undone":
        return promised<void>((answers) => LogManager.create().restoreRecord({ logRecord, ...answers })).then(
          () => ({ isIgnorable: true, isUndone: true, additionalData: describeUndone(logRecord, exception) }),
          (failure) => {
            if (isSilence(failure)) throw failure;
            return withoutData(failure);
          },
        );
      case "gone":
        return { isIgnorable: true, isNotActual: true, isResolved: false, ...doubtfulOf(judgement) };
      case "repaired":
        for (const [column, value] of Object.entries(judgement.values)) record?.set(column, value);
        return { isIgnorable: true, isNotActual: false, isResolved: true, ...doubtfulOf(judgement) };
    }
  }
}

@published("Quovane.Sync.CreateActionExceptionResolver")
export class CreateActionExceptionResolver extends BaseActionExceptionResolver {}

@published("Quovane.Sync.UpdateActionExceptionResolver")
export class UpdateActionExceptionResolver extends BaseActionExceptionResolver {}

@published("Quovane.Sync.DeleteActionExceptionResolver")
export class DeleteActionExceptionResolver extends BaseActionExceptionResolver {}

class DataExportExceptionResolver extends Base {
  /** Only the server's own answers, and files that didn't arrive, say anything of the record. */
  resolve(change: RefusedChange): void {
    const { exception, callback, scope } = change;
    if (exception instanceof ODataException || exception instanceof FileTransferException)
      this.resolveException(change);
    else run(callback, scope, [{ isIgnorable: false }]);
  }

  resolveException(change: RefusedChange): void {
    this.getActionResolverClass(change.logRecord.get("Action")).create().resolve(change);
  }

  getActionResolverClass(action: unknown): typeof BaseActionExceptionResolver {
    if (action === LogActions.Create) return CreateActionExceptionResolver;
    return action === LogActions.Delete ? DeleteActionExceptionResolver : UpdateActionExceptionResolver;
  }
}

export const dataExportExceptionResolver = singleton(
  DataExportExceptionResolver,
  "Quovane.Sync.DataExportExceptionResolver",
);

const memoryOf = ({ memory }: RefusedChange) => memory ?? BaseActionExceptionResolver.ExceptionsData;

const withoutData = (exception: unknown): Resolution => ({
  isIgnorable: false,
  additionalData: { exceptionType: exception ? classNameOf(exception) : "" },
});

const describeUndone = (logRecord: LogRecord, exception: Exception): RefusalData => ({
  exceptionType: classNameOf(exception),
  primaryDisplayValue: logRecord.get("RecordPrimaryDisplayValue"),
  modelName: logRecord.get("ModelName") as string,
  recordId: logRecord.get("RecordId") as string,
  isUnread: true,
});

const doubtfulOf = ({ doubtful }: { doubtful?: DoubtfulRecord[] }) =>
  doubtful?.length ? { potentialIrrelevantRecords: doubtful } : {};

function readRefusal(exception: Exception): Refusal {
  const message = exception.message ?? "";
  if (exception instanceof ODataDbOperationException) return { kind: "database", message };
  if (exception instanceof ODataItemNotFoundException) return { kind: "notFound", message };
  if (exception instanceof ODataSecurityException) return { kind: "rights", message };
  if (!(exception instanceof FileTransferException)) return { kind: "other", message };
  return { kind: "file", message, isFileMissing: exception.code === FileTransferExceptionCodes.FileNotFound };
}

/** Of a delete there may be no record, and nothing depends on it. */
function describe(record: BaseModel | null | undefined): RefusedRecord {
  const references: Reference[] = [];
  record?.self.ColumnConfigs.eachKey((key, column) => {
    if (!modelUtils.isLookupColumn(column)) return;
    const id = (convertGuid(record.get(String(key))) as string | null) ?? null;
    references.push({ column: String(key), caption: column.caption, modelName: column.modelName ?? "", id });
  });
  return {
    id: record?.getPrimaryColumnValue() as string,
    displayValue: record?.getPrimaryDisplayColumnValue(),
    primaryColumn: record?.self.PrimaryColumnName ?? "Id",
    references,
  };
}

const nameOf = (value: unknown) => (isRecord(value) ? value.getPrimaryDisplayColumnValue() : null);

const mergedInto = (id: string) =>
  builtInModels.DuplicatesHistory.Store?.findRecord("OldRecordId", id)?.get("NewRecordId") as string | undefined;

function knowledgeOf(memory: RefusalMemory, areMergesRead: boolean): Knowledge {
  return {
    isCreateRefused: (id) => isCreateRefused(memory, id),
    mergedInto,
    areMergesKnown: areMergesRead || applicationUtils.isOnlineMode(),
  };
}
