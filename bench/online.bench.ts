/*
 * Compares how long the client's proxy takes to read 10,000 contacts in pages with how long it
 * takes to fetch and parse answers plainly. The client fetches through `replay`, and the plain way
 * reads every path in `replay.answers`. Both have to count the same number of records, or their
 * times couldn't be compared.
 */
import { expect, test } from "vitest";
import { startServer } from "../dev/server/servers";
import { testDevice } from "../tests/scriptContext";
import { bindTo, describeModels, Replay, settle, startBuiltClient } from "./builtClient";
import { crowd } from "./crowd";
import { median } from "./quantiles";

const pages = 100;
const pageSize = 100;
const rounds = 9;

test("reading 10,000 contacts in pages of 100", async () => {
  const device = testDevice();
  const started = await startServer({ company: crowd(pages * pageSize) });
  const replay = await new Replay().start();
  const client = await startBuiltClient(device, describeModels(), { fetch: replay.fetchFor(device) });
  await bindTo(started, client);
  const { Contact } = client.model;

  // Reads one page after another, never two at once. Pages count from 1 but records from 0, so
  // page 3 starts at 200. An operation that failed throws its error instead of leaving the count
  // short.
  const readAll = async () => {
    let count = 0;
    const proxy = new client.ODataProxy({ model: Contact });
    for (let page = 1; page <= pages; page++) {
      const paging = { page, start: (page - 1) * pageSize, limit: pageSize };
      const queryConfig = new client.QueryConfig({ modelName: "Contact" });
      const operation = new client.DataOperation({ action: "read", model: Contact, queryConfig, ...paging });
      await new Promise((done) => proxy.read(operation, done));
      if (!operation.wasSuccessful()) throw operation.getError();
      count += operation.records.length;
    }
    return count;
  };
  const readPlainly = async () => {
    let count = 0;
    for (const path of replay.answers.keys()) count += (await replay.readPlainly(path)).d.results.length;
    return count;
  };

  const times: Record<"own" | "plain", number[]> = { own: [], plain: [] };
  // Rounds -3 to -1 are run and checked but not timed, which leaves nine times for each way; their
  // median is the fifth smallest.
  for (let round = -3; round < rounds; round++) {
    for (const [name, read] of [
      ["own", readAll],
      ["plain", readPlainly],
    ] as const) {
      // Comes before the clock starts, so the settling isn't part of either time.
      await settle();
      const started = performance.now();
      expect(await read()).toBe(pages * pageSize);
      if (round >= 0) times[name].push(performance.now() - started);
    }
  }
  const [own, plain] = [median(times.own), median(times.plain)];
  console.log(
    `10,000 contacts of ${Contact.getColumnNames().length} columns read in pages: ${own.toFixed(0)} ms; fetched and parsed plainly: ${plain.toFixed(0)} ms; ` +
      `${(own / plain).toFixed(2)} times (goal: at most 2)`,
  );
  // The goal of 2 is only printed; the test fails from 4 on.
  expect(own / plain).toBeLessThan(4);
  device.remove();
  replay.close();
  await started.close();
});
