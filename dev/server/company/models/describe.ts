import type { Captions, Column, Model } from "../../store/model";

/** A text in English, German, Hebrew and Ukrainian: "Name | Name | שם | Назва". */
export type Words = `${string} | ${string} | ${string} | ${string}`;

export function captions(words: Words): Captions {
  const [english = "", german = "", hebrew = "", ukrainian = ""] = words.split(" | ");
  return { "en-GB": english, "de-DE": german, "he-IL": hebrew, "uk-UA": ukrainian };
}

type More = Omit<Partial<Column>, "name" | "type" | "caption">;
type Described = Omit<Column, "name">;

export const required: More = { isRequired: true };

const ofType =
  (type: Column["type"]) =>
  (words?: Words, more?: More): Described => ({ type, ...(words && { caption: captions(words) }), ...more });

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
export const to = (referenceSchemaName: string, words?: Words, more?: More): Described => ({
  ...ofType("lookup")(words, more),
  referenceSchemaName,
  isIndexed: true,
});

export const model = (
  name: string,
  words: Words,
  columns: Readonly<Record<string, Described>>,
  { display = "Name", ...more }: { display?: string | undefined } & Omit<Partial<Model>, "name" | "caption"> = {},
): Model => ({
  name,
  caption: captions(words),
  ...(display in columns && { primaryDisplayColumnName: display }),
  ...more,
  columns: Object.entries(columns).map(([column, described]) => ({ name: column, ...described })),
});
