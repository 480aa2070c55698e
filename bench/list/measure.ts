/** What the main thread did for each frame, in milliseconds: scripts, styles, layout and painting. */
export type Frames = number[];

/** A fling moves its content by so many pixels in the first frame, and by less in each that follows. */
const fling = { frames: 60, start: 100, friction: 0.96 };

/** Scrolls an element by flings and tells how much work each frame was. */
export async function measureScrolling(scroller: HTMLElement, flings: number): Promise<Frames> {
  const work: Frames = [];
  let begun = 0;
  const begin = () => {
    begun = performance.now();
  };
  const after = new MessageChannel();
  addEventListener("scroll", begin, { capture: true, passive: true });
  for (let frame = 0; frame < flings * fling.frames; frame++) {
    const step = Math.round(fling.start * fling.friction ** (frame % fling.frames));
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
