import { environment } from "#toolkit/environment";

/** Does what may wait until the next picture has been painted. Answers how to take that back. */
export function oncePainted(work: () => void): () => void {
  let timer: unknown = null;
  const frame = environment.requestFrame(() => {
    timer = environment.setTimeout(work, 0);
  });
  return () => {
    environment.cancelFrame(frame);
    environment.clearTimeout(timer);
  };
}
