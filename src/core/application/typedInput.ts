let find = () => false;

/** Has the pages say whether something was typed on an open one that isn't saved. */
export function findTypedInput(finder: () => boolean): void {
  find = finder;
}

/** Whether that would be lost if the pages went now. */
export const isInputTyped = (): boolean => find();
