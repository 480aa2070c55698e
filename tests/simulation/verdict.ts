import { existsSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { administrated, details, keyOf, names } from "./company";
import type { Deed, History, Written } from "./history";
import type { Client, World } from "./world";

type Values = Record<string, unknown>;
type Records = Record<string, Values>;

/** What is kept of a record that was opened. */
const shown = ["Name", "Account", "Owner", "Photo", "Email", "PrimaryContact", "Number", "Contact"];

/** Both sides once they have had the time to agree, and what led there. */
class Aftermath {
  readonly faults: string[] = [];
  /** The records whose changes the device still keeps for the server. */
  readonly waiting: ReadonlySet<unknown>;

  constructor(
    private readonly here: Records,
    private readonly there: Records,
    /** What the change log holds, and which of it the error log explains. */
    private readonly changes: readonly Values[],
    private readonly explained: ReadonlySet<unknown>,
    private readonly history: History,
    /** Whether the server's records have such a column by now. */
    private readonly hasColumn: (model: string, column: string) => boolean,
  ) {
    this.waiting = new Set(changes.map(({ RecordId }) => RecordId));
  }

  private blame(fault: string, ...what: unknown[]): void {
    this.faults.push([fault, ...what.map((each) => JSON.stringify(each))].join(" "));
  }

  /** What still waits was refused, or depends on what was; and its record is there. */
  checkWaiting(): void {
    const refused = new Set(this.changes.filter(({ Id }) => this.explained.has(Id)).map(({ RecordId }) => RecordId));
    for (const change of this.changes) {
      const record = this.here[change.RecordId as string];
      const isExplained = [change.RecordId, ...Object.values(record ?? {})].some((value) => refused.has(value));
      if (!isExplained) this.blame("A change waits without a reason:", change);
      if (!record && change.Action !== "delete") this.blame("A change waits without its record:", change);
    }
  }

  /** The records whose details the device still keeps for the server. */
  private get needed(): ReadonlySet<unknown> {
    const records = Object.values(this.here).filter(({ Id, model }) => this.waiting.has(Id) && isDetail(model));
    return new Set(records.map(({ Contact }) => Contact));
  }

  checkRecords(): void {
    const { here, there, waiting, needed } = this;
    for (const id of new Set([...Object.keys(here), ...Object.keys(there)])) {
      const [mine, theirs] = [here[id], there[id]];
      // While the end of a record waits, its details are gone here.
      if (waiting.has(id) || (!mine && waiting.has(theirs?.Contact))) continue;
      // What somebody has deleted stays with all that was done to it.
      if (!theirs && needed.has(id)) continue;
      if (!mine) this.blame("Only the server has", id, theirs);
      else if (!theirs && (!this.wasThere(id) || administrated.includes(String(mine.model))))
        this.blame("Only the device has", id, mine);
      else if (isDetail(mine.model) && mine.Contact && !(String(mine.Contact) in here))
        this.blame("What belongs to nothing is left:", id, mine);
      else if (theirs && JSON.stringify(mine) !== JSON.stringify(theirs))
        this.blame("The sides differ in", id, mine, theirs);
    }
  }

  /** Of an application that keeps only what its user has opened: that is as the server has it. */
  checkKept(recents: readonly Values[]): void {
    const { here, there, waiting, needed } = this;
    const kept = new Set(recents.map(({ RecordId }) => RecordId));
    for (const [id, mine] of Object.entries(here)) {
      const isDetail = mine.model === "ContactCommunication" && kept.has(mine.Contact);
      if (waiting.has(id) || needed.has(id) || !(kept.has(id) || isDetail)) continue;
      const theirs = there[id];
      const differs = shown.some((name) => (mine[name] || null) !== (theirs?.[name] || null));
      if (differs) this.blame("What is kept differs from what the server has in", id, mine, theirs);
    }
    for (const id of kept) if (!here[id as string]) this.blame("What counts as kept isn't there:", id);
  }

  checkDeeds(): void {
    for (const deed of this.history.done) {
      if (this.waiting.has(deed.id) || this.history.takenBack.has(deed)) continue;
      const lost = Object.keys(deed.values ?? {}).filter((column) => this.isLost(deed, column));
      if (!deed.values) this.checkDelete(deed);
      else if (lost.length > 0) this.blame(`The server never got ${lost}:`, deed);
      const outdated = Object.keys(deed.values ?? {}).filter((column) => this.isOutdated(deed, column));
      if (outdated.length > 0) this.blame(`An older text has taken the place of ${outdated} in`, deed);
    }
  }

  /** Whether the server has ended with what the user wrote before. */
  private isOutdated(deed: Deed, column: string): boolean {
    const left = textOf(this.there[deed.id]?.[column]);
    const isLeft = ({ values }: Deed) => textOf(values?.[column]) === left;
    return (
      /^Mine \d+$/.test(left) &&
      !isLeft(deed) &&
      !this.doneLater(deed, ({ values }) => !values || column in values) &&
      this.history.done.some((other) => other.id === deed.id && isLater(deed, other) && isLeft(other))
    );
  }

  private checkDelete(deed: Deed): void {
    if (this.isUndone(deed) || this.doneLater(deed, ({ isNew }) => isNew === true)) return;
    if (deed.id in this.there) this.blame("A delete was forgotten:", deed);
    else if (deed.id in this.here) this.blame("What was deleted has come back:", deed);
  }

  /** Whether the server has refused to delete what the user has deleted. */
  private isUndone(deed: Deed): boolean {
    const { id, model } = deed;
    return this.history.written.some(
      (written) =>
        written.isRefused && isLater(written, deed) && written.model === model && [id, "all"].includes(written.id),
    );
  }

  private wasThere(id: string): boolean {
    return Number(id.slice(-6)) < 10_000 || this.history.written.some((written) => written.id === id);
  }

  /** Whether a value refers to a record that the server lacks, or that was deleted since. That one may have been made anew. */
  private hasLeft(value: unknown, since: Deed): boolean {
    if (typeof value !== "string" || !/^[\da-f]{8}-/.test(value)) return false;
    const { done, written } = this.history;
    const isEnd = (other: Deed) => other.id === value && !other.values && isLater(other, since);
    return (
      !(value in this.there) ||
      written.some((other) => !other.isRefused && isEnd(other)) ||
      done.some((other) => isEnd(other) && !this.isUndone(other))
    );
  }

  private isLost(deed: Deed, column: string): boolean {
    const value = deed.values?.[column];
    const isArrival = (written: Written) =>
      isLater(written, deed) &&
      written.by === "client" &&
      this.history.leftOf(deed.id) === this.history.leftOf(written.id) &&
      textOf(written.values?.[column]) === textOf(value);
    return (
      this.hasColumn(deed.model, column) &&
      !this.hasLeft(value, deed) &&
      !this.doneLater(deed, ({ values }) => !values || column in values) &&
      !this.history.written.some(isArrival)
    );
  }

  /** Whether the user has done something of the kind to the record since. Its end is also that of the one to which it belongs. */
  private doneLater(deed: Deed, fits: (other: Deed) => boolean): boolean {
    const { done } = this.history;
    const isDetailOf = ({ id }: Deed) =>
      isDetail(deed.model) && [deed.owner, this.there[deed.id]?.Contact, this.here[deed.id]?.Contact].includes(id);
    return done.some(
      (other) =>
        isLater(other, deed) && ((other.id === deed.id && fits(other)) || (!other.values && isDetailOf(other))),
    );
  }

  /** What others have written is overtaken by nothing but the user's own word on it. */
  checkOthers(): void {
    const { done, written } = this.history;
    for (const { id, place, values, by } of written) {
      if (by === "others") continue;
      // A change of a record that is gone by now may have followed it into the one with which it was merged.
      const isAbout = (deed: Deed) => deed.id === id || !(deed.id in this.there);
      const isForeign = (column: string) =>
        !/^(Id|CreatedBy|ModifiedBy)$/.test(column) &&
        !done.some((deed) => isAbout(deed) && deed.values && column in deed.values) &&
        written.some(
          (other) => other.id === id && other.by === "others" && other.place < place && column in (other.values ?? {}),
        );
      // Lookups that may refer to later records follow a new one, also when they are empty.
      const isNew = done.some((deed) => deed.id === id && deed.isNew);
      const overwritten = Object.keys(values ?? {}).filter(
        (name) => isForeign(name) && !(isNew && values?.[name] === null),
      );
      if (overwritten.length > 0) this.blame(`What others wrote into ${overwritten} was overwritten in`, id, values);
    }
  }

  /** What somebody made is there once, though it may have been sent more often. */
  checkDoubles(): void {
    const seen = new Set<string>();
    for (const record of Object.values(this.there)) {
      for (const value of Object.values(record)) {
        if (!/^Mine \d+$/.test(String(value))) continue;
        if (seen.has(String(value))) this.blame("The server has twice", record);
        seen.add(String(value));
      }
    }
  }
}

const isLater = (one: Deed, other: Deed) => one.place > other.place;
const isDetail = (model: unknown) => details.includes(String(model));
const textOf = (value: unknown) =>
  value instanceof Uint8Array ? Buffer.from(value).toString() : String(value ?? null);

/** Says what was lost, doubled or left different. */
export async function findFaults(world: World, history: History, isHybrid = false): Promise<readonly string[]> {
  const [here, there]: [Records, Records] = [{}, {}];
  for (const name of names) {
    Object.assign(here, await world.call(read, name, "qvsql"));
    Object.assign(there, await world.call(read, name, "odata"));
  }
  for (const [id, record] of Object.entries(there)) {
    if (record.model === "ContactFile") record.Data = fileThere(world, id);
  }
  for (const [id, record] of Object.entries(here)) {
    if (record.model === "ContactFile") record.Data = fileHere(world, id, there[id]?.Data);
  }
  const changes = world.rows("SELECT * FROM [SysMobileLog]");
  const explained = new Set(world.rows("SELECT * FROM [SysMobileSyncErrorLog]").flatMap(Object.values));
  const { models } = world.started.server.store;
  const hasColumn = (model: string, column: string) => models.get(model).columns.some(({ name }) => name === column);
  const aftermath = new Aftermath(here, there, changes, explained, history, hasColumn);
  aftermath.checkWaiting();
  if (isHybrid) aftermath.checkKept(world.rows("SELECT [RecordId] FROM [SysMobileRecents]"));
  else aftermath.checkRecords();
  aftermath.checkDeeds();
  aftermath.checkOthers();
  aftermath.checkDoubles();
  return aftermath.faults;
}

/** What the file of a record holds. The device may know it by its address at the server. */
function fileHere({ device, rows }: World, id: string, there: unknown): unknown {
  const [row] = rows(`SELECT [Data] FROM [ContactFile] WHERE [${keyOf("ContactFile")}] = '${id}'`);
  if (typeof row?.Data !== "string") return null;
  if (row.Data.includes("ContactFileCollection")) return there;
  const path = decodeURIComponent(row.Data).replace(/^.*\/persistent\//, "");
  return existsSync(join(device.files, path)) ? readFileSync(join(device.files, path), "utf8") : `nothing at ${path}`;
}

function fileThere({ started: { server } }: World, id: string): string | null {
  const file = server.store.readFile("ContactFile", id, "Data");
  return file ? Buffer.from(file).toString() : null;
}

/** The records of a model with their values. */
async function read(Quovane: Client, modelName: string, proxy: string) {
  const model = Quovane.model[modelName];
  const columns = model.getColumnNames().filter((name: string) => name !== "Data");
  const show = (value: Client) => value?.getPrimaryColumnValue?.() ?? value ?? null;
  const records = await Quovane.DataUtils.load({ modelName, columns: [...columns], proxy });
  const valuesOf = (record: Client) =>
    Object.fromEntries(columns.map((name: string) => [name, show(record.get(name))]));
  return Object.fromEntries(
    records.map((record: Client) => {
      const Id = record.getPrimaryColumnValue();
      return [Id, { model: modelName, Id, ...valuesOf(record) }];
    }),
  );
}
