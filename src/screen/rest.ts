import { Delay } from "#toolkit/timers";

/** Content that moves by itself says so with each picture. */
const stillness = 150;

/**
 * Runs `rested` each time that an element's content was scrolled and has come to rest, with no finger on it. Answers what
 * ends that. Browsers tell it by themselves only since Safari 26.2 and Chrome 114.
 */
export function hearRest(element: HTMLElement, rested: () => void): () => void {
  if ("onscrollend" in globalThis) {
    element.addEventListener("scrollend", rested, { passive: true });
    return () => element.removeEventListener("scrollend", rested);
  }
  let isHeld = false;
  let hasMoved = false;
  const delay = new Delay(() => {
    hasMoved = false;
    rested();
  });
  const wait = () => {
    if (hasMoved && !isHeld) delay.start(stillness);
  };
  const move = () => {
    hasMoved = true;
    wait();
  };
  const release = () => {
    isHeld = false;
    wait();
  };
  const hold = ({ target }: Event) => {
    isHeld = true;
    delay.cancel();
    // What was touched may have left the element by then.
    for (const name of ["touchend", "touchcancel"]) target?.addEventListener(name, release, { once: true });
  };
  element.addEventListener("scroll", move, { passive: true });
  element.addEventListener("touchstart", hold, { passive: true });
  return () => {
    hasMoved = false;
    delay.cancel();
    element.removeEventListener("scroll", move);
    element.removeEventListener("touchstart", hold);
  };
}
