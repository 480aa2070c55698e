import { expect, test } from "vitest";
import { Phone } from "./phone";

type Script = any;

test("every entry page answers the published names", async () => {
  const phone = new Phone();
  for (const file of ["LoginPage.html", "MobileMainPage.html", "SyncServicePage.html"]) {
    const page = await phone.open(file);
    const names = await page.evaluate(() => {
      const { Quovane } = globalThis as Script;
      return [typeof Quovane.core.Router.route, typeof Quovane.define, typeof Quovane.KeyedCollection];
    });
    expect(names).toEqual(["function", "function", "function"]);
  }
  expect(phone.errors).toEqual([]);
  await phone.close();
});

test("a script's class extends one of the client's, with options, hooks and base calls", async () => {
  const phone = new Phone();
  const page = await phone.open();
  const result = await page.evaluate(() => {
    const { Quovane } = globalThis as Script;
    Quovane.define("Quovane.configuration.Tally", {
      extend: "Quovane.KeyedCollection",
      options: { unit: "pieces" },
      updateUnit(unit: string) {
        (this as Script).label = unit.toUpperCase();
      },
      add(this: Script, ...args: unknown[]) {
        return `${this.callBase(...args)} ${this.label}`;
      },
    });
    const tally = new Quovane.configuration.Tally({ unit: "boxes" });
    return [tally.add("a", 3), tally.getCount(), tally instanceof Quovane.KeyedCollection];
  });
  expect(result).toEqual(["3 BOXES", 1, true]);
  await phone.close();
});

test("a row written through the bridge outlives a reload, and a second context reads it", async () => {
  const phone = new Phone();
  const run = (
    page: Awaited<ReturnType<Phone["open"]>>,
    action: string,
    connection: string | null,
    ...texts: string[]
  ) =>
    page.evaluate(
      ([action, connection, texts]) =>
        new Promise((resolve, reject) => {
          const call = (name: unknown, args: unknown[], done: (value: unknown) => void) =>
            (globalThis as Script).QVHost.call(done, reject, "QVDBEnginePlugin", name, args);
          call("openDatabase", [connection], () => call(action, [connection, texts], resolve));
        }),
      [action, connection, texts] as const,
    );
  const main = await phone.open();
  await run(
    main,
    "executeBatchChange",
    null,
    "CREATE TABLE [Note] ([Text] TEXT)",
    "INSERT INTO [Note] VALUES ('kept')",
  );
  await main.reload();
  const background = await phone.open("SyncServicePage.html");
  for (const [page, connection] of [
    [main, null],
    [background, "synServiceConnection"],
  ] as const) {
    const rows = await run(
      page,
      "executeBatchSelect",
      connection,
      "SELECT [Text] FROM [Note] ORDER BY [Text] COLLATE UNICODE",
    );
    expect(rows).toEqual([{ rows: [{ Text: "kept" }] }]);
  }
  await phone.close();
});
