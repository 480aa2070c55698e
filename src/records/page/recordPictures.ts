import type { BaseModel, BaseModelClass } from "#data/models/baseModel";
import { isRecord } from "#data/models/converters";
import { modelUtils } from "#data/models/modelUtils";
import { QueryConfig } from "#data/queries/queryConfig";
import { recordPage } from "#sdk/recordPage";
import type { ImageSettings } from "#structure/pageSettings";

/** The column of a picture's record that the user sees where no picture can be shown. */
const columnsOf = ({ imageDataColumnName, imageDisplayColumnName }: ImageSettings) =>
  [imageDataColumnName, imageDisplayColumnName].filter((name) => name !== undefined);

/** Gives a record another picture, as a new record of its own to which it refers, or none. */
export function setPicture(record: BaseModel, value: unknown): void {
  const config = recordPage.getImageConfig(record.modelName);
  if (!config) return;
  const modelName = record.self.ColumnConfigs.get(config.column)?.modelName;
  const model = modelName && modelUtils.getClass(modelName);
  record.set(config.column, value && model ? createPicture(model, config, value) : null);
}

function createPicture(model: BaseModelClass, config: ImageSettings, value: unknown): BaseModel {
  const picture = model.create() as BaseModel;
  picture.set(config.imageDataColumnName, value);
  if (config.imageDisplayColumnName) picture.set(config.imageDisplayColumnName, picture.getPrimaryColumnValue());
  return picture;
}

/** The record's picture and what to write of it, unless that is done already. */
export function findUnsavedPicture(record: BaseModel): { picture: BaseModel; queryConfig: QueryConfig } | null {
  const config = recordPage.getImageConfig(record.modelName);
  const picture = config && record.isModified(config.column) && record.get(config.column);
  if (!config || !isRecord(picture) || !((picture as BaseModel).phantom || (picture as BaseModel).dirty)) return null;
  const queryConfig = QueryConfig.create({ modelName: (picture as BaseModel).modelName, columns: columnsOf(config) });
  return { picture: picture as BaseModel, queryConfig };
}
