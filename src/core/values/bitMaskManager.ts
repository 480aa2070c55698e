import { Base } from "#toolkit/classes/base";
import { published } from "#toolkit/classes/publish";
import { bitMask, wordLength } from "./bitMask";
import { bitMaskArray, type WideMask } from "./bitMaskArray";

type Mask = number | WideMask;

/** Masks of one width, which decides their form: a number, or a list of words. Made with `new` and the width alone. */
@published("Quovane.util.BitMaskManager")
export class BitMaskManager extends Base {
  /** The number of words; none where one number does. */
  length: number | null = null;

  static forWidth(width: number): BitMaskManager {
    return BitMaskManager.create(width as never);
  }

  override construct(width: unknown): void {
    super.construct({});
    if (Number(width) > wordLength) this.length = Math.ceil(Number(width) / wordLength);
  }

  isMaskArray(): boolean {
    return this.length !== null;
  }

  getMask(start: number, end: number): Mask {
    return this.isMaskArray() ? bitMaskArray.getMask(start, end) : bitMask.getMask(start, end);
  }

  isIntersected(a: Mask, b: Mask): boolean {
    if (this.length === null) return bitMask.isIntersected(a as number, b as number);
    return bitMaskArray.isIntersected(a as WideMask, b as WideMask, this.length);
  }

  or(a: Mask, b: Mask): Mask {
    if (this.length === null) return bitMask.or(a as number, b as number);
    return bitMaskArray.or(a as WideMask, b as WideMask, this.length);
  }

  add(a: Mask, b: Mask): Mask {
    return this.or(a, b);
  }
}
