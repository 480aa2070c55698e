/** What configuration modules find in the page that runs them. */
declare const Quovane: {
  /**
   * The members named here are checked by type. Whatever else is read from Quovane falls to the
   * index signature below and is any, so a misspelt class or enumeration compiles and fails only
   * when it runs.
   */
  readonly sdk: Sdk;
  readonly define: Operation;
  readonly DataUtils: Readonly<Record<"load" | "loadRecords" | "mergeQueryFilters", Operation>>;
  readonly SyncUtils: Readonly<Record<"addSyncModule", Operation>>;
  // biome-ignore lint/suspicious/noExplicitAny: enumerations and classes
  [name: string]: any;
};
/**
 * A key without a text has the type string as well, though reading it gives undefined.
 */
declare const LocalizableStrings: Record<string, string>;

/**
 * These types are taken from the implementing modules by typeof import, which loads nothing at run
 * time. A changed signature there is checked at once in the configuration modules.
 */
interface Sdk {
  readonly RecordPage: typeof import("#sdk/recordPage").recordPage;
  readonly GridPage: typeof import("#sdk/gridPage").gridPage;
  readonly LookupGridPage: typeof import("#sdk/gridPage").lookupGridPage;
  readonly Details: typeof import("#sdk/details").details;
  readonly Actions: typeof import("#sdk/actions").actions;
  readonly Module: typeof import("#sdk/section").section;
  readonly Model: typeof import("#sdk/behaviour").behaviour;
  readonly Application: typeof import("#sdk/menus").menus;
  readonly GridPageMetadataApplier: typeof import("#sdk/designer/gridPageMetadataApplier").GridPageMetadataApplier;
  readonly RecordPageMetadataApplier: typeof import("#sdk/designer/recordPageMetadataApplier").RecordPageMetadataApplier;
  readonly ActionsMetadataApplier: typeof import("#sdk/designer/actionsMetadataApplier").ActionsMetadataApplier;
}

// biome-ignore lint/suspicious/noExplicitAny: what operations answer
type Operation = (...given: Given[]) => any;

/**
 * Lists and objects may nest to any depth, because the type refers to itself.
 */
type Given =
  | string
  | number
  | boolean
  | null
  | undefined
  | RegExp
  | Given[]
  | { [name: string]: Given }
  // biome-ignore lint/suspicious/noExplicitAny: callbacks get anything
  | ((this: any, ...given: any[]) => any);
