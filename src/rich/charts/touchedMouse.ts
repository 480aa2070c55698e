/**
 * Listens for touches on an element and dispatches a mouse event at the finger's place on the node
 * where the touch began, from which it bubbles up; destroy takes the listeners off again.
 */
const heard = ["touchstart", "touchmove", "touchend", "touchcancel"] as const;
type Heard = (typeof heard)[number];
const mouseNames: Readonly<Record<Heard, string>> = {
  touchstart: "mousedown",
  touchmove: "mousemove",
  touchend: "mouseup",
  touchcancel: "mouseup",
};

/** Lets a library that knows only the mouse follow a finger: it presses, drags and lets go. */
export class TouchedMouse {
  constructor(private readonly target: HTMLElement) {
    for (const name of heard) target.addEventListener(name, this, { passive: true });
  }

  handleEvent(event: TouchEvent): void {
    const finger = event.changedTouches[0];
    if (!finger) return;
    const { clientX, clientY } = finger;
    const name = mouseNames[event.type as Heard];
    // A cancelled touch lets go as well, so no drag stays open; 1 is the left button.
    const buttons = name === "mouseup" ? 0 : 1;
    const mouse = new MouseEvent(name, { bubbles: true, cancelable: true, view: window, clientX, clientY, buttons });
    event.target?.dispatchEvent(mouse);
  }

  destroy(): void {
    for (const name of heard) this.target.removeEventListener(name, this);
  }
}
