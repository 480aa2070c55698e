/*
 * Lets two clients on one device change and save the same settings and records in overlapping
 * turns, then checks the database for lost or revived values. Seeded numbers choose the page, the
 * action and the pause after it. Beside the pages, a ledger notes when each value was given and
 * when its save had ended, and works out from this which values may stand in the end. A separate
 * connection prepares the rows and reads the outcome.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { openDatabase } from "../dev/host/services/database";
import { callClient, startClient, startWithModels } from "./offlineClient";
import { declare, descriptions, install } from "./offlineStory";
import { testDevice } from "./scriptContext";

/** What a page does when it is told to: this runs in the page's script context, and takes and gives plain values. */
const pageWork = (Quovane: any) => {
  const { CurrentUserInfo, MobileSettingsManager, QueryConfig, model } = Quovane;
  const records = new Map<string, any>();
  const details = (id: string) => records.get(id).Activities();
  /** Whether the work succeeded. */
  const outcome = (start: (answers: object) => void) =>
    new Promise<boolean>((tell) => start({ success: () => tell(true), failure: () => tell(false) }));
  return {
    startOver: () => CurrentUserInfo.initDefaultValues(),
    readSettings: () =>
      new Promise<void>((done) => {
        const take = (row: object | null) => done(row ? CurrentUserInfo.saveFromRecord(row) : undefined);
        MobileSettingsManager.load({ success: take });
      }),
    // Changes the page's memory only; the database hears of it with the next `saveAllSettings`.
    setProperty(column: string, value: string) {
      CurrentUserInfo[CurrentUserInfo.getPropertyName(column)] = value;
    },
    saveAllSettings: () =>
      outcome((answers) => MobileSettingsManager.save({ data: CurrentUserInfo.getData(), ...answers })),
    saveSetting: (column: string, value: string) =>
      outcome((answers) => MobileSettingsManager.save({ data: { [column]: value }, ...answers })),

    open: (id: string) =>
      new Promise<void>((done) => {
        model.Contact.load(id, { success: (record: object) => done(void records.set(id, record)) });
      }),
    set: (id: string, column: string, value: string) => records.get(id).set(column, value),
    details: (id: string): string[] =>
      details(id)
        .getRange()
        .map((detail: any) => `${detail.getId()} ${detail.get("Title")}`),
    addDetail: (id: string, Title: string) => void details(id).add({ Title, Contact: id }),
    setDetail: (id: string, place: number, title: string) => details(id).getAt(place)?.set("Title", title),
    removeDetail: (id: string, place: number) => details(id).removeAt(place),
    async save(id: string) {
      const queryConfig = new QueryConfig({ modelName: "Contact", attachAssociations: true });
      queryConfig.associationsConfig.add("Activities", new QueryConfig({ modelName: "Activity" }));
      // The query config names the Activities too, so details are saved along with their contact.
      // The record is committed only once this has succeeded.
      const isSaved = await outcome((answers) => records.get(id).save({ queryConfig, ...answers }));
      if (isSaved) records.get(id).commitWithAssociations();
      return isSaved;
    },
    // Erases through a new object, so the record that a page has open stays in `records` and can
    // still be changed and saved afterwards.
    erase: (id: string) => outcome((answers) => new model.Contact({ Id: id }).erase(answers)),
  };
};
type Page = ReturnType<typeof pageWork>;

/** A value that a page gave to a place, and since when it is known to be stored. */
interface Change {
  readonly page: Page;
  readonly value: string;
  readonly from: number;
  /**
   * Infinite until a save has ended: until then no change of the other page counts as a later one.
   */
  stored: number;
}

/** Knows what may stand in the database after all that two pages did. */
class Ledger {
  /**
   * Counts changes and saves alike, so no two moments are equal and each change gets a value of
   * its own, such as "v7".
   */
  private time = 0;
  private readonly changes = new Map<string, Change[]>();

  change(page: Page, place: string): Change {
    const from = ++this.time;
    const change = { page, value: `v${from}`, from, stored: Number.POSITIVE_INFINITY };
    this.changes.set(place, [...(this.changes.get(place) ?? []), change]);
    return change;
  }

  store(changes: readonly Change[]): void {
    // Taken after the save has ended. What the other page changed while it ran therefore has a
    // smaller number and counts as simultaneous.
    const now = ++this.time;
    for (const change of changes) change.stored = now;
  }

  /** Whether another change came after this one: of the same page, or when this one was stored already. */
  isOver(place: string, { page, from, stored }: Change): boolean {
    const later = this.changes.get(place)?.filter((other) => other.from > from) ?? [];
    // If page A changes at 1, B at 2, and A's save is noted at 3, either value may win. If A's
    // save is noted at 2 and B changes at 3, A's value is over and only "v3" may stand.
    return later.some((other) => other.page === page || other.from > stored);
  }

  /** For each place the values of which one must stand there. */
  expected(): [place: string, values: string[]][] {
    return [...this.changes].map(([place, changes]) => {
      // The list is never empty, because the latest change of a place has none after it.
      return [place, changes.filter((change) => !this.isOver(place, change)).map(({ value }) => value)];
    });
  }
}

/** Numbers below a limit, the same for the same seed. */
function random(seed: number) {
  let state = seed;
  return (limit: number) => {
    // The shift keeps the state an unsigned 32-bit number, so the quotient below stays under 1 and
    // the result under the limit. Seed 1 gives 1015568748, about 0.236 of the range: with limit 2
    // that is 0.
    state = (Math.imul(state, 1664525) + 1013904223) >>> 0;
    return Math.floor((state / 2 ** 32) * limit);
  };
}

const device = testDevice();
let pages: Page[];
let database: ReturnType<typeof openDatabase>;
beforeAll(async () => {
  const first = await startClient(device);
  await callClient(first, install, descriptions);
  await callClient(first, declare, descriptions);
  // The second client starts only after the first has finished installing and declaring, since
  // both use the same device.
  const contexts = [first, await startWithModels(device)];
  pages = contexts.map((context) => {
    // Failures are part of the programs.
    context.run("console = { log() {}, warn() {}, error() {} }");
    // The function travels as source text, so it may use only its parameter and the globals of the
    // page's context, nothing from this module.
    return context.run(`(${pageWork})(Quovane)`);
  });
  database = openDatabase(device.files);
});
afterAll(() => {
  database.close();
  device.remove();
});

const seeds = Array.from({ length: 12 }, (_, index) => index + 1);

/** Has one of the pages do something, then goes on after some turns of the event loop, whether it is done or not. */
async function interleave(seed: number, steps: number, step: (page: Page, pick: (limit: number) => number) => unknown) {
  const pick = random(seed);
  const running: unknown[] = [];
  for (let count = 0; count < steps; count++) {
    // The step is not awaited, so the next one may begin while it runs. A step must draw all its
    // numbers before its first await; otherwise timing would decide who gets which number, and a
    // seed would no longer repeat its program.
    running.push(step(pages[pick(2)] as Page, pick));
    for (let turns = pick(4); turns > 0; turns--) await new Promise(setImmediate);
  }
  await Promise.all(running);
}

test.each(seeds)("settings that two pages save at once all stay (seed %i)", async (seed) => {
  database.exec("DELETE FROM [SysMobileApplicationSettings]");
  for (const page of pages) page.startOver();
  const ledger = new Ledger();
  const drafts = new Map(pages.map((page) => [page, [] as Change[]]));
  const reading = new Set<Page>();
  const saveAll = async (page: Page) => {
    // Emptied before the save begins: what is changed while it runs belongs to the next save and
    // must not be noted as stored by this one.
    const changes = drafts.get(page)?.splice(0) ?? [];
    expect(await page.saveAllSettings()).toBe(true);
    ledger.store(changes);
  };
  // What one page saves with the whole row, the other one saves by name.
  const columns = [
    ["Login", "CultureName"],
    ["WorkplaceCode", "AuthScheme"],
  ];
  await interleave(seed, 80, async (page, pick) => {
    const [action, column, takesOver] = [pick(7), pick(2), pick(2) === 0];
    // Reading replaces the page's properties when it ends, so a change made meanwhile could vanish
    // from memory without ever being saved.
    if (reading.has(page)) return;
    const place = pages.indexOf(page);
    if (action < 2) {
      const name = columns[place]?.[column] as string;
      const change = ledger.change(page, name);
      drafts.get(page)?.push(change);
      page.setProperty(name, change.value);
    } else if (action < 4) await saveAll(page);
    else if (action < 6) {
      // Page 0 sets "Login" in memory and saves it with the row, while page 1 saves the same
      // column by name, and the other way round for "AuthScheme".
      const name = columns[1 - place]?.[column] as string;
      const change = ledger.change(page, name);
      expect(await page.saveSetting(name, change.value)).toBe(true);
      ledger.store([change]);
      // Otherwise the page's memory keeps an older value, which its next save of all settings must
      // not bring back.
      if (takesOver) page.setProperty(name, change.value);
    } else if (drafts.get(page)?.length === 0) {
      // Reached only without drafts, as reading would overwrite them.
      reading.add(page);
      await page.readSettings();
      reading.delete(page);
    }
  });
  // Stores the drafts that are left, so that the last changes count as well.
  for (const page of pages) await saveAll(page);
  const row = database.prepare("SELECT * FROM [SysMobileApplicationSettings]").get() as Record<string, string>;
  for (const [column, values] of ledger.expected()) expect(values, column).toContain(row[column]);
});

test.each(seeds)("records that two pages save at once lose nothing, nor do their details (seed %i)", async (seed) => {
  // The seed keeps the contacts of the runs apart, as they stay in the database. Only the "lost"
  // one is ever erased.
  const ids = ["kept", "lost"].map((name) => `${name}${seed}`);
  const [kept, lost] = ids as [string, string];
  for (const id of ids) database.exec(`INSERT INTO [Contact] ([Id]) VALUES ('${id}')`);
  for (const page of pages) for (const id of ids) await page.open(id);
  const ledger = new Ledger();
  const drafts = new Map(pages.map((page) => [page, new Map(ids.map((id) => [id, [] as Change[]]))]));
  const saving = new Set<string>();
  const erased = new Set<string>();
  const save = async (page: Page, id: string) => {
    const changes = drafts.get(page)?.get(id)?.splice(0) ?? [];
    if (await page.save(id)) ledger.store(changes);
    else expect(erased).toContain(id);
  };
  await interleave(seed, 120, async (page, pick) => {
    const [action, id, place] = [pick(16), ids[pick(2)] as string, pick(3)];
    // Place 0 means the name, 1 and 2 the account; for details the same number is their position.
    const column = place === 0 ? "Name" : "Account";
    if (action < 5) {
      const change = ledger.change(page, `${id} ${column}`);
      drafts.get(page)?.get(id)?.push(change);
      page.set(id, column, change.value);
    } else if (action < 7) page.addDetail(id, `new ${seed}`);
    else if (action < 9) page.setDetail(id, place, `changed ${action} ${place}`);
    else if (action < 10) page.removeDetail(id, place);
    else if (action < 15) {
      const key = `${pages.indexOf(page)} ${id}`;
      // One page doesn't save a record twice at once, but both pages may save it together.
      if (saving.has(key)) return;
      saving.add(key);
      await save(page, id);
      saving.delete(key);
    } else if (id === lost && !erased.has(id)) {
      // Noted before the erasing starts, so that a save failing meanwhile is accepted and nobody
      // erases the record again.
      erased.add(id);
      expect(await page.erase(id)).toBe(true);
    }
  });
  for (const page of pages) for (const id of ids) if (!erased.has(id)) await save(page, id);

  const read = (sql: string) => database.prepare(sql).all() as Record<string, string>[];
  const stored = new Map<string, Record<string, string>>();
  // The alias gives the column the name under which the ledger knows it.
  for (const row of read("SELECT [Id], [Name], [AccountId] AS [Account] FROM [Contact]"))
    stored.set(row.Id as string, row);
  for (const [place, values] of ledger.expected()) {
    const [id, column] = place.split(" ") as [string, string];
    if (!erased.has(id)) expect(values, place).toContain(stored.get(id)?.[column]);
  }
  for (const id of ids) {
    const log = read(`SELECT [Action] FROM [SysMobileLog] WHERE [RecordId] = '${id}' ORDER BY rowid`);
    // An erased contact must be gone with "delete" as its last log entry; the other must exist and
    // not end so. This also shows a late save that would bring the erased one back.
    expect([stored.has(id), log.at(-1)?.Action === "delete"]).toEqual([!erased.has(id), erased.has(id)]);
  }
  expect(read("SELECT [Id] FROM [Activity] WHERE [ContactId] NOT IN (SELECT [Id] FROM [Contact])")).toEqual([]);
  const details = read(`SELECT [Id] || ' ' || [Title] AS [it] FROM [Activity] WHERE [ContactId] = '${kept}'`);
  // Both pages opened the contact before it had details, so each must show just its own, and
  // together they must match the table without duplicates.
  expect(details.map(({ it }) => it).sort()).toEqual(pages.flatMap((page) => page.details(kept)).sort());
});
