import { createExceptionByError, Exception, ODataItemNotFoundException } from "#core/failures/exceptions";
import { logger } from "#core/log/logger";
import { text } from "#core/texts/texts";
import { LogActions, SyncSteps } from "#core/vocabulary/enums";
import type { BaseModel, BaseModelClass } from "#data/models/baseModel";
import { findDescribed } from "#data/models/systemModels";
import { leftFiles } from "#database/local/leftFiles";
import { applicationConfig } from "#structure/applicationConfig";
import { isSilence, promised, run as runCallback } from "#toolkit/answer";
import { find } from "#toolkit/classes/registry";
import type { LogRecord } from "../changeLog/logManager";
import { isWaiting } from "../changeLog/neededRecords";
import { forgetUnheard, Sending } from "../changeLog/sentChanges";
import { ErrorLogManager, type ExportFailure } from "../errorLog/errorLogManager";
import { type DoubtfulRecord, ExceptionKeys, type RefusalData } from "../refusals/judgement";
import { forgetCreate, keepData, type RefusalMemory } from "../refusals/memory";
import { BaseActionExceptionResolver, dataExportExceptionResolver, type Resolution } from "../refusals/resolvers";
import { handlerOfRuns } from "../runs/handler";
import type { SyncConfig, SyncRun } from "../runs/syncRun";
import { isAtServer } from "../serverRecords";
import { readRecordsOf } from "./changedRecords";
import { sendFiles } from "./files";
import { eraseHere, recordWith } from "./localRecords";
import { mendReferences, mendStamps, readMergedInto } from "./missingReferences";
import { isObstacle } from "./obstacles";
import { changedColumns, RecordExportManager } from "./recordExportManager";
import { type ExportOrder, findLogged, forgetChanges, isLogged, settleChanges, takeChanges } from "./waitingChanges";

export interface ExportProgress {
  syncStep: number;
  /** What is sent: the caption of a model. */
  itemName?: string;
  itemsSynchronized?: number;
  itemCount?: number;
}

export interface ExportConfig extends SyncConfig {
  appMetadata?: ExportOrder | null;
  /** Whether the run to which the export belongs has read which records the server has merged. */
  areMergesRead?: boolean;
  synchronizationBegin?: ((progress: ExportProgress) => void) | null;
  itemSynchronized?: ((progress: ExportProgress) => void) | null;
}

/** A record is sent again so many times at most, each time with something mended. */
const maxRepairs = 5;

/** A change that failed, and what is known of it. */
interface Refused {
  readonly logRecord: LogRecord;
  readonly record: BaseModel;
  readonly exception: Exception;
  /** Whether the server has the change, and only the record's files are missing. */
  readonly isTold: boolean;
  readonly mayRepeat: boolean;
}

/** What becomes of it: the server has it, it is sent once more, or nothing else is done about it in this export. */
type Settlement = "done" | "again" | "over";

const idOf = (logRecord: LogRecord) => (logRecord.get("RecordId") as string).toLowerCase();

/**
 * One export: sends the changes of the device to the server, and forgets each when the server has it. What the server refuses
 * stays, and is told at the end.
 */
export class ChangeExport {
  refused: ExportFailure[] = [];
  readonly memory: RefusalMemory = {};
  total = 0;
  processed = 0;
  /** Records that the server hasn't made or erased as it was told: what comes later of them has to wait. */
  private readonly unsettled = new Set<string>();
  /** Records that the server has erased. The user may have made them anew. */
  private readonly erased = new Set<string>();
  /** Records that have lost what the server refused: other refusals of the same request say nothing of them any more. */
  private readonly mended = new WeakSet<BaseModel>();
  /** What is here only until the server has it, by models. */
  private readonly toClear = new Map<string, Set<string>>();
  private readonly sending = new Sending();
  /** Records of which the other page has told the server meanwhile: it has to hear once more how they are. */
  private readonly crossed = new Set<string>();

  constructor(readonly run: SyncRun<ExportConfig>) {}

  /** Answers what the run's caller gets. */
  async work(send: (changes: readonly LogRecord[]) => Promise<void>): Promise<unknown[]> {
    await this.sending.begin();
    const changes = await takeChanges(this.run.config.appMetadata);
    this.total = changes.length;
    const former = await ErrorLogManager.eraseFormer();
    if (changes.length === 0) return [];
    try {
      await send(changes);
      while (this.crossed.size > 0) await this.sendAgain(send);
      await this.sending.end();
    } catch (error) {
      if (!isSilence(error)) await this.writeRefused();
      throw error;
    } finally {
      for (const [modelName, ids] of this.toClear) await eraseHere(modelName, ids).catch(() => {});
    }
    await this.writeRefused(former);
    return [this.refused];
  }

  private async sendAgain(send: (changes: readonly LogRecord[]) => Promise<void>): Promise<void> {
    const recordIds = [...this.crossed];
    this.crossed.clear();
    await this.sending.renew();
    const refused = new Set(this.refused.map(({ logRecordId }) => logRecordId));
    const taken = await takeChanges(this.run.config.appMetadata, recordIds);
    const changes = taken.filter((change) => !refused.has(change.getId() as string));
    this.total += changes.length;
    await send(changes);
  }

  /** Sends each change with a request of its own. */
  async exportEach(changes: readonly LogRecord[]): Promise<void> {
    for (const logRecord of changes) {
      await this.run.proceed();
      const modelName = logRecord.get("ModelName") as string;
      const itemName = find<BaseModelClass>(modelName)?.Caption || modelName;
      const progress = () => ({
        ...{ syncStep: SyncSteps.ExportData, itemName },
        ...{ itemsSynchronized: this.processed, itemCount: this.total },
      });
      this.tell("synchronizationBegin", progress());
      if (this.isReady(logRecord)) await this.exportChange(logRecord);
      this.processed++;
      this.tell("itemSynchronized", progress());
    }
  }

  tell(event: "synchronizationBegin" | "itemSynchronized", progress: ExportProgress): void {
    const { config } = this.run;
    runCallback(config[event], config.scope, [progress]);
  }

  private async exportChange(logRecord: LogRecord): Promise<void> {
    const [modelName, id] = [logRecord.get("ModelName") as string, logRecord.get("RecordId") as string];
    if ((await this.announce([logRecord])).length === 0) return;
    const record =
      logRecord.get("Action") === LogActions.Delete
        ? recordWith(modelName, id)
        : (await readRecordsOf([logRecord]))(logRecord);
    if (!record) await forgetChanges([logRecord]);
    else if (this.isWanted(logRecord)) await this.deliver(logRecord, record);
  }

  /** Has the other page know of what is sent next; answers what of it still has to be. */
  announce(changes: readonly LogRecord[]): Promise<readonly LogRecord[]> {
    return this.sending.announce(changes);
  }

  /** Whether a change can be sent before others of the same record. */
  isReady(logRecord: LogRecord): boolean {
    if (this.unsettled.has(idOf(logRecord))) return false;
    const modelName = logRecord.get("ModelName") as string;
    const { models } = this.run.config.appMetadata ?? {};
    if (findDescribed(modelName) && (models?.includes(modelName) ?? true)) return true;
    // The server may have it again one day.
    const message = text("Sys.Exception.NotCompiledOrNotFoundSourceCodeSchema", modelName);
    this.refuse(logRecord, Exception.create({ message }), {
      exceptionType: "Quovane.Exception",
      primaryDisplayValue: logRecord.get("RecordPrimaryDisplayValue"),
    });
    return false;
  }

  /** Has the user hear of a change that stays. */
  private refuse(logRecord: LogRecord, exception: Exception, additionalData?: RefusalData): void {
    const [recordId, action] = [logRecord.get("RecordId") as string, logRecord.get("Action") as string];
    this.refused.push({ logRecordId: logRecord.getId() as string, recordId, action, exception, additionalData });
  }

  isWanted(logRecord: LogRecord): boolean {
    const isWanted = handlerOfRuns().shouldExportLogRecord(logRecord);
    if (!isWanted) this.leave(logRecord);
    return isWanted;
  }

  private leave(logRecord: LogRecord): void {
    if (logRecord.get("Action") !== LogActions.Update) this.unsettled.add(idOf(logRecord));
  }

  /**
   * Sends a change, once more after each mending, and then the record's files. `isTold`: the server has the change already;
   * `refusal`: it was sent before, and refused.
   */
  async deliver(logRecord: LogRecord, record: BaseModel, isTold = false, refusal?: unknown): Promise<void> {
    const isErased = logRecord.get("Action") === LogActions.Delete;
    let failure = this.mended.has(record) ? undefined : refusal;
    for (let repairs = 0; ; ) {
      try {
        if (failure) throw failure;
        if (!isTold) await promised<void>((answers) => RecordExportManager.export({ logRecord, record, ...answers }));
        isTold = true;
        if (!isErased) await sendFiles(record, changedColumns(logRecord, record));
        break;
      } catch (error) {
        failure = undefined;
        const next = await this.settle(logRecord, record, error, isTold, repairs < maxRepairs);
        if (next === "over") return;
        if (next === "done" && isTold) break;
        isTold = next === "done";
        if (next !== "again") continue;
        this.mended.add(record);
        repairs++;
      }
    }
    await this.forget([logRecord]);
  }

  /** The server has what these changes tell. */
  async forget(logRecords: readonly LogRecord[]): Promise<void> {
    for (const id of await settleChanges(logRecords, this.sending)) this.crossed.add(id);
    const justErased = new Map<unknown, string>();
    for (const logRecord of logRecords) {
      const modelName = logRecord.get("ModelName") as string;
      if (logRecord.get("Action") === LogActions.Delete) {
        this.erased.add(idOf(logRecord));
        justErased.set(logRecord.get("RecordId"), modelName);
      } else if (applicationConfig.getModelConfig(modelName).Autoclear) {
        const ids = this.toClear.get(modelName) ?? new Set();
        this.toClear.set(modelName, ids.add(logRecord.get("RecordId") as string));
      }
    }
    await leftFiles.noteErased(justErased);
  }

  /** Finds out what a failure means for a change, and does what follows from it. */
  private async settle(
    logRecord: LogRecord,
    record: BaseModel,
    error: unknown,
    isTold: boolean,
    mayRepeat: boolean,
  ): Promise<Settlement> {
    if (isSilence(error) || isObstacle(error)) throw error;
    // A later export has taken over.
    if (!this.run.isCurrent()) await this.run.proceed();
    const exception = error instanceof Exception ? error : createExceptionByError(error as Error);
    const isUndoable =
      logRecord.get("Action") === LogActions.Delete && !(exception instanceof ODataItemNotFoundException);
    // The other page has brought the record back already, and the user may have deleted it once more.
    if (isUndoable && !(await isLogged(logRecord))) return "over";
    const refused = { logRecord, record, exception, isTold, mayRepeat };
    const resolution = await promised<Resolution>(({ success, cancelled }) =>
      dataExportExceptionResolver.resolve({ ...this.refusalOf(refused), callback: success, cancelled }),
    );
    if (await this.mendStamps(refused, resolution)) return "again";
    const { isIgnorable, isNotActual, isResolved, isUndone, additionalData } = resolution;
    if (!isIgnorable) return this.keep(refused, additionalData);
    if (isUndone) return this.forgetUndone(refused, additionalData);
    if (!isNotActual && !isResolved) return this.passOver(refused);
    if (isNotActual && !resolution.potentialIrrelevantRecords) return this.followMerge(refused);
    return this.settleReferences(refused, resolution);
  }

  private refusalOf({ logRecord, record, exception }: Refused) {
    const areMergesRead = this.run.config.areMergesRead === true;
    return { logRecord, record, exception, memory: this.memory, areMergesRead };
  }

  /** The refusal may be about who has made or changed the record. */
  private async mendStamps({ record, mayRepeat }: Refused, resolution: Resolution): Promise<boolean> {
    const { isResolved, potentialIrrelevantRecords: doubtful, additionalData } = resolution;
    const missingFrom = isResolved ? null : (doubtful?.[0]?.modelName ?? additionalData?.tableName);
    if (!missingFrom || !mayRepeat || !(await mendStamps(record, missingFrom))) return false;
    forgetCreate(this.memory, record.getPrimaryColumnValue() as string);
    return true;
  }

  /** The change stays, and the user hears of it. */
  private async keep({ logRecord, exception, isTold }: Refused, data?: RefusalData): Promise<Settlement> {
    // The other page has seen to it, or it went with the record.
    if (!(await isLogged(logRecord))) return "over";
    this.refuse(logRecord, exception, data);
    if (isTold) return "over";
    this.leave(logRecord);
    if (logRecord.get("Action") === LogActions.Create) {
      await forgetUnheard(logRecord.get("RecordId"), () => isAtServer(logRecord, true));
    }
    return "over";
  }

  /** The change was taken back, which the other page may have told before. */
  private async forgetUndone({ logRecord, exception }: Refused, additionalData?: RefusalData): Promise<Settlement> {
    const [recordId, action] = [logRecord.get("RecordId") as string, logRecord.get("Action") as string];
    const failure = { logRecordId: null, recordId, action, exception, additionalData };
    // Nobody would tell of it again: the change goes as the entry comes.
    const telling = ErrorLogManager.buildUndoneSql(failure, logRecord.getId() as string);
    const [told] = await forgetChanges([logRecord], [telling]);
    if (told?.rowsAffected) this.refused.push(failure);
    return "over";
  }

  /** The server has what the change tells. */
  private passOver({ logRecord, record }: Refused): Settlement {
    if (logRecord.get("Action") !== LogActions.Create || !this.erased.has(idOf(logRecord))) return "done";
    // A late request has made the old one once more, which becomes the new one.
    logRecord.set("Action", LogActions.Update);
    logRecord.set("ColumnNames", changedColumns(logRecord, record) as unknown as string);
    return "again";
  }

  /** The server has no such record: others have merged or erased it. */
  private async followMerge(refused: Refused): Promise<Settlement> {
    const { record, mayRepeat } = refused;
    const id = record.getPrimaryColumnValue() as string;
    const left = mayRepeat && (await readMergedInto(id));
    if (left) {
      record.set(record.self.PrimaryColumnName ?? "Id", left);
      return "again";
    }
    // The user has erased it, too, since the export began.
    return (await isWaiting(id, LogActions.Delete)) ? "over" : this.keep(refused, goneData(record));
  }

  /** The server lacks records to which the refused one refers. */
  private async settleReferences(refused: Refused, resolution: Resolution): Promise<Settlement> {
    const { logRecord, record, mayRepeat } = refused;
    const doubtful = resolution.potentialIrrelevantRecords ?? [];
    const refusal = this.refusalOf(refused);
    const isMended =
      resolution.isResolved || (await mendReferences(logRecord, record, doubtful, refusal.areMergesRead));
    if (isMended && mayRepeat) return "again";
    // The user has made it since the export began: the next one sends it first.
    for (const { id } of doubtful) {
      if (!(await isWaiting(id, LogActions.Create))) continue;
      this.leave(logRecord);
      return "over";
    }
    // It was taken for settled, and what refers to the record has to know better.
    const data = referenceData(record, doubtful);
    BaseActionExceptionResolver.setExceptionsData({ ...refusal, callback: () => {} });
    keepData(this.memory, record.getPrimaryColumnValue() as string, data);
    return this.keep(refused, data);
  }

  /** What the user reads when the export has ended, in place of the former entries. It ends all the same when that fails. */
  private async writeRefused(former: readonly string[] = []): Promise<void> {
    if (!this.run.isCurrent()) return;
    try {
      await this.dropSettled();
      if (former.length > 0) await ErrorLogManager.eraseEntries(former);
    } catch (error) {
      if (isSilence(error)) throw error;
      logger.error(error);
    }
    const dataExportExceptionConfigs = this.refused.filter(({ logRecordId }) => logRecordId !== null);
    if (dataExportExceptionConfigs.length === 0) return;
    await promised<void>(({ success, cancelled }) =>
      ErrorLogManager.writeExportErrorLogs({ dataExportExceptionConfigs, callback: () => success(), cancelled }),
    );
  }

  /** The user may have taken a refused change back since, or the other page has seen to it. */
  private async dropSettled(): Promise<void> {
    const ids = this.refused.flatMap(({ logRecordId }) => logRecordId ?? []);
    if (ids.length === 0) return;
    const waiting = await findLogged(ids);
    this.refused = this.refused.filter(({ logRecordId }) => logRecordId === null || waiting.has(logRecordId));
  }
}

const goneData = (record: BaseModel): RefusalData => ({
  exceptionType: "Quovane.ODataItemNotFoundException",
  primaryDisplayValue: record.getPrimaryDisplayColumnValue(),
});

function referenceData(record: BaseModel, doubtful: readonly DoubtfulRecord[]): RefusalData {
  return {
    exceptionType: "Quovane.ODataDbOperationException",
    exceptionSubtype: ExceptionKeys.ForeignKeyException,
    primaryDisplayValue: record.getPrimaryDisplayColumnValue(),
    potentialErrorColumns: doubtful.map(({ columnName: name }) => record.self.ColumnConfigs.get(name)?.caption || name),
  };
}
