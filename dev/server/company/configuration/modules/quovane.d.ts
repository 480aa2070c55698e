/** What configuration modules find in the page that runs them. */
declare const Quovane: {
  readonly sdk: Sdk;
  readonly define: Operation;
  readonly DataUtils: Readonly<Record<"loadRecords", Operation>>;
  readonly SyncUtils: Readonly<Record<"addSyncModule", Operation>>;
  // biome-ignore lint/suspicious/noExplicitAny: enumerations and classes
  [name: string]: any;
};
declare const LocalizableStrings: Record<string, string>;

type Sdk = {
  readonly [Part in keyof typeof import("../sdk").sdk]: Readonly<
    Record<typeof import("../sdk").sdk[Part][number], Operation>
  >;
};

// biome-ignore lint/suspicious/noExplicitAny: what operations answer
type Operation = (...given: Given[]) => any;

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
