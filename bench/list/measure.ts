/** What the main thread did for each frame, in milliseconds: scripts, styles, layout and painting. */
export type Frames = number[];

/** Scrolls an element by a fling's usual way per frame and tells how much work each frame was. */
export async function measureScrolling(scroller: HTMLElement, frames: number, step: number): Promise<Frames> {
  const work: Frames = [];
  let begun = 0;
  const begin = () => {
    begun = performance.now();
  };
  const after = new MessageChannel();
  addEventListener("scroll", begin, { capture: true, passive: true });
  for (let frame = 0; frame < frames; frame++) {
    await new Promise<void>((resolve) => {
      // The message comes when the frame that the callback belongs to has been painted.
      after.port1.onmessage = () => {
        if (begun > 0) work.push(performance.now() - begun);
        begun = 0;
        resolve();
      };
      requestAnimationFrame(() => {
        after.port2.postMessage(null);
        scroller.scrollTop += step;
      });
    });
  }
  removeEventListener("scroll", begin, { capture: true });
  return work;
}
