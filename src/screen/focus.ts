import { system } from "#core/platform/system";
import { environment } from "#toolkit/environment";
import { domEventName } from "./gestures";
import { keyboard } from "./keyboard";

const editable = "input, textarea, select, [contenteditable]";

/** A touch outside the focused input takes its focus, except on what belongs to it. */
export const blurOnTouchElsewhere = {
  /** Whether the soft keyboard is told to close as well. */
  closesKeyboard: false,

  handleEvent(event: Event): void {
    const { target } = event;
    const focused = document.activeElement;
    if (!(focused instanceof HTMLElement) || !focused.matches(editable) || !(target instanceof Element)) return;
    if (focused.contains(target) || target.getAttribute("contenteditable") === "true") return;
    if ((target.getAttribute("class") ?? "").includes("x-clear-icon")) return event.preventDefault();
    if (system.name !== "iOS") this.blur(focused, target);
    else if (!target.closest("[contenteditable]")) {
      const leave = () => this.blur(focused, target);
      environment.setTimeout(leave, 100);
      // What was typed is taken over before a short tap does something with it.
      document.addEventListener(domEventName("touchend"), leave, { capture: true, once: true });
    }
  },

  /** Another text that was touched takes the focus and the keyboard by itself. */
  blur(focused: HTMLElement, target: Element): void {
    if (target.matches("input:not([type=checkbox], [type=radio]), textarea") || document.activeElement !== focused)
      return;
    if (this.closesKeyboard) keyboard.close();
    focused.blur();
  },
};

document.addEventListener(domEventName("touchstart"), blurOnTouchElsewhere, true);

/** Runs at once or, while the user types within the element, when that field is left and has told what was typed. */
export function whenNotTyping(element: HTMLElement, work: () => void): void {
  const { activeElement } = document;
  if (!activeElement?.matches(":read-write") || !element.contains(activeElement)) work();
  else element.addEventListener("focusout", () => queueMicrotask(work), { once: true });
}
