/*
 * Drives the native services of one client against one running server and checks what they answer,
 * in success and in failure. Both tests share server, device and client, so cookies, settings and
 * rights that one step leaves behind meet the next, and each test signs in for itself. The
 * server's controls and the device's settings bring about the failures.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { callClient } from "../../tests/offlineClient";
import { startOnline } from "../../tests/onlineClient";
import { type ScriptContext, testDevice } from "../../tests/scriptContext";
import { type StartedServer, startServer } from "../server/servers";
import { ann, smallCompany } from "../server/tests/smallCompany";

let started: StartedServer;
const device = testDevice();
let client: ScriptContext;

beforeAll(async () => {
  started = await startServer({ company: smallCompany });
  client = await startOnline(device, started);
});
afterAll(async () => {
  // The client goes first, since it uses both the device and the server.
  client.kill();
  device.remove();
  await started.close();
});

/** Calls a native service as the client does; answers its value, or its failure in a list. */
function ask(service: string, action: string, ...args: unknown[]): Promise<unknown> {
  // A failure resolves the promise too, so it is compared like a value: errorType 5 arrives as a
  // list with one object. A select's success is also a list; its content tells them apart.
  return new Promise((answer) =>
    client.run("QVEnvironment").callHost(answer, (failure: unknown) => answer([failure]), service, action, args),
  );
}
/**
 * An action without an answer becomes null first, since JSON.parse would throw on undefined.
 */
const plain = async (answer: Promise<unknown>) => JSON.parse(JSON.stringify((await answer) ?? null));

const select = (columns: unknown[], more: object = {}) => ({ rootSchemaName: "Contact", type: 0, columns, ...more });

test("native services share the session of the pages, both ways", async () => {
  const { address } = started;
  // Nobody has signed in yet, so this has to come before the first login.
  expect(await plain(ask("QVQueryExecutorPlugin", "executeSelect", select(["Id"]), 1))).toMatchObject([
    { errorType: 6, data: { statusCode: 401 } },
  ]);
  await ask("QVAuthEnginePlugin", "login");
  const token = await ask("QVCookie", "getCSRF", address);
  // The type is checked as well, or two missing values would count as equal.
  expect([typeof token, token]).toEqual(["string", await ask("QVCookie", "get", address, "ORVCSRF")]);
  const isAuthorized = (Quovane: any) =>
    new Promise((success, failure) => Quovane.AuthService.getIsAuthorized({ success, failure }));
  expect(await callClient(client, isAuthorized)).toBe(true);
  await ask("QVServicesPlugin", "MainMenuService_logout");
  expect([await callClient(client, isAuthorized), await ask("QVCookie", "getCSRF", address)]).toEqual([false, ""]);
  await ask("QVAuthEnginePlugin", "login");
  // No logout this time: losing the cookies is enough to end the session for the pages.
  await ask("QVCookie", "clearAll");
  expect(await callClient(client, isAuthorized)).toBe(false);
});

test("queries reach the data service in its form, and can be aborted", async () => {
  await ask("QVAuthEnginePlugin", "login");
  const { controls } = started.server;
  const where = (value: string) => ({
    filterType: 6,
    logicalOperation: 0,
    isEnabled: true,
    items: {
      a: {
        filterType: 1,
        comparisonType: 3,
        isEnabled: true,
        leftExpression: { expressionType: 0, columnPath: "Id" },
        rightExpression: { expressionType: 2, parameter: { dataValueType: 0, value } },
      },
    },
  });
  const named = { alias: "who", expression: { expressionType: 0, columnPath: "Name" } };
  const query = select(["Id", named], { filters: where(ann), key: "a" });
  const found = [{ rows: [{ Id: ann, who: "Ann O'Neil" }], rowConfig: expect.anything() }];
  expect(await plain(ask("QVQueryExecutorPlugin", "executeSelect", query, 1))).toEqual(found);
  const change = { rootSchemaName: "Contact", type: 3, filters: where(ann) };
  const queries = [query, change];
  // From here on deleting contacts is refused, so the batch fails as a whole, though its select
  // alone succeeds.
  controls.rights({ model: "Contact", delete: false });
  expect(await plain(ask("QVQueryExecutorPlugin", "executeBatch", { type: 4, queries, key: "b" }, 1))).toMatchObject([
    { errorType: 2, data: { statusCode: 500, responseText: expect.stringContaining("SecurityException") } },
  ]);
  expect(await plain(ask("QVQueryExecutorPlugin", "executeBatch", { type: 4, queries: [query] }, 1))).toEqual([found]);
  device.settings.connection = "none";
  expect(await plain(ask("QVQueryExecutorPlugin", "executeSelect", query, 1))).toEqual([{ errorType: 5 }]);
  device.settings.connection = "wifi";
  // Three actions with three bodies each: an answer without proper results counts as a failure,
  // even though its status is 200.
  for (const [action, asked] of Object.entries({
    executeSelect: query,
    executeDelete: change,
    executeBatch: { type: 4, queries: [change, change] },
  })) {
    for (const body of ["<html>Sign in to the network", { error: "Too many requests" }, { queryResults: [{}] }]) {
      controls.rule({ match: { path: "SyncReply" }, do: { status: 200, body } });
      expect(await plain(ask("QVQueryExecutorPlugin", action, asked, 1))).toMatchObject([
        { errorType: 2, data: { statusCode: 200 } },
      ]);
    }
  }
  controls.rule({ match: { path: "SelectQuery" }, do: { hold: "slow" } });
  const slow = ask("QVQueryExecutorPlugin", "executeSelect", query, 1);
  // The abort, which names the query by its key, has to meet a request under way. The server lets
  // go of it only after the failure has arrived.
  await controls.held({ name: "slow" });
  await ask("QVQueryExecutorPlugin", "abort", { key: "a" });
  expect(await plain(slow)).toMatchObject([{ errorType: 4 }]);
  controls.release({ name: "slow" });
  controls.setting({ code: "Answer", value: 42 });
  expect(await plain(ask("QVDataServicePlugin", "querySysSetting", "Answer"))).toEqual({
    id: expect.any(String),
    value: 42,
  });
});
