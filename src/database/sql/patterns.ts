/** Letters that aren't written alike when they are small and large. */
const letter = "\\p{Changes_When_Casemapped}";
const foreignLetter = new RegExp(`(?![a-z])${letter}`, "iu");
const beginning = new RegExp(`^.(?:(?!${letter}).)*`, "su");

/** The engine's LIKE knows the two forms of plain Latin letters alone. */
export const needsGlob = (text: string): boolean => foreignLetter.test(text);

/** What of a text can be compared as it stands, once the first letter has the right form. */
export const beginningOf = (text: string): string => beginning.exec(text)?.[0] ?? "";

const wildcards = new Map([
  ["%", "*"],
  ["_", "?"],
]);

/** A pattern of GLOB for a text, whatever the case of its letters; it may hold the wildcards of LIKE. */
export function writeGlob(text: string, hasWildcards = true): string {
  return Array.from(text, (sign) => (hasWildcards && wildcards.get(sign)) || writeSign(sign)).join("");
}

function writeSign(sign: string): string {
  if ("*?[".includes(sign)) return `[${sign}]`;
  const forms = new Set([sign, sign.toLowerCase(), sign.toUpperCase()].filter((form) => Array.from(form).length === 1));
  // Greek has two small ones.
  if (forms.has("Σ")) forms.add("σ").add("ς");
  return forms.size > 1 ? `[${[...forms].join("")}]` : sign;
}
