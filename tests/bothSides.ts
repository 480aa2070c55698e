/*
 * Lets one client work with the same business records on the device and at a server, so that a
 * test can be repeated for each side. `startBothSides` connects both, creates the tables and
 * copies the records; `workIn` then chooses the mode and can be called again for the next one.
 * Both share `phone`, whose connection setting decides whether requests get through. Time zone and
 * fetch are replaced for the whole process until `close` is called.
 */
import { vi } from "vitest";
import { currentUserInfo } from "#core/user/currentUserInfo";
import { serverInfo } from "#core/user/serverInfo";
import { Version } from "#core/values/version";
import { ApplicationMode, Proxies } from "#core/vocabulary/enums";
import type { BaseModel } from "#data/models/baseModel";
import { systemModels } from "#data/models/systemModels";
import { QueryConfig } from "#data/queries/queryConfig";
import { dataUtils } from "#data/utilities/dataUtils";
import { metadataToSqlGenerator } from "#database/schema/generator";
import { MetadataManagerFactory } from "#database/schema/metadataFactory";
import { applicationStructureInitializer } from "#database/schema/systemTables";
import { mobileSettingsManager } from "#database/settings/settingsManager";
import { Connection } from "#device/facades/connection";
import { QueryExecutor } from "#remote/dataService/queryExecutor";
import { features } from "#structure/features";
import { modelCache } from "#sync/caches/modelCache";
import "#sync/caches/associateManager";
import { promised } from "#toolkit/answer";
import { root } from "#toolkit/classes/registry";
import { environment, replaceEnvironment } from "#toolkit/environment";
import type { Device } from "../dev/host/device";
import type { Company } from "../dev/server/company/company";
import { connectServer, defineServerModels } from "./businessServer";
import { connectDevice, runSql } from "./localDevice";
import "#database/proxy/sqlProxy";
import "#remote/dataService/dataServiceProxy";
import "#remote/dataService/exceptionParser";
import "#remote/dataService/hybridQueryExecutor";
import "#remote/entityData/odataProxy";

/** Where the client works, and the mode in which it does so: at the server with entity data, or with its data service. */
export const sides = [
  ["on the device", ApplicationMode.Offline],
  ["at the server", ApplicationMode.Online],
  ["through the data service", Proxies.DataService],
] as const;

/** The client works with a server that it can't reach, and keeps on the device what is copied there. */
export const kept = "kept";

/** What pages need works there, too; what only the server can answer fails. */
export const pageSides = [...sides, ["kept, without a connection", kept]] as const;

/**
 * A mode without an entry, such as offline, is itself the application mode; one with an entry is
 * online plus these features.
 */
const switches: Record<string, readonly string[]> = {
  [Proxies.DataService]: ["UseMobileDataService", "UseMobileDataServiceChangeOperations"],
  [kept]: ["UseMobileDataService", "UseDataServiceImport", "UseMobileHybridMode", "UseMobileRecents"],
};
const phone: { device?: Device } = {};
/**
 * Before a device is connected this is false.
 */
const isConnected = () => phone.device?.isConnected === true;

export function workIn(mode: string): void {
  const codes = switches[mode];
  // For example, `kept` gives the online mode with four features and the connection "none", while
  // the offline mode gives itself, no features and "wifi".
  root.SysSettings = { MobileApplicationMode: codes ? ApplicationMode.Online : mode };
  // Modes without codes assign no items below, so the codes of the mode before have to go here.
  features.clear();
  if (codes) features.items = Object.fromEntries(codes.map((code) => [code, true]));
  if (phone.device) phone.device.settings.connection = mode === kept ? "none" : "wifi";
  // What was cached in one mode must not answer in the next.
  modelCache.clear();
}

const businessModels = ["SysImage", "Account", "Contact", "Activity"];

/** Signs the client of this script context in at a company's server, whose business records are on the device, too. */
export async function startBothSides(company: Company, zone: string, copied = businessModels) {
  // Read before it is overwritten, for `close` to put back.
  const ownZone = process.env.TZ;
  process.env.TZ = zone;
  const device = connectDevice();
  phone.device = device.device;
  // The server comes before the copying, which loads its records from there through OData.
  const server = await connectServer({ company });
  const models = defineServerModels(company.models);
  // The tables must exist before the first record is copied: each copy also writes a row of
  // SysMobileRecents.
  await applicationStructureInitializer.initSystemTables(Object.values(systemModels));
  await runSql(...metadataToSqlGenerator.generate(MetadataManagerFactory.createFromModels(Object.values(models))));
  for (const modelName of copied) await copyToDevice(modelName);
  serverInfo.Version = new Version("7.15");
  vi.spyOn(Connection, "isOnline").mockImplementation(isConnected);
  // Taken before the replacement, so the new function calls this one and not itself.
  const { fetch } = environment;
  const restore = replaceEnvironment({
    // Asked at each request, so a change by `workIn` counts at once. A TypeError is what fetch
    // itself rejects with when the network fails.
    fetch: (...request) => (isConnected() ? fetch(...request) : Promise.reject(new TypeError("no connection"))),
  });
  currentUserInfo.contactId = String(company.users[0]?.id);
  // The phone's native side asks the server, too.
  const { serverUrl: ServerUrl, workspaceId: WorkspaceId } = currentUserInfo;
  await promised((answers) => mobileSettingsManager.save({ data: { ServerUrl, WorkspaceId }, ...answers }));
  QueryExecutor.initializeManager("hybrid");
  return {
    models,
    server,
    async close() {
      restore();
      await server.close();
      await device.close();
      // Assigning undefined to a variable of the environment would store the text "undefined", so
      // one that wasn't set is deleted.
      if (ownZone === undefined) delete process.env.TZ;
      else process.env.TZ = ownZone;
    },
  };
}

async function copyToDevice(modelName: string): Promise<void> {
  for (const record of await dataUtils.load({ modelName, proxy: Proxies.OData })) {
    // It was loaded from the server and so counts as existing. The device has no row of it yet, so
    // the save has to insert it.
    record.phantom = true;
    record.setProxy(Proxies.SQLite);
    // The proxy has just been set by hand; the save isn't to choose another by the current mode.
    const settings = { autoSetProxy: false, updateSysColumns: false, isLogged: false };
    const queryConfig = QueryConfig.create({ modelName, ...settings });
    await promised((answers) => record.save({ queryConfig, ...answers }));
    // Each copy is also entered among the recent records, under its model and id.
    const visit = { ModelName: modelName, RecordId: record.getId(), IsValid: true };
    await promised((answers) => (systemModels.SysMobileRecents.create(visit) as BaseModel).save(answers));
  }
}
