import { namespace } from "#toolkit/classes/registry";
import { environment } from "#toolkit/environment";

/** Marks a missing record. */
export const GUID_EMPTY = "00000000-0000-0000-0000-000000000000";

const form = "xxxxxxxx-xxxx-4xxx-Rxxx-xMxxxxxxxxxx";

/** A new record identifier: random, in lower case. */
export function genGuid(): string {
  const random = environment.randomBytes(new Uint8Array(form.length));
  return form.replace(/[xRM]/g, (kind, position: number) => {
    const digit = (random[position] as number) & 15;
    return (kind === "R" ? (digit & 3) | 8 : kind === "M" ? digit | 1 : digit).toString(16);
  });
}

export function isGuid(text: unknown): boolean {
  return /^\{?[\da-f]{8}(-[\da-f]{4}){3}-[\da-f]{12}\}?$/i.test(String(text));
}

/** Whether a text holds the empty GUID, braces or not. */
export function isEmptyGuid(text: unknown): boolean {
  return typeof text === "string" && text.includes(GUID_EMPTY);
}

export function isValidGuid(text: unknown): boolean {
  return isGuid(text) && !isEmptyGuid(text);
}

/** Compares two GUIDs whatever their case, braces and dashes; a missing one equals none. */
export function compareGuids(first: unknown, second: unknown): boolean {
  if (!first || !second) return false;
  const [a, b] = [first, second].map((guid) => String(guid).replace(/[{}-]/g, "").toLowerCase());
  return a === b;
}

Object.assign(namespace("Quovane.util"), { genGuid, isGuid, isEmptyGuid, isValidGuid, compareGUID: compareGuids });
