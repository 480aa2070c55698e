/*
 * Compares the client's import of 10,000 contacts with fetching, parsing and writing the same data
 * plainly. A first import, which isn't timed, fills the replay with the server's answers and
 * records the client's statements. The timed rounds then take both ways in turn, fed from the
 * replay and writing to the same database.
 */
import { expect, test } from "vitest";
import { openDatabase } from "../dev/host/services/database";
import { startServer } from "../dev/server/servers";
import { testDevice } from "../tests/scriptContext";
import { bindTo, describeModels, oneByOne, Replay, settle, startBuiltClient } from "./builtClient";
import { crowd } from "./crowd";
import { median } from "./quantiles";

const count = 10_000;
const rounds = 9;

test("importing 10,000 contacts with two lookups", async () => {
  const device = testDevice();
  const started = await startServer({ company: crowd(count) });
  const replay = await new Replay().start();
  /** The statements of each transaction, as the device gets them. */
  let batches: string[][] | null = [];
  const client = await startBuiltClient(device, describeModels("Account", "Contact", "Activity"), {
    fetch: replay.fetchFor(device),
    // Transactions that don't begin with contacts are ignored, and so are all once the list is set
    // to null after the first import.
    onBatch: (texts) => texts[0]?.includes("INTO [Contact]") && batches?.push(texts),
  });
  await bindTo(started, client);

  const importAll = () =>
    new Promise((success, failure) =>
      client.Sync.DataImportSyncModule.synchronize({
        ...{ modelNames: ["Contact"], pageSize: 100, pagesPerLoad: 5, ignoreModelLastSyncDate: true },
        modelDataImportConfig: [{ Name: "Contact", SyncColumns: ["Name", "Account", "Owner", "BirthDate", "Email"] }],
        ...{ success, failure },
      }),
    );
  await importAll();
  const texts = batches.map(oneByOne);
  batches = null;
  // One statement for each contact shows that splitting the client's statements lost no rows.
  expect(texts.flat()).toHaveLength(count);
  const bare = openDatabase(device.files);
  const doPlainly = async () => {
    // The list is made anew for each run because splice empties it. The answers keep the order in
    // which they were first stored, and five pages are taken before each transaction, as the
    // client is told with pagesPerLoad.
    const paths = [...replay.answers.keys()].filter((path) => path.includes("ContactCollection?"));
    for (const batch of texts) {
      await Promise.all(paths.splice(0, 5).map(replay.readPlainly));
      bare.exec("BEGIN IMMEDIATE");
      for (const text of batch) bare.exec(text);
      bare.exec("COMMIT");
    }
  };

  const times: Record<"own" | "plain", number[]> = { own: [], plain: [] };
  for (let round = -3; round < rounds; round++) {
    for (const [name, work] of [
      ["own", importAll],
      ["plain", doPlainly],
    ] as const) {
      // Both ways start with an empty table, so that rows of the previous run are neither met nor
      // counted.
      bare.exec("DELETE FROM [Contact]");
      await settle();
      const started = performance.now();
      await work();
      if (round >= 0) times[name].push(performance.now() - started);
      expect(bare.prepare("SELECT count(*) AS [count] FROM [Contact]").get()).toMatchObject({ count });
    }
  }
  const [own, plain] = [median(times.own), median(times.plain)];
  console.log(
    `10,000 contacts with two lookups imported: ${own.toFixed(0)} ms; fetched, parsed and written plainly: ${plain.toFixed(0)} ms; ` +
      `${(own / plain).toFixed(2)} times (goal: at most 2)`,
  );
  expect(own / plain).toBeLessThan(4);
  bare.close();
  device.remove();
  replay.close();
  await started.close();
});
