/** What the main thread did for each frame, in milliseconds: scripts, styles, layout and painting. */
export type Frames = number[];

/** A quick fling of the thumb: 4,500 pixels a second at first, and less in each frame that follows. */
const fling = { frames: 60, start: 75, friction: 0.97 };

/** Scrolls an element by flings and tells how much work each frame was. */
export async function measureScrolling(scroller: HTMLElement, flings: number): Promise<Frames> {
  const work: Frames = [];
  let begun = 0;
  const begin = () => {
    begun = performance.now();
    after.port2.postMessage(null);
  };
  const after = new MessageChannel();
  addEventListener("scroll", begin, { capture: true, passive: true });
  let top = scroller.scrollTop;
  for (let frame = 0; frame < flings * fling.frames; frame++) {
    top += Math.round(fling.start * fling.friction ** (frame % fling.frames));
    await new Promise<void>((resolve) => {
      // The message comes when the frame that heard of the scrolling has been painted.
      after.port1.onmessage = () => {
        work.push(performance.now() - begun);
        resolve();
      };
      // Between frames, where browsers move what a finger has set going.
      scroller.scrollTop = top;
    });
  }
  removeEventListener("scroll", begin, { capture: true });
  return work;
}
