import { currentUserInfo } from "#core/user/currentUserInfo";
import { ApplicationMode, Proxies } from "#core/vocabulary/enums";
import { systemModels } from "#data/models/systemModels";
import { QueryConfig } from "#data/queries/queryConfig";
import { dataUtils } from "#data/utilities/dataUtils";
import { metadataToSqlGenerator } from "#database/schema/generator";
import { MetadataManagerFactory } from "#database/schema/metadataFactory";
import { applicationStructureInitializer } from "#database/schema/systemTables";
import { mobileSettingsManager } from "#database/settings/settingsManager";
import { QueryExecutor } from "#remote/dataService/queryExecutor";
import { features } from "#structure/features";
import { promised } from "#toolkit/answer";
import { root } from "#toolkit/classes/registry";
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

export function workIn(mode: string): void {
  const isDataService = mode === Proxies.DataService;
  root.SysSettings = { MobileApplicationMode: isDataService ? ApplicationMode.Online : mode };
  features.clear();
  if (isDataService) features.items = { UseMobileDataService: true, UseMobileDataServiceChangeOperations: true };
}

const businessModels = ["SysImage", "Account", "Contact", "Activity"];

/** Signs the client of this script context in at a company's server, whose business records are on the device, too. */
export async function startBothSides(company: Company, zone: string, copied = businessModels) {
  const ownZone = process.env.TZ;
  process.env.TZ = zone;
  const device = connectDevice();
  const server = await connectServer({ company });
  const models = defineServerModels(company.models);
  await applicationStructureInitializer.initSystemTables(Object.values(systemModels));
  await runSql(...metadataToSqlGenerator.generate(MetadataManagerFactory.createFromModels(Object.values(models))));
  for (const modelName of copied) await copyToDevice(modelName);
  currentUserInfo.contactId = String(company.users[0]?.id);
  // The phone's native side asks the server, too.
  const { serverUrl: ServerUrl, workspaceId: WorkspaceId } = currentUserInfo;
  await promised((answers) => mobileSettingsManager.save({ data: { ServerUrl, WorkspaceId }, ...answers }));
  QueryExecutor.initializeManager("hybrid");
  return {
    models,
    server,
    async close() {
      await server.close();
      await device.close();
      if (ownZone === undefined) delete process.env.TZ;
      else process.env.TZ = ownZone;
    },
  };
}

async function copyToDevice(modelName: string): Promise<void> {
  for (const record of await dataUtils.load({ modelName, proxy: Proxies.OData })) {
    record.phantom = true;
    record.setProxy(Proxies.SQLite);
    const settings = { autoSetProxy: false, updateSysColumns: false, isLogged: false };
    const queryConfig = QueryConfig.create({ modelName, ...settings });
    await promised((answers) => record.save({ queryConfig, ...answers }));
  }
}
