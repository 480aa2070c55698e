import english from "../../../resources/texts/en-GB.added.json";

/** The texts that don't belong to the fixed tables of the cultures, English ones where a culture has none. */
const tables: Readonly<Record<string, Partial<typeof english>>> = {
  "en-GB": english,
};

export const addedTextsOf = (culture: string): typeof english => ({ ...english, ...tables[culture] });
