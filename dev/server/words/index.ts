import type { Captions } from "../store/model";
import czech from "./cs-CZ.json";
import german from "./de-DE.json";
import spanish from "./es-ES.json";
import french from "./fr-FR.json";
import hebrew from "./he-IL.json";
import portuguese from "./pt-BR.json";
import romanian from "./ro-RO.json";
import russian from "./ru-RU.json";
import ukrainian from "./uk-UA.json";
import vietnamese from "./vi-VN.json";

/** By culture, what the company's English words are there. Each file has the same words. */
const words = {
  ...{ "cs-CZ": czech, "de-DE": german, "es-ES": spanish, "fr-FR": french, "he-IL": hebrew },
  ...{ "pt-BR": portuguese, "ro-RO": romanian, "ru-RU": russian, "uk-UA": ukrainian, "vi-VN": vietnamese },
};

/** What sections, pages and fields are called, and what the small tables hold from which people choose. */
export type Word = keyof typeof german;

export function captions(word: Word): Captions {
  const translated = Object.entries(words).map(([culture, known]) => [culture, known[word]]);
  return { "en-GB": word, ...Object.fromEntries(translated) };
}

/** A name of a small table in a user's language; others stay as they are. */
export function translate(name: string, culture: string): string {
  const known: Readonly<Record<string, string>> = words[culture as keyof typeof words] ?? {};
  return Object.hasOwn(known, name) ? (known[name] as string) : name;
}
