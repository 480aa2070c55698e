import { prefersStillness } from "#screen/animations";
import { noteArrival } from "#screen/arrivals";
import { within } from "#toolkit/numbers";

/** Where the menu stands: at 0 all of it is seen, at minus its width nothing. The veil behind it comes and goes with it. */
export class MenuSlide {
  readonly closed: number;
  private place = 0;
  private motions: Animation[] = [];

  constructor(
    private readonly menu: HTMLElement,
    private readonly veil: HTMLElement,
    width: number,
    private readonly onEnd: () => void,
  ) {
    this.closed = -width;
    this.moveTo(this.closed);
  }

  /** Where it is seen at this moment. */
  get offset(): number {
    return this.motions.length > 0 ? new DOMMatrixReadOnly(getComputedStyle(this.menu).transform).m41 : this.place;
  }

  /** Puts it there at once. A slide under way ends untold. */
  moveTo(offset: number): void {
    for (const motion of this.motions) motion.cancel();
    this.motions = [];
    this.place = within(offset, this.closed, 0);
    Object.assign(this.menu.style, this.lookAt(this.place).menu);
    Object.assign(this.veil.style, this.lookAt(this.place).veil);
  }

  /** Slides there from where it is now, and tells the end. */
  slideTo(offset: number, duration: number): void {
    const from = this.offset;
    this.moveTo(offset);
    if (from === this.place || duration === 0 || prefersStillness()) {
      if (from !== this.place) noteArrival(document.body);
      this.onEnd();
      return;
    }
    const timing = { duration, easing: "cubic-bezier(0.2, 0, 0, 1)" };
    const [start, end] = [this.lookAt(from), this.lookAt(this.place)];
    const motion = this.menu.animate([start.menu, end.menu], timing);
    this.motions = [motion, this.veil.animate([start.veil, end.veil], timing)];
    noteArrival(document.body, motion);
    motion.onfinish = () => {
      this.motions = [];
      this.onEnd();
    };
  }

  private lookAt(place: number) {
    return { menu: { transform: `translateX(${place}px)` }, veil: { opacity: String(1 - place / this.closed) } };
  }
}
