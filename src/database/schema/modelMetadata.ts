import {
  type ColumnType,
  ColumnTypes,
  type ModelColumnDefaultValueType,
  ModelColumnDefaultValueTypes,
  valueNamed,
} from "#core/vocabulary/enums";
import { Base, type ConfigOf } from "#toolkit/classes/base";
import { option, options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";

/** A column as the server's description of its model has it; types may be given by name. */
@published("Quovane.Metadata.ModelColumnMetadata")
export class ModelColumnMetadata extends options(Base, {
  name: "",
  uid: option<string | null>(null),
  type: option<ColumnType | null, ColumnType | string | null>(null),
  isIndexed: false,
  /** For a lookup: the model it refers to, and that model's primary column. */
  referenceSchemaName: option<string | null>(null),
  referenceColumnName: option<string | null>(null),
  /** For a lookup: the record goes with the one it refers to. */
  cascade: false,
  defaultValue: option<unknown>(null),
  defaultValueType: option<ModelColumnDefaultValueType | null, string | null>(null),
  isValueCloneable: true,
  isRequired: false,
  caption: option<string | null>(null),
}) {
  applyType(type: ColumnType | string | null): ColumnType | null {
    return typeof type === "string" ? (valueNamed(ColumnTypes, type) ?? null) : type;
  }

  applyDefaultValueType(type: string | null): ModelColumnDefaultValueType | null {
    return valueNamed(ModelColumnDefaultValueTypes, type) ?? null;
  }
}

/** A model as the server describes it: from this its table is made. */
@published("Quovane.Metadata.ModelMetadata")
export class ModelMetadata extends options(Base, {
  name: "",
  uid: option<string | null>(null),
  primaryColumnName: option<string | null>(null),
  primaryDisplayColumnName: option<string | null>(null),
  primaryImageColumnName: option<string | null>(null),
  /** The model has no table. */
  isVirtual: option<boolean, unknown>(false),
  useRecordDeactivation: option<boolean | null>(null),
  caption: option<string | null>(null),
  columns: option<ModelColumnMetadata[], (ModelColumnMetadata | ConfigOf<ModelColumnMetadata>)[]>([]),
}) {
  applyIsVirtual(isVirtual: unknown): boolean {
    return Boolean(isVirtual);
  }

  applyColumns(columns: (ModelColumnMetadata | ConfigOf<ModelColumnMetadata>)[] | null): ModelColumnMetadata[] {
    return (columns ?? []).map((column) =>
      column instanceof ModelColumnMetadata ? column : ModelColumnMetadata.create(column),
    );
  }

  findColumnByName(name: string): ModelColumnMetadata | undefined {
    return this.columns.find((column) => column.name === name);
  }
}
