/*
 * Turns short calls into full descriptions of models. The column helpers give objects without a
 * name. `model` adds the name from the key, so the order of keys becomes the order of columns.
 */
import type { Column, Model } from "../../store/model";
import { captions, type Word } from "../../words";

type More = Omit<Partial<Column>, "name" | "type" | "caption">;
type Described = Omit<Column, "name">;

export const required: More = { isRequired: true };
/** The name in a small table from which people choose, each in their own language. */
export const choice: Described = { type: "string", caption: captions("Name"), isRequired: true, isTranslated: true };

/**
 * `more` comes last, so what it sets wins. Without a word the column has no `caption` key at all.
 */
const ofType =
  (type: Column["type"]) =>
  (word?: Word, more?: More): Described => ({ type, ...(word && { caption: captions(word) }), ...more });

export const text = ofType("string");
export const number = ofType("number");
export const decimal = ofType("decimal");
export const bool = ofType("bool");
export const guid = ofType("guid");
export const date = ofType("date");
export const time = ofType("time");
export const datetime = ofType("datetime");
export const image = ofType("image");
export const binary = ofType("binary");

/** A lookup of records of that model. */
export const to = (referenceSchemaName: string, word?: Word, more?: More): Described => ({
  ...ofType("lookup")(word, more),
  referenceSchemaName,
  isIndexed: true,
});

/**
 * A display column that is not among the columns is left out without an error, so a model without
 * `Name` simply gets none from here.
 */
export const model = (
  name: string,
  word: Word,
  columns: Readonly<Record<string, Described>>,
  { display = "Name", ...more }: { display?: string | undefined } & Omit<Partial<Model>, "name" | "caption"> = {},
): Model => ({
  name,
  caption: captions(word),
  ...(display in columns && { primaryDisplayColumnName: display }),
  ...more,
  columns: Object.entries(columns).map(([column, described]) => ({ name: column, ...described })),
});
