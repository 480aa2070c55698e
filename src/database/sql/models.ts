import { InvalidParameterException } from "#core/failures/exceptions";
import type { BaseModelClass } from "#data/models/baseModel";
import type { ColumnConfig } from "#data/models/columns";
import { modelUtils, primaryColumnOf } from "#data/models/modelUtils";
import { encodeName } from "./names";

/** The model class of that name. Names without one never get into a statement. */
export function classOf(modelName: string | null | undefined): BaseModelClass {
  const model = modelName ? modelUtils.getClass(modelName) : undefined;
  if (!model) throw InvalidParameterException.create({ parameter: String(modelName) });
  return model;
}

/** The primary column of a model, as statements write it. */
export const keySql = (modelName: string) => encodeName(primaryColumnOf(modelName));

/** The configuration of a model's own column. The same holds for names of columns. */
export function columnOf(model: BaseModelClass, name: string): ColumnConfig {
  const column = model.ColumnConfigs.get(name);
  if (!column) throw unknownColumn(model, name);
  return column;
}

export function unknownColumn(model: BaseModelClass, path: string): object {
  return InvalidParameterException.create({ parameter: `${model.getName()}.${path}` });
}
