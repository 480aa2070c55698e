import type { ScreenElement } from "#screen/element";

const pressable = new WeakSet<HTMLElement>();

/** Lets an element that answers taps be reached and pressed by keys and screen readers, too, or takes that back. */
export function letPress(element: ScreenElement, isPressable: boolean, usualRole: string | null = null): void {
  const { dom } = element;
  element.setAttribute("role", isPressable ? "button" : usualRole);
  element.setAttribute("tabindex", isPressable ? "0" : null);
  if (!isPressable || pressable.has(dom)) return;
  pressable.add(dom);
  dom.addEventListener("keydown", (event) => {
    if (dom.role !== "button" || event.target !== dom || (event.key !== "Enter" && event.key !== " ")) return;
    event.preventDefault();
    dom.click();
  });
}
