/*
 * Publishes three proxy classes, for the types "qvsql", "odata" and "dataservice", that fetch and
 * store nothing. Each operation they get becomes a ProxyCall in one shared list, and it stays open
 * until the test calls succeed or fail on it. A test can also set answers.now to have calls
 * answered as they come in.
 */
import { BaseProxy } from "#data/proxies/baseProxy";
import type { DataOperation } from "#data/proxies/dataOperation";
import { published } from "#toolkit/classes/publish";
import type { OperationCallback } from "#toolkit/records/proxy";
import type { RecordModel } from "#toolkit/records/record";

/** What a proxy was asked to do, and the way to answer. */
export interface ProxyCall {
  readonly proxy: string;
  readonly action: string;
  readonly operation: DataOperation;
  succeed(records?: RecordModel[], total?: number): void;
  fail(error: unknown): void;
}

/** Puts proxies of a test in the place of the real ones. They note every call and leave the answers to the test. */
export function installProxies() {
  const calls: ProxyCall[] = [];
  /** Answers calls at once when it is set. */
  const answers: { now?: ((call: ProxyCall) => void) | undefined } = {};

  class TestProxy extends BaseProxy {
    static type = "";

    private note(action: string, operation: DataOperation, callback?: OperationCallback | null, scope?: unknown) {
      // The operation is tied to its callback and scope before the call is noted, since the test
      // may answer it within this same method.
      this.init(operation, callback, scope);
      const finish = () => {
        // The result or the error is set before this, so the callback meets an operation that is
        // already complete.
        operation.setCompleted();
        callback?.call(scope ?? this, operation);
      };
      const call: ProxyCall = {
        proxy: (this.self as unknown as typeof TestProxy).type,
        action,
        operation,
        succeed: (records = [], total) => {
          // A total that wasn't given is left out of the result set altogether, and isn't there as
          // undefined.
          operation.resultSet = { records, ...(total !== undefined && { total }) };
          // Writing operations keep the records they came with. Only a read takes over those of
          // the answer.
          if (action === "read") operation.records = records;
          operation.setSuccessful();
          finish();
        },
        fail: (error) => {
          operation.setError(error);
          finish();
        },
      };
      // The call is listed before answers.now sees it, so an immediate answer may already use
      // take.
      calls.push(call);
      // For create, update and destroy the event comes before the answer, whether that is given at
      // once or later.
      if (action !== "read" && action !== "count") this.fire("afterrequest", operation);
      answers.now?.(call);
    }

    override read(...args: Parameters<BaseProxy["read"]>) {
      this.note("read", args[0] as DataOperation, args[1], args[2]);
    }

    override create(...args: Parameters<BaseProxy["create"]>) {
      this.note("create", args[0] as DataOperation, args[1], args[2]);
    }

    override update(...args: Parameters<BaseProxy["update"]>) {
      this.note("update", args[0] as DataOperation, args[1], args[2]);
    }

    override destroy(...args: Partial<Parameters<BaseProxy["read"]>>) {
      // The name has two meanings: with an operation it erases records, without one it ends the
      // proxy itself.
      if (args[0]) this.note("destroy", args[0] as DataOperation, args[1], args[2]);
      else super.destroy();
    }

    override getTotalCount(...args: Parameters<BaseProxy["getTotalCount"]>) {
      this.note("count", ...args);
    }
  }

  for (const type of ["qvsql", "odata", "dataservice"]) {
    published(`Quovane.tests.${type}`, { type })(
      class extends TestProxy {
        /**
         * Each class has its own type, which note reads through self to tell which proxy was
         * asked.
         */
        static override type = type;
      },
    );
  }
  // Taking empties the list in place, so calls stays the same array and a second take gives only
  // what came since.
  return { calls, answers, take: () => calls.splice(0) };
}
