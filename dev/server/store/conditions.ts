import type { ColumnType, Value } from "./model";
import type { Condition, Path } from "./query";

/** A column has this value, which is an identifier where nothing else is said. */
export const is = (path: Path, value: Value, type: ColumnType = "guid"): Condition => ({
  left: { path },
  compare: "=",
  right: { value, type },
});
