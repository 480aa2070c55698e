import { enter } from "#toolkit/classes/registry";
import { bitMask, wordLength } from "./bitMask";

/** A wide mask: words of 31 positions. A missing word is empty, and so is a mask given as 0. */
export type WideMask = readonly (number | undefined)[] | 0;

const wordOf = (mask: WideMask, index: number) => (mask ? mask[index] : 0);

/** The same sets as `bitMask` in as many words as they need. */
export const bitMaskArray = {
  isIntersected(a: WideMask, b: WideMask, length: number): boolean {
    for (let index = 0; index < length; index++) {
      if (bitMask.isIntersected(wordOf(a, index), wordOf(b, index))) return true;
    }
    return false;
  },

  or(a: WideMask, b: WideMask, length: number): number[] {
    return Array.from({ length }, (_word, index) => bitMask.or(wordOf(a, index), wordOf(b, index)));
  },

  add(a: WideMask, b: WideMask, length: number): number[] {
    return bitMaskArray.or(a, b, length);
  },

  getMask(start: number, end: number): number[] {
    const words: number[] = [];
    const first = Math.max(start, 1);
    for (let index = Math.floor((first - 1) / wordLength); index * wordLength < end; index++) {
      const before = index * wordLength;
      if (first <= end) words[index] = bitMask.getMask(first - before, Math.min(end - before, wordLength));
    }
    return words;
  },
};

enter(bitMaskArray, ["Quovane.util.BitMaskArray", "Quovane.BitMaskArray"]);
