/*
 * Reads records through both query services as one user whose culture changes from English to
 * German. Names from small tables must follow the culture, while an account's name stays as
 * written. The server starts once, before the test, and closes after it.
 */
import { afterAll, expect, test } from "vitest";
import { startServer } from "./servers";
import { Caller } from "./tests/client";
import { id } from "./tests/smallCompany";

const started = await startServer();
afterAll(() => started.close());

test("users read in their own language what they choose from, and as it stands what people have written", async () => {
  const { controls } = started.server;
  const caller = new Caller(started);
  await caller.signIn();
  const headers = { accept: "application/json" };
  const find = async (query: string) =>
    (await (await caller.send(`0/ServiceModel/EntityDataService.svc/${query}`, { headers })).json()).d.results;
  const select = async (rootSchemaName: string, columnPath: string) => {
    const columns = { items: { Shown: { expression: { expressionType: 0, columnPath } } } };
    const body = { rootSchemaName, columns };
    const { rows } = await (await caller.send("0/DataService/json/SyncReply/SelectQuery", { body })).json();
    return rows.map(({ Shown }: { Shown: string }) => Shown);
  };
  // This account bears the name of a stage: if every text were translated, it would read
  // "Gewonnen" in the German round.
  controls.row({ model: "Account", id: id(1), values: { Name: "Won" } });

  for (const [CultureName, stage, category] of [
    ["en-GB", "Won", "Call"],
    ["de-DE", "Gewonnen", "Anruf"],
  ] as const) {
    // The culture changes under the same sign-in, so the next requests must already follow it.
    controls.user({ account: "ann", values: { CultureName } });
    // Whatever the language, the configuration's conditions name what they mean in English.
    const [deal] = await find("DealCollection?$top=1&$expand=Stage&$filter=Stage/Name eq 'Won'");
    expect(deal.Stage.Name).toBe(stage);
    expect(await select("Activity", "Category.Name")).toContain(category);
    expect(await select("Account", "Name")).toContain("Won");
  }
});
