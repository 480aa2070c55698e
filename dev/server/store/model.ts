export type ColumnType =
  "string" | "number" | "decimal" | "bool" | "guid" | "lookup" | "date" | "time" | "datetime" | "image" | "binary";

/** A text by culture; "en-GB" is the one that every other falls back to. */
export type Captions = { readonly "en-GB": string } & Readonly<Record<string, string>>;

/** A column, in the words in which the server describes it to clients. */
export interface Column {
  readonly name: string;
  readonly type: ColumnType;
  readonly caption?: Captions;
  readonly isRequired?: boolean;
  /** The model to which a lookup refers. */
  readonly referenceSchemaName?: string;
  /** The rows that refer to a record go with it; otherwise they forbid its delete. */
  readonly cascade?: boolean;
  readonly isIndexed?: boolean;
  /** Users read its texts in their own language. */
  readonly isTranslated?: boolean;
  /** No two rows have the same value. */
  readonly isUnique?: boolean;
  readonly defaultValue?: string;
  readonly defaultValueType?: "None" | "SystemValue" | "Const" | "Settings";
  readonly isValueCloneable?: boolean;
}

/**
 * A kind of record: its table in the store, its entity set, and what clients are told of it. `Id`, `CreatedOn`, `CreatedBy`,
 * `ModifiedOn`, `ModifiedBy` and, with record deactivation, `RecordInactive` are added to the columns of each.
 */
export interface Model {
  readonly name: string;
  readonly caption: Captions;
  /** What clients know `Id` by. */
  readonly primaryColumnName?: string;
  readonly primaryDisplayColumnName?: string;
  readonly primaryImageColumnName?: string;
  readonly isVirtual?: boolean;
  readonly useRecordDeactivation?: boolean;
  readonly columns: readonly Column[];
}

/**
 * A stored value: GUIDs in lower case, null for an empty lookup, decimals as text, dates "2026-05-01", times "10:30:00",
 * date-times as UTC with milliseconds, "2026-05-01T07:00:00.000Z".
 */
export type Value = string | number | boolean | Uint8Array | null;

/** A record with its `Id`; columns that are left out are empty, or stamped by the store. */
export type Row = { readonly Id: string } & Readonly<Record<string, Value>>;
