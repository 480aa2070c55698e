/*
 * Plays random stories against a test server and checks that device and server agree at the end.
 * Each seed drives one generator, from which edits, erasures by others and troubles during export
 * are drawn in turn, so one draw more or less changes the rest of the story. The tests share a
 * single client, which is reset before each story. After three troubled rounds an undisturbed
 * export has to settle whatever is left.
 */
import { afterAll, beforeAll, describe, expect, test } from "vitest";
import { id } from "../../../dev/server/tests/smallCompany";
import { type Deed, ExportingClient } from "../../../tests/exportingClient";

let client: ExportingClient;
beforeAll(async () => {
  client = await ExportingClient.start();
});
afterAll(() => client.close());

/** Answers numbers from 0 up to the one given, the same for each seed. */
type Chance = (below: number) => number;

function chance(seed: number): Chance {
  let state = seed;
  return (below) => {
    // Math.imul multiplies in 32 bits, and the unsigned shift keeps the state from 0 to below 2 **
    // 32, so the quotient stays below 1. Seed 1 gives 1015568748, about 0.236 of the range, and
    // next(6) answers 1.
    state = (Math.imul(state, 1664525) + 1013904223) >>> 0;
    return Math.floor((state / 2 ** 32) * below);
  };
}

/** Each model with a column by which its records are known. */
const models = { Account: "PrimaryContact", Contact: "WakesAt", Activity: "Minutes", ContactCommunication: "Number" };
type ModelName = keyof typeof models;
const names = Object.keys(models) as ModelName[];

type Records = Awaited<ReturnType<ExportingClient["read"]>>;
/**
 * A record counts as one of the model if it has the column at all, even with null in it.
 */
const idsOf = (records: Records, model: ModelName) =>
  Object.keys(records).filter((id) => models[model] in (records[id] ?? {}));

/** Does something to some record, as the device has them by now. */
async function workAtRandom(next: Chance): Promise<Deed> {
  const here = await client.read("here");
  // An empty list still uses up a draw: next(0) is 0, and the answer is undefined.
  const pick = <T>(list: readonly T[]) => list[next(list.length)];
  const model = pick(names) as ModelName;
  const name = `${model} ${next(1000)}`;
  const Contact = pick(idsOf(here, "Contact")) ?? null;
  // The values of all four models are built before one is chosen, so the account is drawn whatever
  // the model is.
  const values = {
    Account: { Name: name, PrimaryContact: Contact },
    Contact: { Name: name, Account: pick(idsOf(here, "Account")) ?? null, Owner: Contact },
    Activity: { Title: name, Contact },
    ContactCommunication: { Number: name },
  }[model];
  // Six identifiers per model, such as 510 to 515 for contacts, are few enough that a story comes
  // back to the same records.
  const made = id(500 + 10 * names.indexOf(model) + next(6));
  const chosen = next(3) === 0 ? made : (pick(idsOf(here, model)) ?? made);
  const isNew = !(chosen in here);
  // A detail stays with its record.
  if (isNew && model === "ContactCommunication") Object.assign(values, { Contact });
  const deed = { model, id: chosen, values: !isNew && next(4) === 0 ? null : values, isNew };
  await client.do(deed);
  return deed;
}

/** Exports while something goes wrong; answers what it was, and what came of it. */
async function exportInTrouble(next: Chance, isBatch: boolean): Promise<unknown[]> {
  const { controls } = client.started.server;
  // Drawn even for troubles that don't use it, which keeps the number of draws the same.
  const match = { nth: 1 + next(6), times: next(2) ? 1 : ("always" as const) };
  const troubles: Record<string, () => void> = {
    "lost on its way": () => controls.rule({ match, do: { drop: "before" } }),
    "lost on its way back": () => controls.rule({ match, do: { drop: "after" } }),
    "not now": () => controls.rule({ match, do: { status: 503 } }),
    "signed out": () => controls.expire(),
    "no right to write": () => controls.rights({ model: "Contact", write: false }),
    "no right to erase": () => controls.rights({ model: "*", delete: false }),
    "given up": () => controls.rule({ match, do: { hold: "request" } }),
    killed: () => controls.rule({ match, do: { hold: "request" } }),
  };
  // The number has to equal the count of troubles above, or some would never be drawn.
  const trouble = Object.keys(troubles)[next(8)] as string;
  troubles[trouble]?.();
  // Not awaited yet, since a held request would keep the export from ending before it is released
  // below.
  const ended = client.export();
  if (trouble === "killed" || trouble === "given up") {
    // The export may end without ever meeting the rule; waiting for the held request alone could
    // then last forever.
    await Promise.race([ended, controls.held({ name: "request" })]);
    if (trouble === "given up") await client.call("({ RequestManager }) => RequestManager.abortRequests()");
    controls.release({ name: "request" });
  }
  if (trouble === "killed") {
    await client.restart();
    await client.choose(isBatch);
  }
  // After a restart nobody waits for the export that was cut off.
  const end = trouble === "killed" ? null : await ended;
  // Whichever trouble it was, rules and rights are put back, so that the next round begins without
  // them.
  controls.rules.restore([]);
  controls.rights({ model: "Contact", write: true });
  controls.rights({ model: "*", delete: true });
  return [trouble, match, end];
}

/** Others erase a record of which the device has a copy, if nothing refers to it at the server. */
async function eraseByOthers(next: Chance): Promise<string> {
  const there = await client.read("at the server");
  const model = names[next(names.length)] as ModelName;
  const ids = idsOf(there, model);
  // With no records of the model the identifier is "none", which matches no record in the final
  // comparison.
  const erased = ids[next(ids.length)] ?? "none";
  try {
    client.started.server.controls.row({ model, id: erased, values: null });
    return erased;
  } catch {
    return "none";
  }
}

describe.each([
  ["one by one", false],
  ["in batches", true],
])("whatever happens to changes that are sent %s", (_, isBatch) => {
  // Seeds run from 1 to 15 unless SEEDS asks for another number.
  test.each(Array.from({ length: Number(process.env.SEEDS ?? 15) }, (_, place) => place + 1))(
    "the server has them in the end, and the device what the server has: %i",
    async (seed) => {
      const next = chance(seed);
      await client.reset();
      await client.choose(isBatch);
      const story: unknown[] = [];
      const erased = new Set<string>();
      for (let round = 0; round < 3; round++) {
        for (let left = 1 + next(6); left > 0; left--) story.push(await workAtRandom(next));
        // Odd seeds go without erasures by others, so there both sides must match with no
        // allowance.
        if (seed % 2 === 0) {
          erased.add(await eraseByOthers(next));
          story.push(["erased by others", [...erased].at(-1)]);
        }
        story.push(await exportInTrouble(next, isBatch));
      }
      story.push(await client.export());
      // The whole story goes into the message of a failed expectation, to show what led to it.
      const told = story.map((entry) => JSON.stringify(entry)).join("\n");
      expect(await client.waiting(), told).toEqual([]);
      const [here, there] = [await client.read("here"), await client.read("at the server")];
      // Only an import learns what others have erased.
      for (const [id, { Contact }] of Object.entries(here)) {
        // If others erased a contact, the device may keep both it and a record whose Contact names
        // it; both are left out of the comparison. A record that the server lacks for another
        // reason stays in and fails the test.
        if (!(id in there) && (erased.has(id) || erased.has(String(Contact)))) delete here[id];
      }
      expect(here, told).toEqual(there);
    },
  );
});
