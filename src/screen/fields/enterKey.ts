/** What the keyboard's Enter key does in a field that has work for it. */
export type EnterKey = "search" | "go";

/** Fields that scroll together, or stand in one sheet, are filled in one after the other. */
const room = ".x-scroll-container, [role=dialog], body";

/** The input to which Enter leads from another one: the next in which the user can type. */
export function nextInput(input: HTMLElement): HTMLInputElement | null {
  const inputs = [...(input.closest(room)?.querySelectorAll<HTMLInputElement>(".x-input-el") ?? [])];
  return inputs.slice(inputs.indexOf(input as HTMLInputElement) + 1).find(takesText) ?? null;
}

function takesText(input: HTMLInputElement): boolean {
  const isOpen = !input.disabled && !input.readOnly && input.type !== "search";
  return isOpen && !input.parentElement?.querySelector(".x-field-mask") && input.checkVisibility();
}

/**
 * Writes on the soft keyboard's key what it will do; browsers read it as the input gets the focus. In a text area it begins a
 * new line, unless that says something else.
 */
export function labelEnterKey(input: HTMLElement): void {
  const usual = input instanceof HTMLTextAreaElement ? ["next", "done"] : ["", "next", "done"];
  if (usual.includes(input.enterKeyHint)) input.enterKeyHint = nextInput(input) ? "next" : "done";
}
