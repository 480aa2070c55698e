/*
 * Checks the placing of appointments by their shares of a day's width and by rows of whole days.
 * Times or plain slot numbers become masks, which go through placeInLanes or placeInRows; the
 * results are compared by lane, by order of appearance and by row.
 */
import { expect, test } from "vitest";
import "../../belowScreen";
import { BitMaskManager } from "#core/values/bitMaskManager";
import { type Mask, placeInLanes, placeInRows } from "./lanes";
import { slotsOf } from "./times";

const at = (time: string) => new Date(`2026-05-13T${time}`);
const third = 100 / 3;

test.each<[string, string[], Record<string, [left: number, width: number]>]>([
  ["stand side by side where they overlap", ["09:00-10:00", "09:30-10:30"], { 0: [0, 50], 1: [50, 50] }],
  ["have all the room where they only touch", ["09:00-10:00", "10:00-11:00"], { 0: [0, 100], 1: [0, 100] }],
  [
    "spread over lanes that are free beside them",
    ["09:00-12:00", "09:00-10:00", "09:00-09:30", "10:00-12:00"],
    { 0: [0, third], 1: [third, third], 2: [2 * third, third], 3: [third, 2 * third] },
  ],
  [
    "take each step that they touch",
    ["09:05-09:15", "09:15-09:30", "10:10-10:20", "10:15-10:30"],
    { 0: [0, 100], 1: [0, 100], 2: [0, 50], 3: [50, 50] },
  ],
  [
    "have a lane though they have no length, or end before they begin",
    ["09:00-10:00", "09:30-09:30", "09:30-08:00"],
    { 0: [0, third], 1: [third, third], 2: [2 * third, third] },
  ],
])("appointments %s", (_, spans, expected) => {
  const masks = BitMaskManager.forWidth(96);
  const entries = spans.map((span, index): [number, Mask] => {
    const [start, due] = span.split("-").map(at) as [Date, Date];
    return [index, masks.getMask(...slotsOf({ start, due }, 15))] as const;
  });
  // Places come back lane by lane, not in the order of the input, so they are keyed by the index
  // of their span before they are compared.
  const places = placeInLanes(entries, masks).map(({ item, left, width }) => [item, [left, width]]);
  expect(Object.fromEntries(places)).toEqual(expected);
});

/** What takes the places from one to another, such as "1-4". */
const taking = (masks: BitMaskManager, ...spans: string[]) =>
  spans.map((span): [string, Mask] => {
    const [first, last] = span.split("-").map(Number) as [number, number];
    return [span, masks.getMask(first, last)];
  });

// "3-4" is second in its lane and "5-6" first in the second group: 0 + 1 and 1 + 0 both give order
// 1.
test("the first of each lane appear together, the next group after them", () => {
  const masks = BitMaskManager.forWidth(96);
  const places = placeInLanes(taking(masks, "1-4", "1-2", "3-4", "5-6"), masks);
  expect(places.map(({ item, order }) => `${item}: ${order}`)).toEqual(["1-4: 0", "1-2: 0", "3-4: 1", "5-6: 1"]);
});

// "4-5" finds day 5 taken in the first row and day 4 in the second, so it opens a third.
test("what takes days stands in the first row that is free on all of them", () => {
  const masks = BitMaskManager.forWidth(7);
  const rows = placeInRows(taking(masks, "1-2", "2-4", "3-3", "5-7", "4-5"), masks);
  expect(rows).toEqual([["1-2", "3-3", "5-7"], ["2-4"], ["4-5"]]);
});
