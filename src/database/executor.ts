import { type Exception, SqlException } from "#core/failures/exceptions";
import { logger } from "#core/log/logger";
import { Cancellable } from "#core/operations/cancellable";
import { type TextKey, text } from "#core/texts/texts";
import { performanceCounter } from "#core/usage/performanceCounter";
import { LogDestination, LogSeverityLevel } from "#core/vocabulary/enums";
import { type Answers, run } from "#toolkit/answer";
import { Base } from "#toolkit/classes/base";
import { mix } from "#toolkit/classes/mixin";
import { published } from "#toolkit/classes/publish";
import { find } from "#toolkit/classes/registry";
import { Delay } from "#toolkit/timers";
import type {
  Database,
  EngineError,
  ErrorCallback,
  ResultCallback,
  StatementResult,
  TransactionContext,
} from "./engine/batch";
import { DBEngine } from "./engine/dbEngine";
import { type ErrorsProvider, HybridSqlErrorProvider } from "./engine/errorCodes";
import type { SysLogManager } from "./usage/sysLogManager";

export type { Row, StatementResult } from "./engine/batch";

export interface SqlConfig extends Answers<[StatementResult[]]> {
  /** The statements of one transaction, in order. */
  sqls: readonly string[];
  /** False lets the transaction answer whatever happens to the page that started it. */
  isCancelable?: boolean;
  asyncQueueId?: string;
  cancellationId?: string;
  /** Keeps the transaction out of the usage statistics. */
  disableLog?: boolean;
}

/**
 * The one way to the local database: runs a list of statements as one transaction and answers once, with all results or
 * with one exception. Each call is an object of this class.
 */
@published("Quovane.Sql.DBExecutor", { also: ["Quovane.DBExecutor"] })
export class DBExecutor extends mix(Base, Cancellable) {
  /** Transactions that haven't ended yet. */
  static TransactionsCount = 0;
  /** Set before the page goes: no further call is accepted. */
  static IsDestroyed = false;
  /** The longest that `destroy` waits for open transactions, in milliseconds. */
  static DestroyTimeoutLimit = 10_000;
  /** The error codes of the platform; start-up sets them. */
  static ErrorsProvider: ErrorsProvider = HybridSqlErrorProvider;
  static OnDestroy: (() => void) | null = null;

  sqls: readonly string[] = [];
  totalQueries = 0;
  results: StatementResult[] = [];
  failedSqls = "";
  performanceCounterKey = "";
  disableLog = false;
  private hasEnded = false;

  static executeSql(config: SqlConfig): void {
    if (this.IsDestroyed) {
      const destinations = LogDestination.Console | LogDestination.File;
      logger.warn(`Cannot execute: ${config.sqls.join(",")} because DBExecutor is destroyed`, destinations);
      run(config.cancelled, config.scope, []);
      return;
    }
    DBEngine.openDatabase({
      success: (database) => this.create().executeSql(config, database),
      failure: (exception) => run(config.failure, config.scope, [exception]),
      cancelled: () => run(config.cancelled, config.scope, []),
    });
  }

  /** Refuses all later calls; calls back when the running transactions have ended, or after the limit. */
  static destroy(callback: () => void): void {
    this.IsDestroyed = true;
    if (this.TransactionsCount === 0) {
      callback();
      return;
    }
    const finish = () => {
      limit.cancel();
      this.OnDestroy = null;
      callback();
    };
    const limit = new Delay(finish);
    this.OnDestroy = finish;
    limit.start(this.DestroyTimeoutLimit);
  }

  executeSql(config: SqlConfig, database: Database): void {
    DBExecutor.TransactionsCount++;
    this.initialConfig = { ...config };
    this.sqls = config.sqls;
    this.totalQueries = config.sqls.length;
    this.disableLog = config.disableLog === true;
    if (this.totalQueries === 0) {
      this.callSuccess();
      return;
    }
    this.performanceCounterKey = performanceCounter.start();
    let operation: ReturnType<typeof this.startCancellableOperation>;
    const cancelled = () => {
      run(config.cancelled, config.scope, []);
      this.endCall();
    };
    const finish = (finished: () => void) => {
      this.finishCancellableOperation({ finished, cancelled, operation });
      this.endCall();
    };
    operation = this.startCancellableOperation({
      started: () =>
        database.transaction(
          (context) => this.fillTransaction(context),
          (error) => finish(() => this.handleError(error)),
          () => finish(() => this.callSuccess()),
        ),
      notStarted: cancelled,
    });
  }

  override getCancellationId(): string | undefined {
    return this.config.cancellationId;
  }

  override getAsyncQueueId(): string | undefined {
    return this.config.asyncQueueId;
  }

  override isCancellable(): boolean | undefined {
    return this.config.isCancelable;
  }

  private get config(): SqlConfig {
    return this.initialConfig as unknown as SqlConfig;
  }

  /** Results come in the order of the statements. */
  private fillTransaction(context: TransactionContext): void {
    const onResult: ResultCallback = (_transaction, result) => {
      this.results.push(result);
    };
    const onError: ErrorCallback = (_transaction, { sql }) => {
      this.failedSqls += `${sql ?? this.sqls[this.results.length]};`;
      this.writeLog();
    };
    for (const sql of this.sqls) context.executeSql(sql, null, onResult, onError);
  }

  private handleError(error: EngineError): void {
    const isFailure = DBExecutor.ErrorsProvider.isFailure?.(error.code) ?? error.code !== 0;
    if (isFailure) {
      this.callFailure(this.getException(error));
      return;
    }
    logger.warn(error.message);
    this.callSuccess();
  }

  private getException(error: EngineError): Exception {
    const key = DBExecutor.ErrorsProvider.getErrorsCollection().get(error.code) as TextKey | undefined;
    const kind = (key && text(key)) || text("Sys.Exception.SqlProxyException.GeneralMessage");
    return SqlException.create({
      message: `${kind}: ${error.message}`,
      sqlText: this.failedSqls,
      stackTrace: error.stackTrace,
    });
  }

  private callSuccess(): void {
    run(this.config.success, this.config.scope, [this.results]);
    this.writeLog();
    this.endCall();
  }

  private callFailure(exception: Exception): void {
    logger.logException(LogSeverityLevel.Error, exception);
    run(this.config.failure, this.config.scope, [exception]);
    this.endCall();
  }

  /** Adds the transaction and its duration to the usage statistics. */
  private writeLog(): void {
    if (this.disableLog || this.totalQueries === 0 || DBExecutor.IsDestroyed) return;
    const duration = performanceCounter.getDuration(this.performanceCounterKey);
    const message = this.failedSqls ? `Failed sqls: ${this.failedSqls}` : this.sqls;
    // Its rows are written through the executor itself.
    find<typeof SysLogManager>("Quovane.SysLogManager")?.write({ message, duration, scope: this });
  }

  private endCall(): void {
    if (this.hasEnded) return;
    this.hasEnded = true;
    performanceCounter.remove(this.performanceCounterKey);
    DBExecutor.TransactionsCount--;
    if (DBExecutor.IsDestroyed && DBExecutor.TransactionsCount === 0) DBExecutor.OnDestroy?.();
  }
}

export { DBExecutor as dbExecutor };
