/** The events by which elements and components tell what a listener here hears. */
export const boxEvents: ReadonlySet<string> = new Set(["painted", "erased", "resize"]);

export interface BoxListener {
  /** The element has a box again: it has been drawn, or will be in this frame. */
  painted?(): void;
  /** It has none any more: hidden, or taken out of the document. */
  erased?(): void;
  resized?(width: number, height: number): void;
}

interface Watched {
  readonly listener: BoxListener;
  isPainted: boolean;
  width: number;
  height: number;
}

const watched = new WeakMap<Element, Watched>();
const observer = new ResizeObserver((entries) => {
  for (const { target } of entries) {
    const box = watched.get(target);
    if (box) measure(target as HTMLElement, box);
  }
});

function measure(target: HTMLElement, box: Watched): void {
  const isPainted = target.isConnected && target.getClientRects().length > 0;
  const { offsetWidth: width, offsetHeight: height } = target;
  const isResized = isPainted && (width !== box.width || height !== box.height);
  const wasPainted = box.isPainted;
  box.isPainted = isPainted;
  if (isResized) [box.width, box.height] = [width, height];
  if (isPainted !== wasPainted) (isPainted ? box.listener.painted : box.listener.erased)?.call(box.listener);
  if (isResized) box.listener.resized?.(width, height);
}

/** Tells when an element comes on the screen, leaves it or changes its size, before the browser draws the frame. */
export function watchBox(target: HTMLElement, listener: BoxListener): () => void {
  watched.set(target, { listener, isPainted: false, width: 0, height: 0 });
  observer.observe(target, { box: "border-box" });
  return () => {
    watched.delete(target);
    observer.unobserve(target);
  };
}
