import czech from "../../../resources/texts/cs-CZ.added.json";
import german from "../../../resources/texts/de-DE.added.json";
import english from "../../../resources/texts/en-GB.added.json";
import spanish from "../../../resources/texts/es-ES.added.json";
import french from "../../../resources/texts/fr-FR.added.json";
import hebrew from "../../../resources/texts/he-IL.added.json";
import portuguese from "../../../resources/texts/pt-BR.added.json";
import romanian from "../../../resources/texts/ro-RO.added.json";
import russian from "../../../resources/texts/ru-RU.added.json";
import ukrainian from "../../../resources/texts/uk-UA.added.json";
import vietnamese from "../../../resources/texts/vi-VN.added.json";

/**
 * The texts that don't belong to the fixed tables of the cultures; a culture without a table gets the English ones. Where one
 * lacks a text, the compiler names its language.
 */
const tables: Readonly<Record<string, typeof english>> = {
  "cs-CZ": czech,
  "de-DE": german,
  "es-ES": spanish,
  "fr-FR": french,
  "he-IL": hebrew,
  "pt-BR": portuguese,
  "ro-RO": romanian,
  "ru-RU": russian,
  "uk-UA": ukrainian,
  "vi-VN": vietnamese,
};

export const addedTextsOf = (culture: string): typeof english => ({ ...english, ...tables[culture] });
