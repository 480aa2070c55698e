/** The kinds of items that make up the application's structure: system scripts, models and modules. */
export const sections = ["sys", "models", "sourcecode"] as const;
export type Section = (typeof sections)[number];

/** A page without a module of its own: the client writes one for its model. */
export interface GeneratedPage {
  autogenerate: true;
  modelName: string;
  pageType: string;
  /** The item's name, once it was found to be new. */
  name?: string;
}

/** By which an item is known to have changed: compared whole, by the moment of its last change, or not at all. */
export type Mark = unknown[] | { modifiedOn?: unknown } | GeneratedPage;
export type Marks = Partial<Record<Section, Record<string, Mark>>>;

/** The table of contents of the application's structure, as the server writes it and each revision keeps it. */
export interface AppMetadata {
  version?: unknown;
  sys: string[];
  models: string[];
  sourcecode: string[];
  attachedMetadata?: Marks;
  /** Models in the order in which new records are sent, and the groups of those that refer to one another. */
  modelTopologicalOrder?: string[];
  modelLoops?: string[][];
}

export interface Changes {
  new: (string | GeneratedPage)[];
  modified: string[];
  unchanged: string[];
}
export type Difference = Record<Section, Changes>;

export function isGeneratedPage(value: unknown): value is GeneratedPage {
  return typeof value === "object" && value !== null && (value as { autogenerate?: unknown }).autogenerate === true;
}
