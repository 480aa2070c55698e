import type { Exception } from "#core/failures/exception";
import { GUID_EMPTY } from "#core/values/guid";
import type { BaseModel, BaseModelClass } from "#data/models/baseModel";
import type { ColumnConfig } from "#data/models/columns";
import { isRecord } from "#data/models/converters";
import { modelUtils } from "#data/models/modelUtils";
import type { DataOperation } from "#data/proxies/dataOperation";
import { QueryConfig } from "#data/queries/queryConfig";
import { promised } from "#toolkit/answer";
import { isEmpty } from "#toolkit/objects";

/** What the model says of a column, also where the lookups on its path are empty. */
export function columnAt(record: BaseModel, path: string): ColumnConfig | undefined {
  return modelUtils.getColumnConfig(record.self, path).column;
}

/** The model to which a lookup column refers. */
export function lookupModelAt(record: BaseModel, column: string): BaseModelClass | undefined {
  const modelName = columnAt(record, column)?.modelName;
  return modelName ? modelUtils.getClass(modelName) : undefined;
}

/** The identifier in place of a lookup's record; other values as they are. */
export function plainValue(value: unknown): unknown {
  return isRecord(value) ? value.getPrimaryColumnValue() : value;
}

/** Whether a column holds nothing; a stored lookup may also refer to the record that stands for none. */
export function isNone(value: unknown): boolean {
  const plain = plainValue(value);
  return isEmpty(plain) || plain === GUID_EMPTY;
}

/** Reads columns of the record to which a lookup refers; none where there is no such record. */
export function readLookup(record: BaseModel, column: string, columns: string[]): Promise<BaseModel | undefined> {
  const model = lookupModelAt(record, column);
  return promised((answers) =>
    model?.load(plainValue(record.get(column)), {
      ...answers,
      queryConfig: QueryConfig.create({ modelName: model.getName(), columns }),
      purpose: "offer",
      isCancelable: true,
      failure: (_: unknown, operation: DataOperation) => answers.failure(operation.getError() as Exception),
    }),
  );
}
