/*
 * Holds a table of small scripts with the answers expected of them, and makes one test of each.
 * Every script runs in the client, gets the address of the business server and returns plain
 * values, which the test compares with what a native client or a browser should give. Services
 * that answer through callbacks are wrapped in promises, so that a script can return their
 * answers.
 */
import { expect, test } from "vitest";
import type { Script } from "./client";
import type { Place } from "./device";

interface Clause {
  name: string;
  /** Runs in the client's script context, with the address of a business server. */
  use(server: string): Promise<unknown>;
  /**
   * Compared by toEqual. It also holds for the browser as long as inBrowser is left out.
   */
  expected: unknown;
  /** What the browser variant answers, where that differs. */
  inBrowser?: unknown;
}

const clauses: readonly Clause[] = [
  {
    name: "a transaction writes all of its rows or none",
    use: async () => {
      const { Quovane, call, outcome } = globalThis as Script;
      const { DBExecutor } = Quovane;
      await call(DBExecutor, "executeSql", { sqls: ["CREATE TABLE [Kept] ([Text] TEXT)"] });
      await call(DBExecutor, "executeSql", {
        sqls: ["INSERT INTO [Kept] VALUES ('one')", "INSERT INTO [Kept] VALUES ('two')"],
      });
      // The first statement would succeed alone, the second names a table that doesn't exist. If
      // the first one stayed, the count below would be 3 instead of 2.
      const broken = ["INSERT INTO [Kept] VALUES ('three')", "INSERT INTO [Lost] VALUES (1)"];
      // This one has to fail, so it goes through outcome, which hands back the type of the failure
      // as a value.
      const { type } = await outcome(DBExecutor, "executeSql", { sqls: broken });
      const [[result]] = await call(DBExecutor, "executeSql", { sqls: ["SELECT COUNT(*) AS [Count] FROM [Kept]"] });
      return [type, result.rows.item(0)];
    },
    expected: ["SqlException", { Count: 2 }],
  },
  {
    name: "the application knows its version, its folder and what the device can do",
    use: async () => {
      const { ApplicationInfo } = (globalThis as Script).Quovane;
      return [
        ApplicationInfo.getVersion().value,
        ApplicationInfo.getProperty("RootAppDirectory"),
        ApplicationInfo.getIsSystemFeatureEnabled("telephony"),
      ];
    },
    expected: ["7.14.2", "Pellium700", true],
    inBrowser: ["7.x", "Pellium700", true],
  },
  {
    name: "a server of ours is known by its answer",
    use: (server) => {
      const { util } = (globalThis as Script).Quovane;
      const isReachable = (url: string) =>
        new Promise((resolve) => util.isUrlReachable({ url, callback: (...answer: unknown[]) => resolve(answer[0]) }));
      // The address ends with a slash, so the second one becomes "/business/elsewhere/": the same
      // host and port, but a place where no such answer comes from.
      return Promise.all([isReachable(server), isReachable(`${server}elsewhere/`)]);
    },
    expected: [true, false],
  },
  {
    name: "a server that is well answers a ping",
    use: (server) => {
      const { Connection } = (globalThis as Script).Quovane;
      // Both callbacks resolve the promise, so a failed ping becomes false and doesn't break off
      // the Promise.all.
      const isAlive = (serverUrl: string) =>
        new Promise((resolve) =>
          Connection.ping({ serverUrl, success: () => resolve(true), failure: () => resolve(false) }),
        );
      return Promise.all([isAlive(server), isAlive(`${server}elsewhere/`)]);
    },
    expected: [true, false],
  },
  {
    name: "the connection is there, and known by its kind",
    use: async () => {
      const { Connection } = (globalThis as Script).Quovane;
      // Only this answer comes through a callback. The two calls below return theirs directly.
      const isConnected = await new Promise((resolve) => Connection.isConnected(resolve));
      return [isConnected, Connection.isOnline(), Connection.getNetworkType()];
    },
    expected: [true, true, "wifi"],
    inBrowser: [true, true, "unknown"],
  },
  {
    name: "certificates for the sign-in lie in the application's folder",
    use: async () => {
      const { Quovane, call } = globalThis as Script;
      // Both files lie in the application's folder, but on a native client only the one ending in
      // ".pfx" may be listed.
      for (const name of ["me.pfx", "notes.txt"]) await Quovane.File.create({ name: `Pellium700/${name}` });
      return (await call(Quovane.NativeUtils, "getCertificatePaths"))[0];
    },
    expected: ["me.pfx"],
    inBrowser: ["file"],
  },
  {
    name: "texts come in the device's language",
    use: async () => {
      const { Quovane, call } = globalThis as Script;
      // The text is read only after this has finished.
      await call(Quovane.core.GlobalizationManager, "initialize");
      return Quovane.LS["Sys.Exception.Message.OkButton"];
    },
    expected: "OK",
  },
];

export function serviceContract(at: Place): void {
  // The default makes inBrowser the same as expected for clauses that don't name it, so the
  // comparison below needs no further case.
  test.each(clauses)("$name", async ({ use, expected, inBrowser = expected }) => {
    const answer = await at.client.run(use, `${at.server.address}/business/`);
    expect(answer).toEqual(at.isNative ? expected : inBrowser);
  });
}
