import { Exception } from "#core/failures/exceptions";
import type { SecretName } from "#core/services/secretStore";
import { stringUtils } from "#core/texts/stringUtils";
import { text } from "#core/texts/texts";
import { currentUserInfo } from "#core/user/currentUserInfo";
import { constants } from "#core/vocabulary/constants";
import { QueryConflictResolutionStrategies, SystemColumnName } from "#core/vocabulary/enums";
import type { WriteConfig } from "#data/models/savedRecord";
import { systemModels } from "#data/models/systemModels";
import type { RecordNamed } from "#data/models/typedRecords";
import { QueryConfig } from "#data/queries/queryConfig";
import { type Answers, answer, promised, run } from "#toolkit/answer";
import { Base } from "#toolkit/classes/base";
import { singleton } from "#toolkit/classes/publish";
import { SqlProxy } from "../proxy/sqlProxy";
import { runSqls } from "../runSqls";
import { InsertBuilder } from "../sql/insertBuilder";
import { UpdateBuilder } from "../sql/updateBuilder";
import { SysLogManager } from "../usage/sysLogManager";
import { secretNames, secretStore } from "./secrets";

export type SettingsRow = RecordNamed<"SysMobileApplicationSettings">;
type Values = Record<string, unknown>;

export interface SaveSettingsConfig extends Answers<[SettingsRow]> {
  /** Values by column; the first letter of a name may have either case. */
  data: Values;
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
  load(config: Answers<[SettingsRow | null]>): void {
    answer(config, async () => {
      const record = await this.loadRow();
      const isStart = !this.isStartOver;
      this.isStartOver = true;
      if (!record && isStart) await secretStore.clear();
      return [record];
    });
  }

  private async loadRow(): Promise<SettingsRow | null> {
    const queryConfig = this.getQueryConfig();
    queryConfig.columns = this.model.getColumnNames();
    queryConfig.removeColumns("CreatedBy", "ModifiedBy");
    const record = await promised<SettingsRow | undefined>(({ success, failure, cancelled }) =>
      this.model.load(this.sysSettingsRecordId, {
        queryConfig,
        isCancelable: false,
        disableLog: true,
        success,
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
  private async moveSecrets(record: SettingsRow): Promise<void> {
    const moved: SecretName[] = [];
    for (const name of secretNames) {
      const value = record.get(name);
      if (!value || !(await secretStore.takeOver(name, value))) continue;
      record.set(name, null);
      moved.push(name);
    }
    if (moved.length === 0) return;
    const emptied = this.createRecord();
    for (const name of moved) emptied.markModified(name);
    const queryConfig = this.getQueryConfig();
    queryConfig.updateSysColumns = false;
    await promised((answers) =>
      emptied.save({ ...(answers as WriteConfig), queryConfig, isCancelable: false, disableLog: true }),
    );
  }

  private createRecord(values: Values = {}): SettingsRow {
    const record = this.model.create({ ...values, Id: this.sysSettingsRecordId });
    record.commit();
    return record;
  }

  /**
   * Writes the columns given, each even when its value is the same; of the whole image of `CurrentUserInfo` those that were
   * changed here, since other pages hold the same row.
   */
  save(config: SaveSettingsConfig): void {
    const { scope } = config;
    const values = this.readColumns(config.data);
    const { columns, end } = currentUserInfo.beginSave(values);
    const success = (record: SettingsRow) => {
      end(true);
      run(config.success, scope, [record]);
    };
    const failure = (exception: Exception) => {
      end(false);
      this.callFailureExceptionOnSave(config.failure, scope, exception);
    };
    const cancelled = () => {
      end(false);
      run(config.cancelled, scope, []);
    };
    // The last save has the last word.
    const save = this.saves.then(() => this.saveData(config.data, values, columns));
    this.saves = save.catch(() => undefined);
    answer({ ...config, success, failure, cancelled }, async () => [await save]);
  }

  private async saveData(data: Values, values: Values, changed: readonly string[]): Promise<SettingsRow> {
    await this.loadRow();
    const columns = [...changed];
    for (const [key, value] of Object.entries(data)) {
      const name = stringUtils.capitalize(key);
      if (!isSecret(name)) continue;
      await secretStore.write(name, value as string | null);
      // The column of a password is emptied: an old row may hold an earlier one.
      columns.push(name);
    }
    const record = this.createRecord(values);
    for (const name of columns) record.markModified(name);
    const sqls = this.buildSqls(record, columns);
    const saving = runSqls(sqls, { disableLog: true });
    this.writeLog(data);
    await saving;
    return record;
  }

  /** What was given for columns of the row, but for the passwords. */
  private readColumns(data: Values): Values {
    const { model } = this;
    const isOpen = (name: string) => model.hasColumn(name) && name !== model.PrimaryColumnName && !isSecret(name);
    const given = Object.entries(data).map(([key, value]) => [stringUtils.capitalize(key), value] as const);
    return Object.fromEntries(given.filter(([name]) => isOpen(name)));
  }

  /** Makes the row where it is missing, and changes the columns: in one transaction, since another page may make it, too. */
  private buildSqls(record: SettingsRow, columns: readonly string[]): string[] {
    const { model } = this;
    const insert = this.getQueryConfig();
    insert.columns = model.getColumnNames();
    insert.insertConflictResolutionStrategy = QueryConflictResolutionStrategies.Ignore;
    SqlProxy.create().updateSysColumns(insert.columns, record, true);
    const sqls = [InsertBuilder.build({ model, queryConfig: insert, record })];
    if (columns.length === 0) return sqls;
    const update = this.getQueryConfig();
    update.columns = [...columns, SystemColumnName.ModifiedBy, SystemColumnName.ModifiedOn];
    const filter = model.createPrimaryColumnFilter(this.sysSettingsRecordId);
    return [...sqls, UpdateBuilder.build({ model, queryConfig: update, record, filter })];
  }

  private writeLog(data: Values): void {
    const open = Object.entries(data).filter(([key]) => !isSecret(stringUtils.capitalize(key)));
    const message = `${this.settingsModelName} save: ${JSON.stringify(Object.fromEntries(open), null, "\t")}`;
    SysLogManager.write({ message, scope: this });
  }

  /** Erases the row and the passwords. */
  clear(config: Answers): void {
    answer(config, async () => {
      await promised((answers) =>
        this.createRecord().erase({ ...(answers as WriteConfig), queryConfig: this.getQueryConfig() }),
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
