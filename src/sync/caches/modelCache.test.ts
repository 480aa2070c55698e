/*
 * Checks which manager modelCache hands out for a model or for the details of one record, with
 * hybrid mode and recents replaced by one switch. Each test starts from a cleared cache and the
 * same configuration, in which Contact names associated models and Secret is disabled. The
 * singleton is shared, so a class name that a test registers outlasts it unless it is
 * unregistered.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { featureUtils } from "#core/application/featureUtils";
import { Filter } from "#data/filters/filter";
import { applicationConfig } from "#structure/applicationConfig";
import { define } from "#toolkit/classes/define";
import "./associateManager";
import { BaseModelCacheManager } from "./baseManager";
import { modelCacheUtils } from "./cacheUtils";
import { modelCache } from "./modelCache";

/**
 * Both spies read this at the time of the call, so a test can switch the mode midway without new
 * spies.
 */
let isHybrid = true;
vi.spyOn(featureUtils, "isHybridMode").mockImplementation(() => isHybrid);
vi.spyOn(featureUtils, "useRecents").mockImplementation(() => isHybrid);
const details = { modelName: "Contact", recordId: "1" };
const classOf = (...given: Parameters<typeof modelCache.getManager>) =>
  (modelCache.getManager(...given)?.self as { name: string } | undefined)?.name ?? null;

beforeEach(() => {
  isHybrid = true;
  modelCache.clear();
  applicationConfig.load([
    {
      Models: {
        Contact: { CacheConfig: { AssociatedModels: ["File", { Name: "Call" }, "File"] } },
        Secret: { CacheConfig: { Disable: true } },
      },
    },
  ]);
});

test("each model has one manager, and so have the details of each record; who had none gets none", () => {
  isHybrid = false;
  expect(modelCache.getManager("Contact")).toBeNull();
  isHybrid = true;
  // The null from the request before is stored under the key, and turning hybrid mode on doesn't
  // replace it; clearing does.
  expect(modelCache.getManager("Contact")).toBeNull();
  modelCache.clear();
  const manager = modelCache.getManager("Contact");
  expect([manager, modelCache.isRecentManager(manager)]).toEqual([modelCache.getManager("Contact"), true]);
  const calls = modelCache.getManager("Call", details);
  expect(modelCache.getManager("Call", { ...details })).toBe(calls);
  expect(modelCache.getManager("Call", { ...details, recordId: "2" })).not.toBe(calls);
  expect([calls?.shouldPutToCache(), modelCache.isRecentManager(calls)]).toEqual([false, false]);
});

test("configuration says who keeps a model; without its record no detail is kept", () => {
  expect([classOf("Contact"), classOf("Secret"), classOf("Call", details)]).toEqual([
    ...["RecentDataCacheManager", null, "AssociateModelCacheManager"],
  ]);
  define("Quovane.test.Calls", { extend: BaseModelCacheManager });
  modelCache.registerManagerClassName("Secret", "Quovane.test.Calls");
  modelCache.registerManagerClassName("Call", "Quovane.test.Calls", "Contact");
  modelCache.registerManagerClassName("Call", "Quovane.test.Calls", "Account");
  // Secret's stored null went with the registration. Record 2 hasn't been asked for yet, so its
  // manager is made from the new name; Call without a record finds no registration of its own and
  // takes the default.
  expect([classOf("Secret"), classOf("Call", { ...details, recordId: "2" }), classOf("Call")]).toEqual([
    ...["Calls", "Calls", "RecentDataCacheManager"],
  ]);
  modelCache.unregisterManagerClassName("Secret");
  // Call gets nothing here because its parent Secret has no manager class any more.
  expect([classOf("Secret"), classOf("Call", { modelName: "Secret", recordId: "1" })]).toEqual([null, null]);
  expect(modelCacheUtils.getAssociatedModels("Contact")).toEqual(["File", "Call"]);
});

test.each([
  [undefined, true],
  [null, true],
  [[], true],
  [Filter.create({ property: "Name", value: "A" }), false],
])("only without a filter is all kept that a list shows: %o", async (filters, isCached) => {
  expect(await modelCache.getManager("Contact")?.getIsCachedWithFilters(filters)).toBe(isCached);
});
