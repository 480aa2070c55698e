import { formatByColumnType } from "#core/dates/formats";
import { checkExceptionConfigProperty } from "#core/failures/configs";
import type { Exception } from "#core/failures/exception";
import { exceptionFormatter } from "#core/failures/formatter";
import { ColumnTypes, Proxies } from "#core/vocabulary/enums";
import type { Filter } from "#data/filters/filter";
import { systemModels } from "#data/models/systemModels";
import type { RecordNamed } from "#data/models/typedRecords";
import { QueryConfig } from "#data/queries/queryConfig";
import { BaseStore } from "#data/stores/baseStore";
import { dataUtils } from "#data/utilities/dataUtils";
import { readRows, runSql } from "#database/runSqls";
import { InsertBuilder } from "#database/sql/insertBuilder";
import { idSql, idsSql } from "#database/sql/literals";
import { type Answers, answer, promised } from "#toolkit/answer";
import { Base } from "#toolkit/classes/base";
import { published } from "#toolkit/classes/publish";
import type { RecordModel } from "#toolkit/records/record";
import { formatText } from "#toolkit/text/format";
import type { RefusalData } from "../refusals/judgement";

type ErrorRecord = RecordNamed<"SysMobileSyncErrorLog">;

/** A change that an export didn't deliver. */
export interface ExportFailure {
  /** The row of the change log; none where the change was taken back. */
  logRecordId: string | null;
  recordId: string;
  action: string;
  exception: Exception;
  additionalData?: RefusalData | null;
}

interface LogEntry {
  exception: Exception;
  logId?: string | null;
  additionalData?: string | null;
}

const { SysMobileSyncErrorLog } = systemModels;
const modelName = "SysMobileSyncErrorLog";
/** Of which change an entry tells. */
const changed = ["SysMobileLog.ModelName", "SysMobileLog.RecordId"] as const;
/** In the data of an entry that nothing else tells again. */
const unread = '"isUnread":true';
export const unreadPattern = `%${unread}%`;
const isOther = `IFNULL([AdditionalData], '') NOT LIKE '${unreadPattern}'`;

/** What the user is to know of failed synchronizations: refused changes, and what ended a run. */
@published("Quovane.Sync.ErrorLogManager")
export class ErrorLogManager extends Base {
  /** The records with entries, by model; none while nobody has asked since the last change. */
  static conflictedRecords: Record<string, string[]> | null = null;
  private static changes = 0;

  static writeErrorLog({ exception, logId, additionalData, ...answers }: LogEntry & Answers): void {
    answer(answers, async () => {
      if (this.shouldLog(exception)) await this.save([this.createLogRecord({ exception, logId, additionalData })]);
      return [];
    });
  }

  static writeExportErrorLogs(config: Answers & { dataExportExceptionConfigs: readonly ExportFailure[] }): void {
    const { dataExportExceptionConfigs, ...answers } = config;
    const failures = dataExportExceptionConfigs.filter(({ exception }) => this.shouldLog(exception));
    const records = failures.map(({ exception, logRecordId: logId, additionalData: data }) =>
      this.createLogRecord({ exception, logId, additionalData: data ? JSON.stringify(data) : null }),
    );
    answer(answers, async () => {
      // The other page may have been refused the same meanwhile.
      const ids = idsSql(failures.map(({ logRecordId }) => logRecordId));
      await runSql(`DELETE FROM [${modelName}] WHERE [SysMobileLogId] IN (${ids})`);
      await promised<void>((answers) => this.saveLogRecords({ records, ...answers }));
      return [];
    });
  }

  /** Whether the user is to hear of failures of this kind: of a lost connection, for example, the user knows. */
  static shouldLog(exception: Exception): boolean {
    return !checkExceptionConfigProperty(exception, "addToSyncErrorLog", false);
  }

  static createLogRecord({ exception, logId, additionalData }: LogEntry): ErrorRecord {
    return SysMobileSyncErrorLog.create({
      SysMobileLog: logId ?? null,
      Title: exception.getMessage() ?? null,
      Text: exceptionFormatter.getFormattedException(exception),
      AdditionalData: additionalData ?? null,
    }) as ErrorRecord;
  }

  /** The statement that writes an entry about a change which was taken back, as long as that is still in the change log. */
  static buildUndoneSql({ exception, additionalData }: ExportFailure, changeId: string): string {
    const record = this.createLogRecord({ exception, additionalData: JSON.stringify(additionalData) });
    const columns = SysMobileSyncErrorLog.getColumnNames();
    const queryConfig = QueryConfig.create({ modelName, columns, isLogged: false });
    const id = idSql(changeId);
    const condition = () => `EXISTS (SELECT 1 FROM [SysMobileLog] WHERE [Id] = ${id})`;
    return InsertBuilder.buildRows({ model: SysMobileSyncErrorLog, queryConfig, records: [record], condition });
  }

  static saveLogRecords({ records, ...answers }: Answers & { records: ErrorRecord[] }): void {
    answer(answers, async () => {
      await this.save(records);
      return [];
    });
  }

  private static async save(records: ErrorRecord[]): Promise<void> {
    this.clearConflictedRecords();
    if (records.length === 0) return;
    const store = BaseStore.create({ model: SysMobileSyncErrorLog, proxy: Proxies.SQLite });
    const queryConfig = QueryConfig.create({
      modelName,
      isLogged: false,
      columns: SysMobileSyncErrorLog.getColumnNames(),
    });
    store.add(...records);
    try {
      await promised<void>((answers) => store.save({ queryConfig, isCancelable: false, ...answers }));
    } finally {
      store.destroy();
    }
  }

  static erase(answers: Answers = {}): void {
    this.clearConflictedRecords();
    answer(answers, async () => {
      const queryConfig = this.getQueryConfig();
      await promised((erased) => SysMobileSyncErrorLog.erase({ queryConfig, isCancelable: false, ...erased }));
      return [];
    });
  }

  /**
   * Before an export, which writes anew what is still true. What was undone is told only here, until the user has read it. Answers
   * the entries of changes that wait: these go when the server has been asked about all.
   */
  static async eraseFormer(): Promise<string[]> {
    this.clearConflictedRecords();
    const isWaiting = "IFNULL([SysMobileLogId], '') IN (SELECT [Id] FROM [SysMobileLog])";
    await runSql(`DELETE FROM [${modelName}] WHERE ${isOther} AND NOT ${isWaiting}`);
    return (await readRows(`SELECT [Id] FROM [${modelName}] WHERE ${isOther}`)).map(({ Id }) => Id);
  }

  static async eraseEntries(ids: readonly string[]): Promise<void> {
    this.clearConflictedRecords();
    await runSql(`DELETE FROM [${modelName}] WHERE [Id] IN (${idsSql(ids)})`);
  }

  /** The user has seen these entries. */
  static async markRead(records: readonly RecordModel[]): Promise<void> {
    const ids = idsSql(records.map((record) => record.getId()));
    const data = `replace([AdditionalData], '${unread}', '"isUnread":false')`;
    const isUnread = `[AdditionalData] LIKE '${unreadPattern}'`;
    await runSql(`UPDATE [${modelName}] SET [AdditionalData] = ${data} WHERE ${isUnread} AND [Id] IN (${ids})`);
  }

  static getQueryConfig(): QueryConfig {
    const columns = [...SysMobileSyncErrorLog.getColumnNames(), ...changed];
    return QueryConfig.create({ modelName, isLogged: false, columns });
  }

  /** The entries as a report has them. */
  static getSyncErrorMessages({ filters, ...answers }: Answers<[string[]]> & { filters?: Filter | null }): void {
    answer(answers, async () => {
      const records = await this.load(this.getQueryConfig().columns, filters);
      const write = (record: ErrorRecord) => {
        const [name, id] = changed.map((path) => record.get(path));
        const moment = formatByColumnType(record.get("ModifiedOn"), ColumnTypes.datetime);
        return formatText("{0}({1}) at {2}. Error text: {3}", name, id, moment, record.get("Text"));
      };
      return [records.map(write)];
    });
  }

  static loadConflictedRecords(answers: Answers<[Record<string, string[]>]>): void {
    answer(answers, async () => {
      if (this.conflictedRecords) return [this.conflictedRecords];
      const { changes } = this;
      const found: Record<string, string[]> = {};
      for (const record of await this.load(changed)) {
        const [name, id] = changed.map((path) => record.get(path)) as string[];
        if (!id || !name) continue;
        found[name] ??= [];
        found[name].push(id);
      }
      if (changes === this.changes) this.conflictedRecords = found;
      return [found];
    });
  }

  static async hasLogs(): Promise<boolean> {
    try {
      return (await this.load(["Id"], null, 1)).length > 0;
    } catch {
      return false;
    }
  }

  /** Whether the latest synchronization has left something there: what stays until it is read may be older. */
  static async hasConflicts(): Promise<boolean> {
    const sql = `SELECT 1 FROM [${modelName}] WHERE ${isOther} LIMIT 1`;
    return (await runSql(sql).catch(() => null))?.rows.length === 1;
  }

  static clearConflictedRecords(): void {
    this.conflictedRecords = null;
    this.changes++;
  }

  private static load(columns: readonly string[], filters?: Filter | null, pageSize?: number): Promise<ErrorRecord[]> {
    const proxy = Proxies.SQLite;
    return dataUtils.load({ modelName, columns, filters, pageSize, proxy, isCancelable: false, autoDestroy: true });
  }
}
