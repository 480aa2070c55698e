import type { ColumnType, ModelColumnDefaultValueType } from "#core/vocabulary/enums";
import type { KeyedCollection } from "#toolkit/collections/keyedCollection";

/** The default of a column: a constant as text, the code of a system setting, or the name of a value macro. */
export interface DefaultValueConfig {
  type?: ModelColumnDefaultValueType | null;
  value?: string | null;
}

export interface ColumnConfig {
  columnType: ColumnType;
  /** The model to which a lookup column refers. */
  modelName?: string | null;
  defValue?: DefaultValueConfig | null;
  isValueCloneable?: boolean;
  isRequired?: boolean;
  caption?: string | null;
}

export type ColumnConfigs = KeyedCollection<ColumnConfig>;
