import { Filter } from "#data/filters/filter";
import type { BaseModel } from "#data/models/baseModel";
import { systemModels } from "#data/models/systemModels";
import { QueryConfig } from "#data/queries/queryConfig";
import { dataUtils } from "#data/utilities/dataUtils";
import { isSilence, promised } from "#toolkit/answer";
import { Base } from "#toolkit/classes/base";
import { singleton } from "#toolkit/classes/publish";
import { runSql } from "../runSqls";
import { sqlValues } from "../sql/literals";

const { SysMobileData } = systemModels;

/** Small values of the installation, by keys; they outlive the script context, and go when the user signs out. */
class SystemData extends Base {
  /** Answers nothing for a missing key, and when the value can't be read. Whoever reads the server's dates asks each time. */
  async getValue(key: string): Promise<string | undefined> {
    const name = sqlValues.encodeString(key, true);
    const sql = `SELECT [Value] FROM [${SysMobileData.getName()}] WHERE [Key] = ${name}`;
    const result = await runSql(sql, { disableLog: true }).catch((error) => {
      if (isSilence(error)) throw error;
      return undefined;
    });
    return result?.rows.length ? result.rows.item(0)["Value"] : undefined;
  }

  async setValue(key: string, value: unknown): Promise<void> {
    const row = (await this.readRow(key)) ?? (SysMobileData.create({ Key: key }) as BaseModel);
    row.set("Value", value);
    const queryConfig = QueryConfig.create({
      ...{ modelName: SysMobileData.getName(), isLogged: false, updateSysColumns: false },
    });
    await promised((answers) => row.save({ queryConfig, isCancelable: false, disableLog: true, ...answers }));
  }

  private async readRow(key: string): Promise<BaseModel | undefined> {
    const filters = Filter.create({ property: "Key", value: key });
    const [row] = await dataUtils.load({ modelName: SysMobileData.getName(), filters, isCancelable: false });
    return row;
  }
}

export const systemData = singleton(SystemData, "Quovane.core.SystemData", { also: ["Quovane.SystemData"] });
