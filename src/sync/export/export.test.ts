import { afterAll, beforeAll, beforeEach, describe, expect, test } from "vitest";
import { ann, id } from "../../../dev/server/tests/smallCompany";
import { ExportingClient } from "../../../tests/exportingClient";

let client: ExportingClient;
beforeAll(async () => {
  client = await ExportingClient.start();
});
beforeEach(() => client.reset());
afterAll(() => client.close());

describe.each([["one by one", false]])("changes that are sent %s", (_, isBatch) => {
  beforeEach(() => client.choose(isBatch));

  test("reach the server", async () => {
    await client.do(
      { model: "Account", id: id(501), values: { Name: "Acme" }, isNew: true },
      { model: "Contact", id: id(502), values: { Name: "Cem", Account: id(501) }, isNew: true },
      { model: "Contact", id: ann, values: { Name: "Anna" } },
      { model: "Activity", id: id(201), values: null },
    );
    expect(await client.export()).toEqual(["success"]);
    expect(await client.read("here")).toEqual(await client.read("at the server"));
    expect(await client.waiting()).toEqual([]);
  });
});
