import { enter } from "#toolkit/classes/registry";
import { deepEquals, isPlainObject } from "#toolkit/objects";

/** The functions for records that scripts call. */
const objectUtils = {
  isSimple: isPlainObject,
  equals: deepEquals,

  /** Leaves a record its first keys. */
  splice(data: Record<string, unknown>, fromPosition: number): void {
    for (const key of Object.keys(data).slice(fromPosition)) delete data[key];
  },

  /** The first key, or the first index, that holds an equal value. */
  getKeyByValue(data: object, value: unknown): string | number | undefined {
    if (Array.isArray(data)) {
      const index = data.findIndex((item) => deepEquals(item, value));
      return index < 0 ? undefined : index;
    }
    return Object.entries(data).find(([, item]) => deepEquals(item, value))?.[0];
  },
};

enter(objectUtils, ["Quovane.util.Object", "Quovane.Object"]);
