/*
 * Hands plain queries to a native plugin and turns the plugin's promise into the success and
 * failure callbacks that each query brings. The public methods differ only in the action name they
 * pass to run, which does the rest. Each run keeps its own list of abort callbacks, emptied once
 * the query has ended.
 */
import { logger } from "#core/log/logger";
import { DataSourceType } from "#core/vocabulary/enums";
import { callPlugin } from "#device/plugins/bridge";
import { NativeExceptionParser } from "#remote/dataService/exceptionParser";
import { Base } from "#toolkit/classes/base";
import { published } from "#toolkit/classes/publish";
import { deepCopy } from "#toolkit/objects";
import type { PlainQuery, QueryAction, RunningQuery } from "./queryExecutor";

const service = "QVQueryExecutorPlugin";

/** Has the phone's native side run queries, and abort them by their keys. */
@published("Quovane.nativeApi.HybridQueryExecutorManager")
export class HybridQueryExecutorManager extends Base {
  static executeSelect(query: PlainQuery): RunningQuery {
    return this.run("executeSelect", query);
  }

  static executeInsert(query: PlainQuery): RunningQuery {
    return this.run("executeInsert", query);
  }

  static executeUpdate(query: PlainQuery): RunningQuery {
    return this.run("executeUpdate", query);
  }

  static executeDelete(query: PlainQuery): RunningQuery {
    return this.run("executeDelete", query);
  }

  static executeBatch(query: PlainQuery): RunningQuery {
    return this.run("executeBatch", query);
  }

  private static run(action: QueryAction, query: PlainQuery): RunningQuery {
    const { success, failure, scope, dataSourceType } = query;
    // An abort sends the key from this copy, the same one that went out with the query.
    const parameters = deepCopy(query.parameters);
    const waiting: (() => void)[] = [];
    let hasEnded = false;
    // Runs after the success or failure callback, so whoever aborted hears of the end only once
    // the query's caller has been told.
    const end = () => {
      hasEnded = true;
      for (const callback of waiting.splice(0)) callback();
    };
    callPlugin(service, action, parameters, dataSourceType ?? DataSourceType.DataService).then(
      (answer) => {
        success.call(scope, answer);
        end();
      },
      (error) => {
        const exception = NativeExceptionParser.getException(error);
        logger.error(exception);
        failure.call(scope, exception);
        end();
      },
    );
    return {
      abortFn(callback = () => {}) {
        if (hasEnded) {
          callback();
          return;
        }
        // Queued and not called yet: the plugin is merely asked to abort, and the end comes with
        // the query's own answer or error.
        waiting.push(callback);
        callPlugin(service, "abort", { key: parameters.key }).catch((error) =>
          logger.error(NativeExceptionParser.getException(error)),
        );
      },
    };
  }
}
