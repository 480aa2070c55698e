import { Base } from "#toolkit/classes/base";
import { published } from "#toolkit/classes/publish";

/** A place on the screen. */
@published("Quovane.util.Point")
export class Point extends Base {
  x = 0;
  y = 0;

  override construct(config: { x?: number; y?: number }): void {
    super.construct({});
    Object.assign(this, { x: config.x ?? 0, y: config.y ?? 0 });
  }

  /** The distance to no point is that to (0, 0). */
  getDistanceTo(point?: { x: number; y: number } | null): number {
    return Math.hypot(this.x - (point?.x ?? 0), this.y - (point?.y ?? 0));
  }
}
