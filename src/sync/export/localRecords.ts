import { FilterFunctions, FilterOperations, Proxies } from "#core/vocabulary/enums";
import { Filter } from "#data/filters/filter";
import type { BaseModel } from "#data/models/baseModel";
import { QueryConfig } from "#data/queries/queryConfig";
import { classOf } from "#database/sql/models";
import { isSilence, promised } from "#toolkit/answer";
import { cascadesOf } from "../changeLog/restoring";

/** A record of which no more is known than its identifier. */
export function recordWith(modelName: string, id: string): BaseModel {
  const model = classOf(modelName);
  return model.create({ [model.PrimaryColumnName ?? "Id"]: id }) as BaseModel;
}

/** Erases a record here and nowhere else, if the filters allow it. What fails is left as it is. */
export function eraseHere(modelName: string, id: string, filters?: Filter): Promise<void> {
  const record = recordWith(modelName, id);
  record.setProxy(Proxies.SQLite);
  const queryConfig = QueryConfig.create({ modelName, isLogged: false, autoSetProxy: false });
  return passOver(promised((answers) => record.erase({ queryConfig, filters, isCancelable: false, ...answers })));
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

/** Erases records that the server has, but for those of which something waits for it: they or what would go along with them. */
export async function clearDelivered(modelName: string, ids: Iterable<string>): Promise<void> {
  const waiting = { modelName: "SysMobileLog", queryConfig: QueryConfig.create({ columns: ["RecordId"] }) };
  const without = (modelName: string, assocProperty: string, more: object = {}) =>
    Filter.create({ operation: FilterOperations.Any, modelName, assocProperty, isNot: true, ...more });
  const details = (await cascadesOf(modelName, ({ isVirtual }) => !isVirtual)).map(({ modelName, path }) =>
    without(modelName, path, { property: "Id", funcType: FilterFunctions.In, funcArgs: [waiting] }),
  );
  const filters = Filter.group([without("SysMobileLog", "RecordId"), ...details]);
  for (const id of ids) await eraseHere(modelName, id, filters);
}

const passOver = (work: Promise<unknown>): Promise<void> =>
  work.then(
    () => {},
    (error) => {
      if (isSilence(error)) throw error;
    },
  );
