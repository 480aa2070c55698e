/*
 * Measures the time from a search in a lookup field's picker to the rows that answer it, among
 * 100,000 contacts in a browser page. The test first has the page make the records, then runs each
 * kind of search there and reports medians. `fill` and `search` travel to the page as source text,
 * so they can use only their arguments and the page's own globals, not the imports or constants
 * here.
 */
import { afterAll, expect, test } from "vitest";
import { Phone } from "../tests/browser/phone";
import { declare, descriptions, install } from "../tests/offlineStory";
import { median } from "./quantiles";

// biome-ignore lint/suspicious/noExplicitAny: the client as scripts see it
type Client = any;

const phone = new Phone();
afterAll(() => phone.close());

/** Contacts with the names of people, each with an account. */
async function fill({ DBExecutor }: Client): Promise<void> {
  // Cuts four letters out of the string at a place that follows from the number. For 16, 16 * 7919
  // ends in 4, so it starts at 17 and gives Emma; the last name starts at 5 and gives Rama, which
  // makes "Emma Rama16".
  const first = "substr('AnnaBoraCaroDinoEmmaFinnGretHugoInesJudy', ([i] * 7919) % 10 * 4 + 1, 4)";
  const last = "substr('LindRamaOkafWebeTanaBondSolbMarcZielAmra', ([i] / 10) % 10 * 4 + 1, 4)";
  const sqls = [
    "INSERT INTO [Account] ([Id], [Name]) VALUES ('a', 'Acme')",
    `WITH RECURSIVE [n] ([i]) AS (SELECT 1 UNION ALL SELECT [i] + 1 FROM [n] WHERE [i] < 100000)
      INSERT INTO [Contact] ([Id], [Name], [AccountId]) SELECT [i], ${first} || ' ' || ${last} || [i], 'a' FROM [n]`,
  ];
  await new Promise((success, failure) => DBExecutor.executeSql({ sqls, success, failure }));
}

/** Opens a lookup field's picker; answers how many milliseconds lie between a search and the rows that it finds. */
async function search(client: Client, texts: string[]): Promise<number[]> {
  client.StructureLoader.modelsCache.push("Contact");
  client.sdk.LookupGridPage.setSubtitleColumns("Contact", ["Account"]);
  client.sdk.LookupGridPage.setSearchColumns("Contact", ["Name", "Account"]);
  const field = new client.LookupEdit({ modelName: "Contact", label: "Contact" });
  field.renderTo(document.body);
  field.showPicker();
  await stage.settle();
  const picker = field.getPicker();
  const times: number[] = [];
  for (const text of texts) {
    picker.getSearchInput().setValue(text);
    const started = performance.now();
    picker.getSearchInput().change();
    // Counts on the load coming after `change` has returned, as the listener is only added now.
    // `single` takes it off again before the next text.
    await new Promise((done) => field.getStore().on("load", done, null, { single: true }));
    const rows = [...picker.element.dom.querySelectorAll(".x-list-item .x-list-title")];
    // The percent sign belongs to the search and not to the name: `%o Ra` has to find a title with
    // "o ra" in it, such as "Hugo Rama13". A wrong or missing first row throws, so its time never
    // counts.
    const wanted = text.replace("%", "").toLowerCase();
    if (!rows[0]?.textContent.toLowerCase().includes(wanted)) throw new Error(`${text} found ${rows[0]?.textContent}`);
    times.push(performance.now() - started);
    await stage.settle();
  }
  return times;
}

test("searching a lookup of 100,000 records, from the request to the rows", async () => {
  const page = await phone.open("gallery.html#empty");
  // Builds a call as text, with `Quovane` as the first argument and the others written as JSON, so
  // only values that JSON can carry get across.
  const call = (use: unknown, ...args: unknown[]): Promise<unknown> =>
    page.evaluate(`(${use})(Quovane${args.map((arg) => `, ${JSON.stringify(arg)}`).join("")})`);
  await call((client: Client) => client.PlatformInitializer.initialize("hybrid"));
  await page.evaluate(() => stage.show("screen"));
  await call(install, descriptions);
  await call(declare, descriptions);
  await call(fill);
  const kinds = {
    "how a name begins": ["h", "Hugo", "Hugo Web", "ines", "J"],
    "what it holds": ["%web", "%o Ra", "%99"],
  };
  for (const [kind, texts] of Object.entries(kinds)) {
    // The texts take turns, four times over. With three texts, the times at 0, 3, 6 and 9 belong
    // to the first one, which is how the remainder below sorts them.
    const rounds = Array.from({ length: 4 }, () => texts).flat();
    const times = (await call(search, rounds)) as number[];
    const worst = Math.max(
      ...texts.map((_text, index) => median(times.filter((_, place) => place % texts.length === index))),
    );
    console.log(`${kind}: ${median(times).toFixed(0)} ms, the slowest text ${worst.toFixed(0)} ms (goal: 100)`);
    // The goal is reported, not enforced, since a busy machine may miss it; beyond this something is broken.
    expect(median(times)).toBeLessThan(1000);
  }
}, 300_000);
