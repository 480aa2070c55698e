/*
 * Times how long 10,000 objects take to create from a class with 70 options, first with no option
 * given and then with two.
 */
import { expect, test } from "vitest";
import { Base } from "#toolkit/classes/base";
import { options } from "#toolkit/classes/options";

test("making objects with many options", () => {
  const table = Object.fromEntries(Array.from({ length: 70 }, (_, index) => [`option${index}`, index]));
  class Component extends options(Base, table) {}
  for (const config of [{}, { option3: 0, option60: 1 }]) {
    // One object is made beforehand, so that work needed just for the first stays out of the time.
    Component.create(config);
    const started = performance.now();
    const made = Array.from({ length: 10_000 }, () => Component.create(config));
    const elapsed = performance.now() - started;
    console.log(`10,000 objects with 70 options, ${Object.keys(config).length} given: ${elapsed.toFixed(1)} ms`);
    expect(made).toHaveLength(10_000);
  }
});
