import { replaceable } from "#toolkit/classes/replaceable";
import { environment } from "#toolkit/environment";

/** Marks a missing record. */
export const GUID_EMPTY = "00000000-0000-0000-0000-000000000000";

const pairs = Array.from({ length: 256 }, (_, byte) => byte.toString(16).padStart(2, "0"));
const random = { bytes: new Uint8Array(4096), used: 4096, source: environment };

/** Asks for random bytes in bulk: a call costs more than all the rest of making a record. */
function refill(): void {
  Object.assign(random, { bytes: environment.randomBytes(random.bytes), used: 0, source: environment });
}

export const {
  genGuid,
  isGuid,
  isEmptyGuid,
  isValidGuid,
  compareGUID: compareGuids,
} = replaceable("Quovane.util", {
  /** A new record identifier: random, in lower case. */
  genGuid(): string {
    if (random.used === random.bytes.length || random.source !== environment) refill();
    const { bytes, used } = random;
    random.used += 16;
    bytes[used + 6] = ((bytes[used + 6] as number) & 15) | 64;
    bytes[used + 8] = ((bytes[used + 8] as number) & 63) | 128;
    bytes[used + 10] = (bytes[used + 10] as number) | 1;
    const hex = (from: number, to: number) => {
      let text = "";
      for (let place = used + from; place < used + to; place++) text += pairs[bytes[place] as number];
      return text;
    };
    return `${hex(0, 4)}-${hex(4, 6)}-${hex(6, 8)}-${hex(8, 10)}-${hex(10, 16)}`;
  },

  isGuid(text: unknown): boolean {
    return /^\{?[\da-f]{8}(-[\da-f]{4}){3}-[\da-f]{12}\}?$/i.test(String(text));
  },

  /** Whether a text holds the empty GUID, braces or not. */
  isEmptyGuid(text: unknown): boolean {
    return typeof text === "string" && text.includes(GUID_EMPTY);
  },

  isValidGuid(text: unknown): boolean {
    return isGuid(text) && !isEmptyGuid(text);
  },

  /** Compares two GUIDs whatever their case, braces and dashes; a missing one equals none. */
  compareGUID(first: unknown, second: unknown): boolean {
    if (!first || !second) return false;
    const [a, b] = [first, second].map((guid) => String(guid).replace(/[{}-]/g, "").toLowerCase());
    return a === b;
  },
});
