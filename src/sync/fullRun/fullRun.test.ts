import { afterEach, beforeEach, expect, test } from "vitest";
import { SyncSteps } from "#core/vocabulary/enums";
import { id } from "../../../dev/server/tests/smallCompany";
import { type RunEnd, SynchronizingClient } from "../../../tests/synchronizingClient";

let client: SynchronizingClient;
const expectSame = async () => expect(await client.read("here")).toEqual(await client.read("at the server"));
beforeEach(async () => {
  client = await SynchronizingClient.start();
});
afterEach(() => client.close());

test("after a run both sides have the same records, whoever changed them", async () => {
  const first = await client.synchronize();
  const { Structure, ExportData, ImportData, MergeData } = SyncSteps;
  const told = (name: string, { told }: RunEnd) => told.filter((entry) => (entry as string[])[0] === name);
  const steps = (...steps: number[]) => steps.map((step) => ["completed", step]);
  expect(first).toMatchObject({ end: "success", result: false });
  expect(told("completed", first)).toEqual(steps(Structure, ExportData, ImportData));
  expect(told("begin", first).slice(0, 4)).toEqual([
    ["begin", Structure, 8],
    ["begin", ImportData, "SysImage", 1],
    ["begin", ImportData, "Account", 2],
    ["begin", ImportData, "Contact", 4],
  ]);
  await expectSame();

  await client.do(
    { model: "Contact", id: id(2), values: { Name: "Benjamin" } },
    { model: "Contact", id: id(11), values: { Id: id(11), Name: "Cy" }, isNew: true },
  );
  client.controls.row({ model: "Contact", id: id(3), values: { Name: "Julia" } });
  client.controls.row({ model: "Contact", id: id(4), values: null });
  const second = await client.synchronize();
  expect(second).toMatchObject({ end: "success", result: false });
  expect(told("completed", second)).toEqual(steps(Structure, ExportData, ImportData, MergeData));
  await expectSame();
  const names = Object.values(await client.read("here")).map(({ Name }) => Name);
  expect(names).toEqual(expect.arrayContaining(["Benjamin", "Cy", "Julia"]));
  expect(names).not.toContain("100% <b>");
});

const change = (name: string) => client.do({ model: "Contact", id: id(2), values: { Name: name } });

test("wherever a run fails, the next one makes up for it", async () => {
  await client.synchronize();
  const failures: [path: string, end: string][] = [
    ["getSystemInfo", "failure"],
    ["AuthService.svc/Login", "failure"],
    ["AdminUnitFeatureState", "failure"],
    ["getAppMetadata", "failure"],
    ["loadSysData", "failure"],
    ["DuplicatesHistory", "success"],
    ["ContactCollection(guid", "failure"],
    ["$batch", "failure"],
    ["ContactCollection?", "failure"],
  ];
  for (const [path, end] of failures) {
    await change(path);
    client.controls.row({ model: "Activity", id: id(201), values: { Title: path } });
    client.controls.rule({ match: { path }, do: { status: 503 } });
    expect([path, (await client.synchronize()).end]).toEqual([path, end]);
    expect([path, (await client.synchronize()).end]).toEqual([path, "success"]);
    await expectSame();
  }
});
