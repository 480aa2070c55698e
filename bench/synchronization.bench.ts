/*
 * Times synchronizations that follow a complete one, and names the steps that take longest. The
 * first run has to succeed before the client is restarted; measureSteps then wraps the steps
 * inside the client, and after each counted round the test fetches the times they left on
 * AppSyncModule.
 */
import { expect, test } from "vitest";
import { company } from "../dev/server/company";
import { SynchronizingClient } from "../tests/synchronizingClient";
import { median } from "./quantiles";

const rounds = 15;
/** So many parts are shown. */
const shown = 5;

/** Has each step of a run tell how long it took. */
// biome-ignore lint/suspicious/noExplicitAny: the client as scripts see it
function measureSteps({ Sync: { AppSyncModule } }: any): void {
  const times: Record<string, number> = {};
  AppSyncModule.times = times;
  // Remembers what is wrapped already. The lists of steps can be asked for again on a later run,
  // and without this a step would get one wrapper more each time.
  const steps = new Set<string>();
  const { getSyncSteps, getDataSteps } = AppSyncModule;
  const watch = (names: string[]) => {
    for (const name of names) {
      if (steps.has(name) || name === "continueSyncBasedOnAppMode") continue;
      steps.add(name);
      const step = AppSyncModule[name];
      // The step gets end in place of its own continuation, so its time includes all waiting until
      // it calls back.
      AppSyncModule[name] = function (next: () => void, ...more: unknown[]) {
        const started = performance.now();
        const end = () => {
          // Noted before going on, or the time would include the steps that follow.
          times[name] = performance.now() - started;
          next();
        };
        step.call(this, end, ...more);
      };
    }
    return names;
  };
  // The original was taken off its object, so it is called with AppSyncModule as this.
  AppSyncModule.getSyncSteps = () => watch(getSyncSteps.call(AppSyncModule));
  AppSyncModule.getDataSteps = () => watch(getDataSteps.call(AppSyncModule));
}

test("a synchronization with nothing to do", async () => {
  const client = await SynchronizingClient.start(company);
  expect((await client.synchronize()).end).toBe("success");
  await client.restart();
  await client.call(measureSteps);
  const wholes: number[] = [];
  const parts = new Map<string, number[]>();
  for (let round = -3; round < rounds; round++) {
    // Emptied for each round, so the number of requests reported at the end is that of the last
    // round.
    client.controls.requests.clear();
    const started = performance.now();
    expect((await client.synchronize()).end).toBe("success");
    if (round < 0) continue;
    // Read before the step times are fetched, which would otherwise count as part of the run.
    wholes.push(performance.now() - started);
    const times = await client.call(
      ({ Sync }: { Sync: { AppSyncModule: { times: object } } }) => Sync.AppSyncModule.times,
    );
    for (const [name, time] of Object.entries<number>(times)) parts.set(name, [...(parts.get(name) ?? []), time]);
  }
  const largest = [...parts]
    .map(([name, times]) => [name, median(times)] as const)
    .sort(([, a], [, b]) => b - a)
    .slice(0, shown)
    .map(([name, time]) => `${name} ${time.toFixed(0)}`);
  const requests = client.controls.requests.read().length;
  console.log(
    `a run with nothing to do: ${median(wholes).toFixed(0)} ms with ${requests} requests; of that ${largest.join(", ")}`,
  );
  await client.close();
  expect(median(wholes)).toBeLessThan(2000);
});
