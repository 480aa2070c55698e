import { simulate } from "./simulation";
import { Beginning } from "./world";

/** What the program that shares the work out is told of each seed. */
export interface Report {
  readonly seed: number;
  readonly story: readonly string[];
  readonly faults: readonly string[];
}

// One of several processes: simulates the seeds that it is given, one after the other, or shows a single one step by step.
const [shown] = process.argv.slice(2).map(Number);
const beginning = await Beginning.make();

if (shown === undefined) {
  process.on("message", async (seed: number) => process.send?.({ seed, ...(await simulate(beginning, seed)) }));
  process.on("disconnect", () => beginning.remove().then(() => process.exit()));
  process.send?.("ready");
} else {
  const tell = (line: string) => process.stdout.write(`${line}\n`);
  const { faults } = await simulate(beginning, shown, tell);
  tell(["", ...(faults.length > 0 ? faults : ["Nothing was lost."])].join("\n"));
  await beginning.remove();
  process.exit(faults.length > 0 ? 1 : 0);
}
