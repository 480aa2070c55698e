import { featureUtils } from "#core/application/featureUtils";
import { Exception } from "#core/failures/exception";
import { ItemNotFoundException } from "#core/failures/exceptions";
import { text } from "#core/texts/texts";
import { type LogAction, LogActions, Proxies } from "#core/vocabulary/enums";
import { Filter } from "#data/filters/filter";
import { findDescribed, systemModels } from "#data/models/systemModels";
import type { RecordNamed } from "#data/models/typedRecords";
import { dataUtils } from "#data/utilities/dataUtils";
import { readRows, runSqls } from "#database/runSqls";
import { readCurrentModels } from "#database/schema/currentModels";
import { idSql, sqlValues } from "#database/sql/literals";
import { encodeName } from "#database/sql/names";
import { DataRecovery } from "#device/facades/nativeServices";
import { applicationConfig } from "#structure/applicationConfig";
import { type Answers, answer, promised } from "#toolkit/answer";
import { Base } from "#toolkit/classes/base";
import { option, options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import { forgetGoneDetails } from "./erasing";
import { isWaiting, readSentSince } from "./neededRecords";
import { type Change, type Column, organize, type Structure } from "./organizer";
import { restoreFromServer } from "./restoring";
import { forgetTakenBack, readMoment } from "./sentChanges";

export type LogRecord = RecordNamed<"SysMobileLog">;

interface UndoConfig extends Answers {
  logRecord: LogRecord;
  /** Nothing that the user did to the record is to be kept, not even if it was made anew. */
  isWhole?: boolean;
}

const { SysMobileLog } = systemModels;

/** Prepares the change log for the server, and takes changes back here. */
@published("Quovane.Sync.LogManager")
export class LogManager extends options(Base, {
  /** The changes to organize, in the order in which they were made. */
  logRecords: [] as readonly LogRecord[],
  topologicalOrder: option<readonly string[], readonly string[] | null | undefined>([]),
  loops: option<readonly (readonly string[])[], readonly (readonly string[])[] | null | undefined>([]),
}) {
  /** The same records, changed and in another order, and new ones for what had to be divided. */
  organize(): LogRecord[] {
    const records = new Map(this.logRecords.map((record) => [record.getId() as string, record]));
    const structure: Structure = {
      topologicalOrder: this.topologicalOrder ?? [],
      loops: this.loops ?? [],
      columnsOf,
      isSentWhole: (modelName) => this.ignoreSplitLogActions(modelName),
    };
    const changes = this.logRecords.map(changeOf);
    const known = new Set(changes);
    return organize(changes, structure).map((change) => {
      const record = records.get(change.Id);
      if (!record) return SysMobileLog.create({ ...change });
      // Most stay as they are.
      if (!known.has(change)) {
        record.set("ColumnNames", change.ColumnNames as unknown as string);
        record.set("IsSplit", change.IsSplit);
      }
      return record;
    });
  }

  ignoreSplitLogActions(modelName: string): boolean {
    const items = applicationConfig.manifest?.SyncOptions?.ModelDataExportConfig ?? [];
    const item = items.find((item) => typeof item === "object" && item?.Name === modelName);
    return typeof item === "object" && item.IgnoreSplitLogActions === true;
  }

  /** Makes the record what it is at the server, or erases one that is only here; then nothing of it waits any more. */
  revert({ logRecord, ...answers }: UndoConfig): void {
    answer(answers, async () => {
      const { ModelName, RecordId } = changeOf(logRecord);
      const isErased = await this.undo(logRecord, ModelName, RecordId);
      await forgetTakenBack(ModelName, RecordId, isErased);
      return [];
    });
  }

  /** Answers whether the record is gone. */
  private async undo(logRecord: LogRecord, modelName: string, recordId: string): Promise<boolean> {
    // The server may have got it since the user has opened the log.
    const isNew = await isWaiting(recordId, LogActions.Create);
    const isOnlyHere = isNew && !(await isWaiting(recordId, LogActions.Delete));
    try {
      if (!isOnlyHere) {
        if (!findDescribed(modelName)) {
          // Of a model that is gone nobody sees the records, and when it is back they come anew. Those of one whose script
          // can't run would stay as they are.
          if (!(await readCurrentModels()).has(modelName)) return false;
          throw Exception.create({ message: text("Sys.Exception.NotCompiledOrNotFoundSourceCodeSchema", modelName) });
        }
        const moment = await readMoment();
        await promised<void>((answers) => this.restoreRecord({ logRecord, isWhole: true, ...answers }));
        // It may have got the change while it was asked.
        const isSent = (await readSentSince(modelName, moment)).includes(recordId);
        return isSent ? await this.undo(logRecord, modelName, recordId) : false;
      }
    } catch (error) {
      // Somebody has deleted it.
      if (!(error instanceof ItemNotFoundException)) throw error;
    }
    await eraseRecord(modelName, recordId);
    await forgetGoneDetails(modelName);
    return true;
  }

  /** Makes the record what it is at the server; what is logged of it stays. */
  restoreRecord({ logRecord, isWhole = false, ...answers }: UndoConfig): void {
    answer(answers, async () => {
      const change = changeOf(logRecord);
      const { ModelName: modelName, RecordId: recordId } = change;
      if (featureUtils.useNativeExport()) await DataRecovery.restoreRecord({ modelName, recordId });
      else await restoreFromServer(change, isWhole);
      return [];
    });
  }

  /** The changes that wait for the server, of one model. */
  static loadRecords(
    config: { modelName: string; cancelled?: (() => void) | null; scope?: unknown } & {
      success?: ((records: LogRecord[]) => void) | null;
      failure?: ((exception: Exception) => void) | null;
    },
  ): void {
    const { modelName: value, ...answers } = config;
    answer<[LogRecord[]]>(answers, async () => {
      const filters = Filter.create({ property: "ModelName", value });
      const columns = ["RecordId", "Action"];
      const request = { modelName: "SysMobileLog" as const, columns, filters, proxy: Proxies.SQLite };
      return [await dataUtils.load({ ...request, isCancelable: false, autoDestroy: true })];
    });
  }
}

function changeOf(record: LogRecord): Change {
  return {
    Id: record.get("Id") as string,
    ModelName: record.get("ModelName") as string,
    RecordId: record.get("RecordId") as string,
    RecordPrimaryDisplayValue: record.get("RecordPrimaryDisplayValue") ?? null,
    Action: record.get("Action") as LogAction,
    ActionDateTime: record.get("ActionDateTime") ?? null,
    ColumnNames: record.getLogColumnNames(),
    IsSplit: record.get("IsSplit") === true,
  };
}

function columnsOf(modelName: string): Column[] {
  const columns: Column[] = [];
  findDescribed(modelName)?.ColumnConfigs.eachKey((name, { columnType, modelName }) => {
    columns.push({ name: String(name), columnType, modelName });
  });
  return columns;
}

/**
 * Erases a record that the server has never heard of. One that stays has to keep its change, or would never be sent. Of a model
 * that is gone only the table knows its primary column.
 */
async function eraseRecord(modelName: string, recordId: string): Promise<void> {
  const table = encodeName(modelName);
  const [key] = await readRows(
    `SELECT [name] FROM pragma_table_info(${sqlValues.encodeString(modelName, true)}) WHERE [pk] > 0`,
  );
  await runSqls([`DELETE FROM ${table} WHERE ${encodeName(key?.name ?? "Id")} = ${idSql(recordId)}`]);
}
