import { enter } from "#toolkit/classes/registry";

/** Positions in one word of a mask: they count from 1, and every word stays a positive integer. */
export const wordLength = 31;

/** A range may run beyond the word: what is there belongs to no mask. */
const fullWord = 2 ** wordLength - 1;

/** Sets of positions held as one number. */
export const bitMask = {
  or: (a = 0, b = 0) => (a | b) & fullWord,
  add: (a = 0, b = 0) => (a | b) & fullWord,
  xor: (a = 0, b = 0) => a ^ b,
  remove: (a = 0, b = 0) => a ^ b,
  isIntersected: (a = 0, b = 0) => (a & b & fullWord) !== 0,
  /** Whether every position of the second mask is in the first. */
  contains: (a = 0, b = 0) => (a & b) === b,
  /** The positions from one to another, both included. */
  getMask(start: number, end: number): number {
    const first = Math.max(start, 1);
    return end < first ? 0 : 2 ** end - 2 ** (first - 1);
  },
};

enter(bitMask, ["Quovane.BitMask"]);
