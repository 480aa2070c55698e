/*
 * Tests the order, replacement, delay, cancelling and failing of queued synchronizations, with the
 * modules that would do the work replaced by stubs. A stub only notes its start and keeps its
 * config in `running`; the run lasts until the test answers for it through `end`. Starts, answers
 * and queue events all land in `heard`, so one list shows their order. The queue is shared by all
 * tests and has to be emptied after each, and time moves by a test clock.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { DataExportException, Exception, NoInternetConnectionException } from "#core/failures/exceptions";
import { cancellableOperationManager } from "#core/operations/cancellableOperationManager";
import { application } from "#core/startup/application";
import { QueuePosition, SyncPriority } from "#core/vocabulary/enums";
import { systemModels } from "#data/models/systemModels";
import { structureLoader } from "#structure/loading/structureLoader";
import { appStructureLoader } from "#structure/revision/structureReader";
import { override } from "#toolkit/classes/define";
import { environment } from "#toolkit/environment";
import { settled, TestClock } from "../../../tests/clock";
import { installProxies } from "../../../tests/dataProxies";
import { NativeSynchronization } from "../nativeRun/nativeSynchronization";
import type { QueuedConfig } from "./queueItem";
import { type OperationConfig, syncManager as queue } from "./syncManager";

/** Runs that go on, by name, and all that happened. */
let running: Map<string, QueuedConfig>;
/**
 * A start is noted as "+name", an answer as the name and how it ended, an event by its own name,
 * with the exception's class in brackets if there is one.
 */
let heard: string[];
/** The models that have changes. */
let changed: string[];
let clock: TestClock;
let restore: () => void;
const proxies = installProxies();

beforeEach(() => {
  [running, heard, changed] = [new Map(), [], ["Contact"]];
  clock = new TestClock();
  restore = clock.install();
  // Never answers by itself, so a test decides how long a run holds the queue and how it ends.
  const synchronize = (config: QueuedConfig) => {
    heard.push(`+${config.called}`);
    running.set(config.called as string, config);
  };
  // Stopping is only noted. The run stays in `running`, and the test has to end it as a real one
  // would end some time later.
  const statics = { synchronize, stop: () => heard.push("stop") };
  for (const name of ["AppSync", "DataExportSync", "DataImportSync"])
    override(`Quovane.Sync.${name}Module`, { statics });
  // Answers the search for changes with one log record for each name in `changed`, so an empty
  // list means that there is nothing to export.
  proxies.answers.now = (call) =>
    call.succeed(changed.map((ModelName) => systemModels.SysMobileLog.create({ ModelName })));
  // Both loaders answer at once, so that no run waits for a structure.
  vi.spyOn(structureLoader, "loadModelsWithDependencies").mockImplementation(({ success }) => success?.());
  vi.spyOn(appStructureLoader, "load").mockImplementation(({ success }) => success?.({} as never));
  for (const event of ["syncfinish", "syncfailed"]) {
    queue.on(event, (_queue: unknown, _item: unknown, exception?: Exception) => {
      heard.push(exception instanceof Exception ? `${event}(${exception.constructor.name})` : event);
    });
  }
});
afterEach(() => {
  // Items that still wait may hold a delay's timer; emptying the queue first is what lets the
  // check for pending timers below hold. The listeners go too, or they would write into the next
  // test's list.
  queue.clearQueue();
  queue.clearListeners();
  vi.restoreAllMocks();
  restore();
  expect(clock.pending).toBe(0);
});

type Kind = "runAppSyncModule" | "runExport" | "runImport";
/**
 * Queues one operation whose callbacks note under `called` what its caller hears, "dropped"
 * standing for `cancelled`. It returns once the pending promises have settled, so a start that is
 * due has been noted by then.
 */
async function run(called: string, operation: OperationConfig = {}, kind: Kind = "runAppSyncModule") {
  const tell = (how: string) => () => heard.push(`${called} ${how}`);
  queue[kind](
    {
      ...{ called, modelNames: ["Contact"], success: tell("done"), failure: tell("failed") },
      ...{ stopSync: tell("stopped"), cancelled: tell("dropped") },
    },
    operation,
  );
  await settled();
}
async function end(called: string, how: "success" | "failure" | "stopSync" = "success", result?: unknown) {
  const config = running.get(called) as QueuedConfig;
  // Removed before it answers, since the answer may start the next run, and `first` should find
  // that one.
  running.delete(called);
  config[how]?.(result as never);
  await settled();
}
/** Ends one run after the other; answers in which order they had their turns. */
async function turns(): Promise<string> {
  // Filters the whole list, so turns taken earlier in the same test are part of the answer too.
  for (let name = first(); name; name = first()) await end(name);
  return heard.filter((text) => text.startsWith("+")).join("");
}
/**
 * A map keeps the order of insertion, so this is the run that has been going longest.
 */
const first = () => [...running.keys()][0];

// "a" starts at once because nothing else runs. A priority of 0 counts as none and becomes the
// maximum, so "first" is as urgent as the default and goes ahead of "last", which asked for the
// end. "normal" came second but is less urgent, and so has its turn after all of them.
test("who is more urgent comes first, then who was put in front", async () => {
  await run("a");
  await run("normal", { priority: SyncPriority.Normal });
  await run("last", { position: QueuePosition.Last });
  await run("first", { priority: 0 });
  await run("very last", { position: QueuePosition.Last });
  expect(await turns()).toBe("+a+first+last+very last+normal");
});

test("what is delayed waits for its time, unless somebody less urgent would overtake it", async () => {
  await run("later", { delay: 100 });
  // An operation that waits for its delay is in the queue but isn't active.
  expect([queue.hasActiveSyncOperations(), queue.hasSyncOperations()]).toEqual([false, true]);
  await run("equal");
  await end("equal");
  expect(heard).not.toContain("+later");
  await run("normal", { priority: SyncPriority.Normal });
  // Nobody moves the clock here: "later" starts before its 100 milliseconds are over, because
  // otherwise the less urgent "normal" would go first. "equal" was as urgent and could pass it.
  expect(await turns()).toBe("+equal+later+normal");
  await run("alone", { delay: 100 });
  // With nobody else in the queue, only the time itself starts it.
  await clock.advance(100);
  expect(await turns()).toBe("+equal+later+normal+alone");
});

test("a name stands for one operation: the one that runs stays, one that waits is replaced", async () => {
  await run("a", { name: "n" });
  await run("refused", { name: "n" });
  await run("replaced", { name: "m" });
  await run("b", { name: "m" });
  expect(await turns()).toBe("+a+b");
  // While "a" runs under "n", the newcomer of that name is turned away; under "m" it is the one
  // already waiting that has to go. Both callers hear of it through `cancelled`.
  expect(heard.filter((text) => text.endsWith("dropped"))).toEqual(["refused dropped", "replaced dropped"]);
});

test("an export without a connection runs again with the next one, and others fail", async () => {
  await run("export", {}, "runExport");
  await run("waiting", { priority: SyncPriority.Normal });
  // The event tells of this failure, but the caller doesn't hear "export failed", because the
  // operation goes back to waiting. "waiting" may run in the meantime.
  await end("export", "failure", NoInternetConnectionException.create());
  await end("waiting");
  expect([queue.hasActiveSyncOperations(), queue.hasSyncOperations()]).toEqual([false, true]);
  application.fire("online");
  await settled();
  // The caller gets its success, yet the queue fires `syncfailed`, since the result is a list with
  // an entry in it.
  await end("export", "success", [{}]);
  await run("full");
  await end("full", "failure", NoInternetConnectionException.create());
  expect(heard).toEqual([
    ...["+export", "syncfailed(NoInternetConnectionException)", "+waiting", "waiting done", "syncfinish", "+export"],
    ...["export done", `syncfailed(${DataExportException.name})`],
    ...["+full", "full failed", "syncfailed(NoInternetConnectionException)"],
  ]);
});

test("an export has nothing to answer when nothing has changed, and tells when the changes can't be read", async () => {
  changed = [];
  await run("export", {}, "runExport");
  proxies.answers.now = (call) => call.fail(Exception.create());
  await run("unreadable", {}, "runExport");
  // There is no "+export" or "+unreadable": the changes are looked up before the module is
  // started. Nothing to send ends in "dropped", an unreadable log in a failure.
  expect(heard).toEqual(["export dropped", "syncfinish", "unreadable failed", "syncfailed(Exception)"]);
});

test("after a stop the next operation doesn't wait, and isn't started twice when the stopped one ends", async () => {
  await run("a");
  await run("waiting");
  // Cancelling drops "waiting" at once and asks "a" to stop, but its callback is only called when
  // "a" has ended. "b" doesn't wait for that, and "+b" appears just once although the end of "a"
  // follows.
  queue.cancel({ callback: () => heard.push("cancelled") });
  await run("b");
  await end("a", "stopSync");
  expect(heard).toEqual(["+a", "waiting dropped", "stop", "+b", "a stopped", "cancelled", "syncfinish"]);
  await end("b");
  // Nothing runs any more, so the callback is called before `cancel` returns; the check below
  // doesn't wait for it.
  queue.cancel({ callback: () => heard.push("at once") });
  expect(heard.slice(-3)).toEqual(["b done", "syncfinish", "at once"]);
});

test("a listener that throws holds nobody up", async () => {
  const uncaught = vi.spyOn(environment, "reportUncaught").mockImplementation(() => {});
  for (const event of ["syncstart", "syncfinish", "syncfailed"]) {
    queue.on(event, () => {
      throw new Error(event);
    });
  }
  // The listeners throw four times in all: for two starts, one finish and one failure. Each time
  // the error is reported, and the callers still hear their answers in order.
  await run("a");
  await run("b");
  await end("a");
  await end("b", "failure", Exception.create());
  expect(heard.filter((each) => !each.startsWith("sync"))).toEqual(["+a", "a done", "+b", "b failed"]);
  expect(uncaught).toHaveBeenCalledTimes(4);
});

test("an import ends with the key under which it was cancelled, before its turn or within", async () => {
  vi.spyOn(cancellableOperationManager, "isEnabled").mockReturnValue(true);
  await run("a", { cancellationId: "page" }, "runImport");
  await run("b", { cancellationId: "other", position: QueuePosition.Last }, "runImport");
  cancellableOperationManager.cancel("other");
  cancellableOperationManager.cancel("page");
  await settled();
  // The stub answers with a success, but the caller hears "dropped" because the run was cancelled
  // meanwhile. Only then does "b" end, though it was cancelled first, and it never starts.
  await end("a");
  expect(heard).toEqual(["+a", "stop", "a dropped", "syncfinish", "b dropped", "syncfinish"]);
  expect(queue.hasSyncOperations()).toBe(false);
});

test("a native import tells of each model, and fails once", async () => {
  vi.spyOn(NativeSynchronization, "importEntity").mockImplementation(async ({ modelName }) => {
    if (modelName === "Broken") throw Exception.create({ message: "no" });
    return [modelName];
  });
  const modelImported = (name: string, data: unknown) => heard.push(`${name} ${data}`);
  const answers = { success: () => heard.push("done"), failure: () => heard.push("failed") };
  // One broken model doesn't keep the other two from being told, and the caller hears a single
  // failure and no success. The "done" comes from the second call, where an empty list of models
  // succeeds right away.
  queue.runNativeImport({ modelNames: ["Broken", "Contact", "Account"], modelImported, ...answers });
  await settled();
  queue.runNativeImport({ modelNames: [], ...answers });
  await settled();
  // Both sides are sorted, so this checks what was told and how often, not in which order.
  expect(heard.sort()).toEqual(
    ["Contact Contact", "Account Account", "failed", "syncfailed(Exception)", "done", "syncfinish"].sort(),
  );
});
