/*
 * Loads the system settings and lookup names into the shared root object, finds a single setting's
 * value, and wipes or ends the application. Before the first synchronization a value comes from
 * the server, through OData or the data service, and is stored in the local table on its way to
 * the caller; afterwards it is read from memory. The public methods take a config with callbacks
 * and run their work inside answer, which reports the returned array as arguments of success and a
 * thrown error as failure.
 */
import { ApplicationQuestions } from "#core/application/applicationQuestions";
import { ODataSecurityException } from "#core/failures/exceptions";
import { system } from "#core/platform/system";
import { applicationConfigService } from "#core/services/applicationConfig";
import { currentUserInfo } from "#core/user/currentUserInfo";
import { compareGuids } from "#core/values/guid";
import { systemSettings } from "#core/values/systemSettings";
import { Proxies, SysAdminUnitType } from "#core/vocabulary/enums";
import { Filter } from "#data/filters/filter";
import type { BaseModel } from "#data/models/baseModel";
import { builtInModels, systemModels } from "#data/models/systemModels";
import { ModelCollection } from "#data/queries/modelCollection";
import { QueryConfig } from "#data/queries/queryConfig";
import { serverSettingsService } from "#data/services/serverSettings";
import { webAppSettingsService } from "#data/services/webAppSettings";
import { dataUtils } from "#data/utilities/dataUtils";
import { callWebView } from "#device/native/webView";
import { type Answers, answer, promised } from "#toolkit/answer";
import { singleton } from "#toolkit/classes/publish";
import { root } from "#toolkit/classes/registry";
import type { KeyedCollection } from "#toolkit/collections/keyedCollection";
import { isPlainObject } from "#toolkit/objects";
import type { Store } from "#toolkit/records/store";
import { wipe } from "./wipe";

const { SysMobileSettings } = systemModels;
const { SysSettingsValue } = builtInModels;

/**
 * Success may come without a value: that is the answer when the user has no right to the table or
 * the reply is not an object.
 */
export interface SettingConfig extends Answers<[value?: unknown]> {
  code: string;
  /** The column in which the server keeps the value. */
  valueColumnName: string;
}

/**
 * Here id is the identifier of the setting itself, not of the row that held its value; a new local
 * record receives it as its Id.
 */
export interface StoredSetting extends Answers {
  id: unknown;
  code: string;
  valueColumnName: string;
  value: unknown;
}

/**
 * Built anew on each call, so loading and saving do not share one query object.
 */
const settingsQuery = () =>
  QueryConfig.create({ modelName: SysMobileSettings.getName(), columns: ["Code", "Value"], isLogged: false });

/** The application as a whole: its mode, its settings, its end. */
class ApplicationUtils extends ApplicationQuestions {
  /** Takes the system settings over from the local table, all at once. */
  loadSysSettings(config: Answers): void {
    answer(config, async () => {
      const result = await promised<KeyedCollection<Store>>((answers) =>
        ModelCollection.load({
          ...answers,
          proxy: Proxies.SQLite,
          models: [SysMobileSettings],
          queryConfigs: [settingsQuery()],
          isCancelable: false,
        }),
      );
      const records = result.get(SysMobileSettings.getName())?.getRange() ?? [];
      // The object is replaced in one assignment after the load has ended, so a failed load leaves
      // the former settings in place. If two records have the same code, the later one wins;
      // without records the result is an empty object.
      root.SysSettings = Object.fromEntries(records.map((record) => [record.get("Code"), record.get("Value")]));
      return [];
    });
  }

  /** Takes the names of the simple lookups over from the configuration. */
  loadSysLookups(config: Answers): void {
    answer(config, () => {
      root.SysLookup = applicationConfigService().manifest?.SyncOptions?.SysLookupsImportConfig ?? [];
      return [];
    });
  }

  initializeSystemData(config: Answers): void {
    // The two loads run in sequence. The first gets a null callback and its own success, so the
    // caller hears of success only from the second, which receives the config unchanged; a failure
    // of the first goes straight to the caller.
    this.loadSysSettings({ ...config, callback: null, success: () => this.loadSysLookups(config) });
  }

  /** The value of a setting: the server's own before the first synchronization. */
  getSysSettingsValue(config: SettingConfig): void {
    if (this.isAppSynchronized()) {
      answer(config, () => [this.getSysSettingsValueByValueColumn(config.valueColumnName, config.code)]);
    } else if (webAppSettingsService().getBooleanValue("DisableODataSystemTablesAccess", false)) {
      this.getSysSettingValueByDataService(config);
    } else this.getSysSettingValueByOData(config);
  }

  getSysSettingValueByOData(config: SettingConfig): void {
    const { code, valueColumnName } = config;
    answer(config, async () => {
      let records: BaseModel[];
      try {
        // The unit's type is requested along with the value, because findValueForCurrentUser needs
        // it to tell a shared row from another user's.
        records = await dataUtils.load({
          proxy: Proxies.OData,
          isCancelable: false,
          modelName: SysSettingsValue.getName(),
          columns: ["SysSettings", "SysAdminUnit", "SysAdminUnit.SysAdminUnitTypeValue", valueColumnName],
          filters: Filter.create({ property: "SysSettings.Code", value: code }),
        });
      } catch (exception) {
        // The user may not read the table.
        if (exception instanceof ODataSecurityException) return [];
        // Other failures are thrown on, so that answer passes them to the caller as failures.
        throw exception;
      }
      const { value, record } = this.findValueForCurrentUser(records, valueColumnName);
      // False, 0 and an empty text are real values and are kept; null and undefined are returned
      // but not stored.
      if (value !== null && value !== undefined) {
        await this.keepSetting({ id: record?.get("SysSettings.Id"), code, valueColumnName, value });
      }
      return [value];
    });
  }

  getSysSettingValueByDataService(config: SettingConfig): void {
    const { code, valueColumnName } = config;
    answer(config, async () => {
      const data = await promised<unknown>((answers) => serverSettingsService().querySysSettings({ code, ...answers }));
      // A reply that is no plain object has neither id nor value, so nothing is stored and success
      // comes without a value.
      if (!isPlainObject(data)) return [];
      await this.keepSetting({ id: data.id, code, valueColumnName, value: data.value });
      return [data.value];
    });
  }

  /** Keeps a value of the server; who asked for it gets it in any case. */
  private keepSetting(setting: Omit<StoredSetting, keyof Answers>): Promise<void> {
    // Success, failure and cancellation all resolve the promise and nothing rejects it, so a
    // failed local write cannot turn the server's value into an error. Awaiting it still means
    // that the write has ended before the caller is answered.
    return new Promise((resolve) => {
      const done = () => resolve();
      this.updateSysSettingsValue({ ...setting, success: done, failure: done, cancelled: done });
    });
  }

  /** The user's own value, or else the first that belongs to no single user. */
  findValueForCurrentUser(
    records: readonly BaseModel[],
    valueColumnName: string,
  ): { value?: unknown; record?: BaseModel } {
    let found: { value?: unknown; record?: BaseModel } = {};
    for (const record of records) {
      const value = record.get(valueColumnName);
      // The user's own row ends the search wherever it stands, even if its value is null.
      if (compareGuids(record.get("SysAdminUnit.Id"), currentUserInfo.userId)) return { value, record };
      const isShared = record.get("SysAdminUnit.SysAdminUnitTypeValue") !== SysAdminUnitType.User;
      // Checks the record and not the value, so a first shared row with null still holds its
      // place. For rows of another user (true), a role (false) and everyone (true), the result is
      // false. With no match the object stays empty.
      if (isShared && !found.record) found = { value, record };
    }
    return found;
  }

  updateSysSettingsValue(config: StoredSetting): void {
    const { id, code, valueColumnName, value } = config;
    answer(config, async () => {
      const [present] = await dataUtils.load({
        proxy: Proxies.SQLite,
        modelName: "SysMobileSettings",
        columns: ["Code", "Value"],
        filters: Filter.create({ property: "Code", value: code }),
        isCancelable: false,
        autoDestroy: true,
      });
      // An unknown column has no type, and then the comparison below is skipped and the value is
      // written.
      const type = SysSettingsValue.ColumnConfigs.get(valueColumnName)?.columnType;
      const isSame = present && type !== undefined && value !== undefined;
      // The table keeps texts, so the stored one is converted before comparing: "true" becomes
      // true and equals the server's true, and the write is saved.
      if (isSame && systemSettings.convertValueByType(present.get("Value"), type) === value) return [];
      const record = present ?? SysMobileSettings.create({ Id: id, Code: code });
      // Null and undefined are stored as null, since String would turn them into the words "null"
      // and "undefined". False becomes "false".
      record.set("Value", value === null || value === undefined ? null : String(value));
      await promised((answers) => record.save({ ...answers, queryConfig: settingsQuery(), isCancelable: false }));
      return [];
    });
  }

  /** Wipes all that the device keeps for the signed-in user. */
  clearApplicationData(config: Answers): void {
    answer(config, async () => {
      await wipe();
      return [];
    });
  }

  /** Asks the phone to end the application, which only Android allows. */
  exitApplication(): void {
    // The call is not waited for and its failure is swallowed, as no caller is told how it ended.
    if (system.name === "Android") callWebView("QVApplication", "exit").catch(() => {});
  }
}

export const applicationUtils = singleton(ApplicationUtils, "Quovane.ApplicationUtils");
