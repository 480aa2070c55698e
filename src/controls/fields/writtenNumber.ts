import { environment } from "#toolkit/environment";

/** What parts digits. What it means depends on the others, and at times on who writes. */
const anySign = /[.,]/g;
const without = (text: string) => text.replace(anySign, "");

/** A number that was typed or pasted, with a point before its fraction and no other signs. */
export function plainNumber(written: string, isWhole = false): string {
  const text = written.replace(/[\s'’]/g, "");
  const signs = text.match(anySign) ?? [];
  const last = signs.at(-1);
  if (!last) return text;
  const isMixed = signs.some((sign) => sign !== last);
  const isFraction = isMixed || (signs.length === 1 && !isGrouped(text, last, isWhole));
  if (!isFraction) return without(text);
  const place = text.lastIndexOf(last);
  return `${without(text.slice(0, place))}.${text.slice(place + 1)}`;
}

/** Before exactly three digits, a single sign means what it means where the phone itself writes it. */
function isGrouped(text: string, sign: string, isWhole: boolean): boolean {
  return /^\D*[1-9]\d{0,2}[.,]\d{3}\D*$/.test(text) && (isWhole || sign === phonePart("group"));
}

/** How the phone writes amounts, such as "1.234.567" or, in India, "12,34,567". Austrian ones group other numbers by blanks. */
function phonePart(type: "integer" | "group"): string | undefined {
  const format = new Intl.NumberFormat(environment.locale, { style: "currency", currency: "EUR" });
  return format.formatToParts(1234567).find((part) => part.type === type)?.value;
}

/** An input holds a single point. These are all the signs that it stands for, in the order in which they were typed. */
export interface SignedNumber {
  readonly text: string;
  readonly signs: string;
}

/**
 * What a further sign at the end makes of a number: of two different ones the last parts the fraction, equal ones part
 * thousands. Null if it was a slip.
 */
export function addSign({ text, signs }: SignedNumber, sign: string): SignedNumber | null {
  const [whole = "", fraction] = text.split(".");
  const isSettled = new Set(signs).size > 1;
  if (fraction === undefined) return signs.includes(sign) ? null : { text: `${text}.`, signs: signs + sign };
  if (isSettled || !signs) return null;
  const isSame = signs.endsWith(sign);
  const isGroup = fraction.length === 3 || (fraction.length === 2 && phonePart("integer")?.length === 2);
  if (!isGroup && (isSame || fraction)) return null;
  return { text: `${whole}${fraction}${isSame ? "" : "."}`, signs: signs + sign };
}
