import { Exception } from "#core/failures/exceptions";
import type { SecretName } from "#core/services/secretStore";
import { stringUtils } from "#core/texts/stringUtils";
import { text } from "#core/texts/texts";
import { constants } from "#core/vocabulary/constants";
import type { BaseModel } from "#data/models/baseModel";
import type { WriteConfig } from "#data/models/savedRecord";
import { systemModels } from "#data/models/systemModels";
import { QueryConfig } from "#data/queries/queryConfig";
import { type Answers, answer, promised, run } from "#toolkit/answer";
import { Base } from "#toolkit/classes/base";
import { singleton } from "#toolkit/classes/publish";
import { SysLogManager } from "../usage/sysLogManager";
import { secretNames, secretStore } from "./secrets";

export interface SaveSettingsConfig extends Answers<[BaseModel]> {
  /** Values by column; the first letter of a name may have either case. */
  data: Record<string, unknown>;
}

const isSecret = (column: string): column is SecretName => (secretNames as readonly string[]).includes(column);

/**
 * The one row in which the application remembers its server, its user and the state of the installation. The passwords
 * that belong to it are kept apart, under the device's protected keys.
 */
class MobileSettingsManager extends Base {
  readonly sysSettingsRecordId = constants.SysSettingsRecordId;
  readonly settingsModelName = "SysMobileApplicationSettings";
  private readonly model = systemModels.SysMobileApplicationSettings;
  private isStartOver = false;
  private saves: Promise<unknown> = Promise.resolve();

  getQueryConfig(): QueryConfig {
    return QueryConfig.create({ modelName: this.settingsModelName, isLogged: false });
  }

  /**
   * Answers the row with its passwords, or nothing when there is none. The first load of a script context that succeeds
   * reads the stored settings at start-up: passwords that then have no row belong to nobody any more.
   */
  load(config: Answers<[BaseModel | null]>): void {
    answer(config, async () => {
      const record = await this.loadRow();
      const isStart = !this.isStartOver;
      this.isStartOver = true;
      if (!record && isStart) await secretStore.clear();
      return [record];
    });
  }

  private async loadRow(): Promise<BaseModel | null> {
    const queryConfig = this.getQueryConfig();
    queryConfig.columns = this.model.getColumnNames();
    queryConfig.removeColumns("CreatedBy", "ModifiedBy");
    const record = await promised<BaseModel | undefined>(({ success, failure, cancelled }) =>
      this.model.load(this.sysSettingsRecordId, {
        queryConfig,
        isCancelable: false,
        disableLog: true,
        success: (found) => success(found as BaseModel | undefined),
        failure: (_none, operation) => failure(operation.getError()),
        cancelled,
      }),
    );
    if (!record) return null;
    await this.moveSecrets(record);
    for (const name of secretNames) if (!record.get(name)) record.set(name, await secretStore.read(name));
    record.commit();
    return record;
  }

  /** Earlier versions kept the passwords in the row. One whose key can't be written stays there until it can. */
  private async moveSecrets(record: BaseModel): Promise<void> {
    const moved: SecretName[] = [];
    for (const name of secretNames) {
      const value = record.get(name);
      if (!value || !(await secretStore.takeOver(name, String(value)))) continue;
      record.set(name, null);
      moved.push(name);
    }
    if (moved.length === 0) return;
    const emptied = this.createRecord(true);
    for (const name of moved) emptied.markModified(name);
    const queryConfig = this.getQueryConfig();
    queryConfig.updateSysColumns = false;
    await this.saveRecord(emptied, queryConfig);
  }

  private createRecord(exists: boolean): BaseModel {
    const record = this.model.create({ Id: this.sysSettingsRecordId }) as BaseModel;
    if (exists) record.commit();
    return record;
  }

  private saveRecord(record: BaseModel, queryConfig: QueryConfig): Promise<unknown> {
    return promised((answers) =>
      record.save({ ...(answers as WriteConfig), queryConfig, isCancelable: false, disableLog: true }),
    );
  }

  /** Writes the columns given, each even when its value is the same; the row is made when there is none. */
  save(config: SaveSettingsConfig): void {
    const { data, scope } = config;
    const failure = (exception: Exception) => this.callFailureExceptionOnSave(config.failure, scope, exception);
    // Two saves at once would both find no row, and both make it.
    const save = this.saves.then(() => this.saveData(data));
    this.saves = save.catch(() => undefined);
    answer({ ...config, failure }, async () => [await save]);
  }

  private async saveData(data: Record<string, unknown>): Promise<BaseModel> {
    const record = this.createRecord((await this.loadRow()) !== null);
    for (const [key, value] of Object.entries(data)) {
      const column = stringUtils.capitalize(key);
      if (!this.model.hasColumn(column) || column === this.model.PrimaryColumnName) continue;
      if (isSecret(column)) await secretStore.write(column, value as string | null);
      else record.set(column, value);
      // The column of a password stays empty: an old row may hold an earlier one.
      record.markModified(column);
    }
    const saving = this.saveRecord(record, this.getQueryConfig());
    this.writeLog(data);
    await saving;
    return record;
  }

  private writeLog(data: Record<string, unknown>): void {
    const open = Object.entries(data).filter(([key]) => !isSecret(stringUtils.capitalize(key)));
    const message = `${this.settingsModelName} save: ${JSON.stringify(Object.fromEntries(open), null, "\t")}`;
    SysLogManager.write({ message, scope: this });
  }

  /** Erases the row and the passwords. */
  clear(config: Answers): void {
    answer(config, async () => {
      await promised((answers) =>
        this.createRecord(true).erase({ ...(answers as WriteConfig), queryConfig: this.getQueryConfig() }),
      );
      await secretStore.clear();
      return [];
    });
  }

  callFailureExceptionOnSave(failure: Answers["failure"], scope: unknown, innerException: Exception): void {
    const message = text("Sys.Exception.SettingsSaveException");
    run(failure, scope, [Exception.create({ message, innerException })]);
  }
}

export const mobileSettingsManager = singleton(MobileSettingsManager, "Quovane.MobileSettingsManager");
