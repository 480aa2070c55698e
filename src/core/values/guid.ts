import { namespace } from "#toolkit/classes/registry";
import { environment } from "#toolkit/environment";

/** Marks a missing record. */
export const GUID_EMPTY = "00000000-0000-0000-0000-000000000000";

const pairs = Array.from({ length: 256 }, (_, byte) => byte.toString(16).padStart(2, "0"));
const random = { bytes: new Uint8Array(4096), used: 4096, source: environment };

/** Asks for random bytes in bulk: a call costs more than all the rest of making a record. */
function refill(): void {
  Object.assign(random, { bytes: environment.randomBytes(random.bytes), used: 0, source: environment });
}

/** A new record identifier: random, in lower case. */
export function genGuid(): string {
  if (random.used === random.bytes.length || random.source !== environment) refill();
  const { bytes, used } = random;
  random.used += 16;
  let guid = "";
  for (let place = 0; place < 16; place++) {
    const byte = bytes[used + place] as number;
    if (place === 4 || place === 6 || place === 8 || place === 10) guid += "-";
    guid += pairs[place === 6 ? (byte & 15) | 64 : place === 8 ? (byte & 63) | 128 : place === 10 ? byte | 1 : byte];
  }
  return guid;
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
