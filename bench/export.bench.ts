/*
 * Compares the client's export of 1,000 changed records with the bare sending of the same batch
 * request. Each round changes the records, lets the client export them, then fetches the request
 * from the server's log and sends it again through a plain caller. Both go to the same server.
 */
import { expect, test } from "vitest";
import { Caller } from "../dev/server/tests/client";
import { ann, id } from "../dev/server/tests/smallCompany";
import { type Deed, ExportingClient } from "../tests/exportingClient";
import { median } from "./quantiles";

const count = 1000;
const rounds = 9;

/**
 * The ids are the same in all rounds, while title and minutes depend on the round: record 5 gets 7
 * minutes in round 2 and 8 in round 3, so there is a change to export.
 */
const deeds = (round: number, isNew = false): Deed[] =>
  Array.from({ length: count }, (_, index) => ({
    ...{ model: "Activity", id: id(10_000 + index), isNew },
    values: { Title: `Call ${round}`, Contact: ann, Minutes: index + round },
  }));

test("exporting 1,000 changes in batches", async () => {
  const client = await ExportingClient.start();
  await client.choose(true);
  const caller = new Caller(client.started);
  await caller.signIn();
  // The records are created and exported before the clock starts, so that the rounds contain
  // updates alone.
  await client.do(...deeds(-4, true));
  await client.export();
  const times: Record<"own" | "plain", number[]> = { own: [], plain: [] };
  for (let round = -3; round < rounds; round++) {
    await client.do(...deeds(round));
    let started = performance.now();
    expect(await client.export()).toEqual(["success"]);
    if (round >= 0) times.own.push(performance.now() - started);
    const [sent] = client.started.server.controls
      .log()
      .filter(({ address }) => address.endsWith("$batch"))
      .slice(-1);
    const { method = "", address = "", headers = {}, body = "" } = sent ?? {};
    // The same request once more, by itself.
    const { "content-type": type = "" } = headers;
    started = performance.now();
    const answer = await caller.send(address.replace(/^\//, ""), {
      method,
      body,
      headers: { "content-type": type, continueiferror: "true" },
    });
    // Reading the answer to its end belongs to the time.
    await answer.text();
    if (round >= 0) times.plain.push(performance.now() - started);
    expect(answer.status).toBe(202);
  }
  const [own, plain] = [median(times.own), median(times.plain)];
  console.log(
    `1,000 changes exported: ${own.toFixed(0)} ms; their request alone: ${plain.toFixed(0)} ms; ` +
      `${(own / plain).toFixed(2)} times (goal: at most 2)`,
  );
  await client.close();
  expect(own / plain).toBeLessThan(5);
});
