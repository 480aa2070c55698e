import { find } from "../classes/registry";
import type { ModelClass } from "./record";

/** A model class, given itself or by its name. */
export function modelOf(model: unknown): ModelClass {
  const found = typeof model === "string" ? find<ModelClass>(model) : (model as ModelClass | null);
  if (!found) throw new TypeError(`There is no model "${model}"`);
  return found;
}
