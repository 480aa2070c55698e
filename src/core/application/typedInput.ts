const finders: (() => boolean)[] = [];

/** Has the pages say whether something was typed that isn't saved, on an open one or on one that was left. */
export function findTypedInput(finder: () => boolean): void {
  finders.push(finder);
}

/** Whether that would be lost if the pages went now. */
export const isInputTyped = (): boolean => finders.some((find) => find());
