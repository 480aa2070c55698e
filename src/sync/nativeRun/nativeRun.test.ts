/*
 * Tests the native synchronization from its public methods down to the host call, which is
 * replaced by a recorder. Each request overwrites `call`, and a test then plays the native side
 * through `call.tell` and `call.fail`. What listeners receive gathers in `heard`, in order, and is
 * compared at the end. The platform is set to "hybrid" before each test, and one test switches to
 * "webkit" to see the refusals.
 */
import { beforeEach, expect, test, vi } from "vitest";
import "../../belowScreen";
import { AuthenticationException, Exception } from "#core/failures/exceptions";
import { application } from "#core/startup/application";
import { currentUserInfo } from "#core/user/currentUserInfo";
import { SyncSteps } from "#core/vocabulary/enums";
import { Filter } from "#data/filters/filter";
import { platformInitializer } from "#device/facades/platformInitializer";
import { replaceEnvironment } from "#toolkit/environment";
import { useTexts } from "../../../tests/texts";
import { NativeSynchronization } from "./nativeSynchronization";

type Tell = (value: unknown) => void;
/** The latest call of the native side, and how it answers. */
let call: { action: string; args: unknown[]; tell: Tell; fail: Tell };
const heard: unknown[] = [];

beforeEach(() => {
  useTexts();
  // Emptied in place, because the listeners made by `hear` hold on to this same array through all
  // tests.
  heard.length = 0;
  currentUserInfo.isDevMode = false;
  currentUserInfo.applicationRevision = 3;
  platformInitializer.initialize("hybrid");
  replaceEnvironment({
    callHost: (tell, fail, _service, action, args) => {
      // The JSON round trip drops options that are undefined, so the expectations list only what
      // was really given.
      call = { action, args: JSON.parse(JSON.stringify(args)), tell: tell as Tell, fail: fail as Tell };
    },
  });
});

/**
 * Makes a listener that notes its own name with the value it got, so that one list shows both who
 * was called and when.
 */
const hear = (name: string) => (value?: unknown) => void heard.push([name, value]);
const ends = { success: hear("success"), failure: hear("failure"), stop: hear("stop") };

test("each message of a run reaches its listener, and only the first end counts", () => {
  const step = { prepareSynchronizationStep: hear("begins"), synchronizationStepCompleted: hear("done") };
  NativeSynchronization.syncApp({ ...ends, ...step, itemSynchronized: hear("items") });
  expect([call.action, call.args]).toEqual(["syncApp", [{ key: "app" }]]);
  call.tell({ syncStepData: { step: 2, isStart: true } });
  call.tell({ progress: { step: 2, items: [] } });
  call.tell({ syncStepData: { step: 2, isStart: false } });
  // This ends the run. The undefined message after it would count as a success by itself, but a
  // second end is not passed on.
  call.tell({ isStopped: true });
  call.tell(undefined);
  // In JSON an undefined array entry becomes null, hence `["stop",null]` for a listener called
  // without arguments.
  expect(heard.map((entry) => JSON.stringify(entry))).toEqual([
    '["begins",{"syncStep":2}]',
    '["items",{"syncStep":2,"items":[]}]',
    '["done",{"syncStep":2}]',
    '["stop",null]',
  ]);

  const modelImported = (...args: unknown[]) => heard.push(args);
  NativeSynchronization.import({ ...ends, modelImported, pagesPerLoad: 5 });
  expect([call.action, call.args]).toEqual(["import", [{ pagesCount: 5, revision: 3 }]]);
  call.tell({ entityData: { entityName: "Contact", syncRecordIds: ["1"] } });
  call.tell({ isSuccess: true });
  // The first four entries belong to the full run above.
  expect(heard.slice(4)).toEqual([
    ["Contact", ["1"]],
    ["success", { isSuccess: true }],
  ]);
});

test("progress names the kinds of changes, counts only many of them, and shows one thing at a time", () => {
  const item = (itemName: string, totalItemCount: number) => ({ itemName, itemCount: 7, totalItemCount });
  const read = (step: 1 | 2, ...items: ReturnType<typeof item>[]) =>
    NativeSynchronization.getSyncInfo({ step, items }).items.map((shown) => [shown.itemName, shown.totalItemCount]);
  // A total of 100 is not above the limit and stays untold, while 101 is told. Outside developer
  // mode only the first item is kept, so "other" doesn't appear.
  expect(read(SyncSteps.ExportData, item("create", 100))).toEqual([["create new records", undefined]]);
  expect(read(SyncSteps.ExportData, item("update", 101), item("other", 0))).toEqual([["update records", 101]]);
  currentUserInfo.isDevMode = true;
  // For an import "create" is taken as a model's name and not translated, and totals are told
  // however small. Developer mode keeps both items.
  expect(read(SyncSteps.ImportData, item("create", 5), item("Contact", 0))).toEqual([
    ["create", 5],
    ["Contact", 0],
  ]);
});

test("whoever isn't signed in any more is asked to sign in, and the caller hears of it", async () => {
  const asked = vi.spyOn(application, "handleAuthenticationFailure").mockImplementation(() => {});
  NativeSynchronization.export({ failure: (exception) => heard.push(exception) });
  expect(call.args).toEqual([{ revision: 3 }]);
  call.fail({ errorType: 7 });
  const changed = NativeSynchronization.importFeatures().catch((exception: Exception) => heard.push(exception));
  // The request has reached the host by the time `importFeatures` returns, so `call` is already
  // the new one. A bare string becomes a general exception, which asks nobody to sign in: hence
  // one call of the spy for two failures.
  call.fail("broken");
  await changed;
  expect(heard).toEqual([expect.any(AuthenticationException), expect.any(Exception)]);
  expect(asked).toHaveBeenCalledOnce();
});

test("a browser has no native side, and the caller hears so", async () => {
  platformInitializer.initialize("webkit");
  NativeSynchronization.export({ failure: (exception) => heard.push(exception.method) });
  NativeSynchronization.stop("app");
  await NativeSynchronization.importFeatures().catch((exception) => heard.push(exception.method));
  // Stopping adds no entry, since in a browser it does nothing. The export hears its refusal
  // through `failure`, the feature import through a rejected promise, and both exceptions carry
  // the method's name.
  expect(heard).toEqual(["export", "importFeatures"]);
});

test("the import of one model gets its filter in the data service's words", () => {
  const filters = Filter.create({ property: "Name", value: "Ann" });
  // `success` isn't among the options that are passed on, so it is missing below, while
  // `includeExpandLookups` is added without being asked for. The host never answers here, so the
  // promise is left alone.
  void NativeSynchronization.importEntity({ modelName: "Contact", collectImportData: true, filters, success: 1 });
  expect(call.args).toEqual([
    {
      ...{ modelName: "Contact", collectImportData: true, includeExpandLookups: true, revision: 3 },
      filters: expect.objectContaining({ leftExpression: expect.objectContaining({ columnPath: "Name" }) }),
    },
  ]);
});
