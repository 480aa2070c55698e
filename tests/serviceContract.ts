// biome-ignore lint/suspicious/noExplicitAny: the client as scripts see it
type Client = any;

/**
 * One behaviour to check: the answer of `use` must equal `expected`, or `inBrowser` where the
 * variant is webkit and the clause has one.
 */
interface Clause {
  name: string;
  /** Runs in the client's script context: it uses nothing but its arguments and answers plain data. */
  use: (client: Client, server: string) => Promise<unknown>;
  /**
   * The answer goes through JSON before it is compared, so an undefined inside an array arrives as
   * null.
   */
  expected: unknown;
  /** What the browser variant answers, where that differs. */
  inBrowser?: unknown;
}

/** What the device's services do for the client, whatever carries its calls: in Node.js, over the bridge, in a browser. */
export const serviceContract: readonly Clause[] = [
  {
    name: "a transaction writes all of its rows or none",
    use: async ({ Sql }) => {
      const execute = (...sqls: string[]) =>
        new Promise<{ rows: { item(index: number): object } }[]>((success, failure) =>
          Sql.DBExecutor.executeSql({ sqls, success, failure }),
        );
      // The old table is dropped first, so that rows from an earlier run can't add to the count.
      await execute("DROP TABLE IF EXISTS [Kept]", "CREATE TABLE [Kept] ([Text] TEXT)");
      await execute("INSERT INTO [Kept] VALUES ('one')", "INSERT INTO [Kept] VALUES ('two')");
      // The second statement names a table that this clause never creates, so the batch fails
      // after a valid insert. If 'three' stayed, the count would be 3 and not 2.
      const broken = execute("INSERT INTO [Kept] VALUES ('three')", "INSERT INTO [Lost] VALUES (1)");
      // The rejection becomes a plain text, so that the clause goes on and can count what was
      // kept.
      const outcome = await broken.catch(() => "failed");
      const [result] = await execute("SELECT COUNT(*) AS [Count] FROM [Kept]");
      return [outcome, result?.rows.item(0)];
    },
    expected: ["failed", { Count: 2 }],
  },
  {
    name: "a file keeps its text, and a folder lists it",
    use: async ({ File, Directory }) => {
      // Turns a call with callbacks into a promise: `start` gets the pair and spreads it into the
      // call's own settings.
      const ask = <T>(start: (answers: object) => void) =>
        new Promise<T>((success, failure) => start({ success, failure }));
      await ask((answers) => Directory.create({ name: "Notes", ...answers }));
      // The space and the umlauts check that a name comes back from the listing exactly as it was
      // given, just as the text does.
      const file = await File.create({ name: "Notes/ä b.txt" });
      await file.write({ text: "ünï", shouldTruncate: false });
      const entries = await ask<{ name: string }[]>((answers) => Directory.getEntries({ name: "Notes", ...answers }));
      const text = await ask((answers) => File.readToEnd({ name: "Notes/ä b.txt", ...answers }));
      return [entries.map(({ name }) => name), text];
    },
    expected: [["ä b.txt"], "ünï"],
  },
  {
    name: "a file goes to the server and comes back; an empty one comes as no file",
    use: async ({ File, FileTransfer }, server) => {
      const ask = <T>(start: (answers: object) => void) =>
        new Promise<T>((success, failure) => start({ success, failure }));
      // The digit fills the first eight places of the identifier: 1 gives
      // 11111111-0000-4000-8000-000000000000. An id of two digits would make that part too long.
      const url = (id: number) =>
        `${server}0/ServiceModel/EntityDataService.svc/SysFileCollection(guid'${`${id}`.repeat(8)}-0000-4000-8000-000000000000')/Data`;
      const file = await File.create({ name: "sent.txt" });
      await file.write({ text: "content" });
      await ask((answers) => FileTransfer.upload({ url: url(1), path: "sent.txt", ...answers }));
      // The file comes back under another name, so the text read below can't be that of the local
      // file that was sent.
      await ask((answers) => FileTransfer.download({ url: url(1), name: "received.txt", ...answers }));
      // This clause uploads nothing under 2. The download still has to succeed, with an empty
      // answer, and must leave no file behind, which the last line checks.
      const empty = await ask((answers) => FileTransfer.download({ url: url(2), name: "none.txt", ...answers }));
      const text = await ask((answers) => File.readToEnd({ name: "received.txt", ...answers }));
      return [text, empty, await File.exists({ name: "none.txt" })];
    },
    expected: ["content", null, false],
  },
  {
    name: "the application knows its version, its folder and what the device can do",
    use: async ({ ApplicationInfo }) => {
      // The getters below answer at once and have no callback to report a failure, so the
      // initialization is awaited first; if it fails, the clause fails here.
      await new Promise<void>((success, failure) => ApplicationInfo.initialize({ success, failure }));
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
    use: async ({ util }, server) => {
      // The callback may get several arguments; only the first, whether the address was reached,
      // is kept.
      const isReachable = (url: string) =>
        new Promise((resolve) => util.isUrlReachable({ url, callback: (...answer: unknown[]) => resolve(answer[0]) }));
      return [await isReachable(server), await isReachable(`${server}elsewhere/`)];
    },
    expected: [true, false],
  },
  {
    name: "a server that is well answers a ping",
    use: ({ Connection }, server) => {
      // Failure resolves to false instead of rejecting, because a server that doesn't answer
      // properly is an expected result here. `Promise.all` keeps the order of the list, so the
      // answers are [true, false] whichever ping ends first.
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
    use: async ({ Connection }) => {
      // This one answers through a callback, while the two calls below return their values
      // directly.
      const isConnected = await new Promise((resolve) => Connection.isConnected(resolve));
      return [isConnected, Connection.isOnline(), Connection.getNetworkType()];
    },
    expected: [true, true, "wifi"],
    inBrowser: [true, true, "unknown"],
  },
  {
    name: "texts come in the device's language",
    use: async ({ core, LS }) => {
      // The texts are read only after this has ended, as the initialization answers through
      // callbacks.
      await new Promise<void>((success, failure) => core.GlobalizationManager.initialize({ success, failure }));
      return LS["Sys.Exception.Message.OkButton"];
    },
    expected: "OK",
  },
];
