import { logger } from "#core/log/logger";
import { replaceable } from "#toolkit/classes/replaceable";

export const { decode, encode } = replaceable("Quovane.util.JSON", {
  /** Reads JSON. A malformed text is an error, or null when `safe` is true. */
  decode(json: string, safe = false): unknown {
    try {
      return JSON.parse(json);
    } catch (error) {
      if (safe === true) return null;
      throw error;
    }
  },

  /** Writes JSON. Data with a cycle is an error, or a warning and null when `safe` is true. */
  encode(
    value: unknown,
    replacer?: Parameters<typeof JSON.stringify>[1],
    space?: string | number,
    safe = false,
  ): string | null {
    try {
      return JSON.stringify(value, replacer, space);
    } catch (error) {
      if (safe !== true) throw error;
      logger.warn(`You're trying to encode an invalid JSON object. Error message: ${(error as Error).message}`);
      return null;
    }
  },
});

replaceable("Quovane", { decode, encode });
