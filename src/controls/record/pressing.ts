import type { ScreenElement } from "#screen/element";
import { Gesture } from "#screen/gestures";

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
    // Right after a touch a click would be taken for what the browser makes of that.
    const { left, top } = dom.getBoundingClientRect();
    const place = { pageX: left + window.scrollX, pageY: top + window.scrollY, time: event.timeStamp };
    dom.dispatchEvent(new Gesture("tap", place));
  });
}
