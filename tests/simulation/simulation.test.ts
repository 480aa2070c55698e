/*
 * Checks simulations from outside and inside. A separate program tries many seeds and its output
 * is read; then one seed is simulated twice in this process, and the lines told are compared.
 */
import { spawn } from "node:child_process";
import { text } from "node:stream/consumers";
import { expect, onTestFinished, test } from "vitest";
import { simulate } from "./simulation";
import { Beginning } from "./world";

test("whatever goes wrong, nothing that somebody has done is lost", async () => {
  // A machine that is busy tries fewer.
  const program = spawn(process.execPath, ["scripts/simulate.js", "300", "30"], { stdio: ["ignore", "pipe", "pipe"] });
  onTestFinished(() => void program.kill());
  const [told, failed] = await Promise.all([text(program.stdout), text(program.stderr)]);
  expect(failed).toBe("");
  expect(told).toContain("nothing was lost");
}, 180_000);

test("a seed tells the same story each time, step by step", async () => {
  const beginning = await Beginning.make();
  onTestFinished(() => beginning.remove());
  const tellStory = async () => {
    const steps: string[] = [];
    await simulate(beginning, 109, (step) => steps.push(step));
    return steps;
  };
  // The runs don't overlap: the second starts from the shared beginning only when the first has
  // ended.
  expect(await tellStory()).toEqual(await tellStory());
});
