/*
 * Checks titlePlace against widths and places worked out by hand.
 */
import { expect, test } from "vitest";
import { titlePlace } from "./titlePlace";

// In the first row (400 + 40 - 120 - 100) / 2 gives 110; in the third the sum gives -85, raised to
// 0.
test.each([
  ["in the middle of the whole bar", [400, 100, 40, 120], { left: 110, width: null }],
  ["cut where it meets the right group", [200, 0, 150, 150], { left: 100, width: 100 }],
  ["at the left group's edge at most", [200, 250, 0, 120], { left: 0, width: null }],
  ["not moved when it is wider than the room", [200, 0, 0, 240], null],
])("the title stands %s", (_, [inner, left, right, title], place) => {
  expect(titlePlace({ inner, left, right, title } as Parameters<typeof titlePlace>[0])).toEqual(place);
});
