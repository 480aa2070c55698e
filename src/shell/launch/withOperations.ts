/**
 * Gives an object that stands in a lower room the operations that need the rooms above it, too. Scripts see one object, and
 * may replace each of them.
 */
export function withOperations<T extends object, More extends object>(
  object: T,
  operations: More & ThisType<T & More>,
): T & More {
  return Object.assign(object, operations);
}
