import { within } from "#toolkit/numbers";
import { deepMerge } from "#toolkit/objects";

/** How content moves on after a fling, and comes back where it went beyond an end. */
export interface MomentumEasing {
  /** More acceleration lets it coast further, more friction less far. */
  readonly momentum: { readonly acceleration: number; readonly friction: number };
  /** More acceleration lets it swing out further and return later, more tension the contrary. */
  readonly bounce: { readonly acceleration: number; readonly springTension: number };
  /** What is slower than this stands still; in pixels a frame. */
  readonly minVelocity: number;
}
type Parts<T> = { readonly [K in keyof T]?: T[K] extends number ? number : Parts<T[K]> };
/** One easing for both axes, or one for each; what it leaves out is as usual. */
export type MomentumSetting = Parts<MomentumEasing> | Parts<Record<"x" | "y", MomentumEasing>>;

/** A place and its change, in pixels and pixels a millisecond. */
export interface Motion {
  readonly position: number;
  readonly velocity: number;
}

const usual: MomentumEasing = {
  momentum: { acceleration: 30, friction: 0.5 },
  bounce: { acceleration: 30, springTension: 0.3 },
  minVelocity: 1,
};
const frame = 1000 / 60;

export function easingOf(setting: MomentumSetting, axis: "x" | "y"): MomentumEasing {
  const own = "x" in setting || "y" in setting ? setting[axis] : setting;
  return deepMerge({}, usual, own) as MomentumEasing;
}

/** Where content is some milliseconds later that may rest between 0 and the greatest position. */
export function moveOn(motion: Motion, greatest: number, time: number, easing: MomentumEasing): Motion {
  const end = within(motion.position, 0, greatest);
  return motion.position === end ? coast(motion, time, easing) : bounce(motion, end, time, easing);
}

/** Friction takes the same share of the velocity in each moment. */
function coast({ position, velocity }: Motion, time: number, { momentum, minVelocity }: MomentumEasing): Motion {
  const lasting = (10 * momentum.acceleration) / momentum.friction;
  const left = velocity * Math.exp(-time / lasting);
  return {
    position: position + (velocity - left) * lasting,
    velocity: Math.abs(left) * frame < minVelocity ? 0 : left,
  };
}

/** A spring that draws back to the end as fast as it can without swinging. */
function bounce({ position, velocity }: Motion, end: number, time: number, easing: MomentumEasing): Motion {
  const pull = easing.bounce.springTension / easing.bounce.acceleration;
  const beyond = position - end;
  const drift = (velocity + pull * beyond) * time;
  const left = Math.exp(-pull * time);
  const next = { position: end + (beyond + drift) * left, velocity: (velocity - pull * drift) * left };
  const isBack = Math.abs(next.position - end) < 0.5 && Math.abs(next.velocity) * frame < easing.minVelocity;
  return isBack ? { position: end, velocity: 0 } : next;
}
