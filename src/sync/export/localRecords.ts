import { Proxies } from "#core/vocabulary/enums";
import { Filter } from "#data/filters/filter";
import type { BaseModel } from "#data/models/baseModel";
import { QueryConfig } from "#data/queries/queryConfig";
import { classOf } from "#database/sql/models";
import { isSilence, promised } from "#toolkit/answer";
import { eraseUnneeded } from "../changeLog/erasing";
import { neededRecordsSql } from "../changeLog/neededRecords";

/** A record of which no more is known than its identifier. */
export function recordWith(modelName: string, id: string): BaseModel {
  const model = classOf(modelName);
  return model.create({ [model.PrimaryColumnName ?? "Id"]: id }) as BaseModel;
}

/** Erases records here and nowhere else, but for those of which something waits for the server. What fails is left as it is. */
export async function eraseHere(modelName: string, ids: Iterable<string>): Promise<void> {
  const needed = await neededRecordsSql(modelName);
  for (const id of ids) await passOver(eraseUnneeded(modelName, id, needed));
}

/** Takes a reference out of a record here and nowhere else, unless it refers to something else by now. */
export function clearHere(modelName: string, id: string, column: string, value: string): Promise<void> {
  const record = recordWith(modelName, id);
  record.setProxy(Proxies.SQLite);
  record.phantom = false;
  record.set(column, null);
  record.markModified(column);
  const settings = { isLogged: false, autoSetProxy: false, suspendModelEvents: true };
  const queryConfig = QueryConfig.create({ modelName, columns: [column], ...settings });
  const filters = Filter.create({ property: column, value });
  return passOver(promised((answers) => record.save({ queryConfig, filters, isCancelable: false, ...answers })));
}

const passOver = (work: Promise<unknown>): Promise<void> =>
  work.then(
    () => {},
    (error) => {
      if (isSilence(error)) throw error;
    },
  );
