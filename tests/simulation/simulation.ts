import type { Column, Model } from "../../dev/server/store/model";
import { Chance } from "./chance";
import { company, names } from "./company";
import { History } from "./history";
import { HybridUser, prepareHybrid } from "./hybrid";
import { type Trouble, troubles } from "./network";
import { SignIns } from "./signIns";
import { changeWorkplace, exportSoon, finishExports, synchronize, takeBack } from "./synchronization";
import { findFaults } from "./verdict";
import { addedColumns, Others, User } from "./work";
import { type Beginning, type Client, killed, type PageName, type World } from "./world";

/** What happened, step by step, and what was found to be wrong in the end. */
export interface Outcome {
  readonly story: readonly string[];
  readonly faults: readonly string[];
}

/** What spoils a synchronization, beside the troubles of the network. */
const misfortunes = ["killed", "stopped", "given up", "signed out", "no rights", "no files", "none"] as const;

const modes = { offline: "180ffa44-10f5-42e7-8762-76c1c095283b", online: "623dc2db-31b8-4d3a-bc9a-8b9e8fb66e82" };
/**
 * After so many requests of one run nobody works any more until it has ended. What the server refuses is sent again with each
 * save: who saves faster than that would never see the end.
 */
const patience = 1000;
/** Without these an application is none. */
const needed: readonly string[] = ["Account", "Contact", "SysImage"];

/** Lets a user work, others, and synchronizations that fare badly; then all is well, and nothing may be missing. */
export async function simulate(beginning: Beginning, seed: number, tell?: (line: string) => void): Promise<Outcome> {
  const story: string[] = [];
  const note = (...told: unknown[]) => {
    const line = told.map((each) => (typeof each === "string" ? each : JSON.stringify(each))).join(" ");
    story.push(line);
    tell?.(line);
  };
  const ways = new Chance(`${seed} ways`);
  const [isEmpty, isBatch] = [ways.once(6), ways.once(2)];
  const options = { useSkipToken: ways.once(2), importPageSize: 2 + ways.below(4), pagesInImportTransaction: 2 };
  // Servers of an older version have no recent records.
  const isHybrid = isBatch && ways.once(3);
  // Elsewhere nothing is sent but by synchronizations.
  const isAutomatic = new Chance(`${seed} pages`).once(2);
  note({ isEmpty, isBatch, isHybrid, isAutomatic, ...options });
  let world: World | undefined;
  try {
    world = await beginning.start(String(seed), isEmpty || isHybrid);
    if (!isBatch) beginning.started.server.controls.version({ version: "7.10.2" });
    if (isHybrid) {
      prepareHybrid(world);
      note("synchronize", await world.call(synchronize, options));
      await world.restart();
    }
    const simulation = new Simulation(world, seed, options, { isHybrid, isAutomatic }, note, tell);
    const faults = await simulation.run();
    return { story, faults: [...faults, ...simulation.signIns.faults] };
  } catch (error) {
    return { story, faults: [describe(error)] };
  } finally {
    world?.close();
  }
}

class Simulation {
  readonly signIns: SignIns;
  private readonly history: History;
  private readonly user: User;
  private readonly others: Others;
  private readonly fate: Chance;
  private readonly isHybrid: boolean;
  /** Whether what is saved is sent at once, by one page, while the other synchronizes in the background. */
  private readonly isAutomatic: boolean;
  private readonly pages: Chance;
  private working: Promise<unknown> | null = null;
  private mode: keyof typeof modes = "offline";
  private columns = 0;

  constructor(
    private readonly world: World,
    seed: number,
    private readonly options: object,
    { isHybrid, isAutomatic }: { isHybrid: boolean; isAutomatic: boolean },
    private readonly note: (...told: unknown[]) => void,
    private readonly tell?: (line: string) => void,
  ) {
    this.isHybrid = isHybrid;
    this.isAutomatic = isAutomatic;
    this.pages = new Chance(`${seed} both pages`);
    this.history = new History(world.started.server);
    this.user = new (isHybrid ? HybridUser : User)(new Chance(`${seed} user`), this.history, world);
    this.signIns = new SignIns(world, this.history);
    this.others = new Others(new Chance(`${seed} others`), this.history, world);
    this.fate = new Chance(`${seed} fate`);
  }

  async run(): Promise<readonly string[]> {
    const { fate, world, note } = this;
    for (let round = 0; round < 3; round++) {
      for (let left = 1 + fate.below(6); left > 0; left--) await this.workAWhile();
      await this.synchronizeInTrouble();
    }
    world.skew = 0;
    await this.finishExports();
    this.server.controls.structure({ without: [] });
    if (this.mode === "online") this.changeMode();
    await this.synchronizeTwice();
    if (this.user instanceof HybridUser) note("refresh", await this.user.refreshAll());
    const faults = await findFaults(world, this.history, this.isHybrid);
    return faults.length > 0 || this.isHybrid ? faults : this.giveIn();
  }

  /** In the end the user takes back what the server doesn't want: then both sides are the same. */
  private async giveIn(): Promise<readonly string[]> {
    const { world, history, note } = this;
    const ids = (await world.call(takeBack)) as string[];
    note("take back", ids);
    if (ids.length === 0) return [];
    history.takeBack(ids);
    await this.synchronizeTwice();
    const left = world.rows("SELECT * FROM [SysMobileLog]").map((row) => `It still waits: ${JSON.stringify(row)}`);
    return [...left, ...(await findFaults(world, history))];
  }

  private async synchronizeTwice(): Promise<void> {
    const { world, note } = this;
    for (let last = 0; last < 2; last++) {
      world.clock.time += 60_000;
      note("synchronize", await world.call(synchronize, this.options));
      if (last === 0 && !this.isHybrid) await world.restart();
    }
  }

  private get server() {
    return this.world.started.server;
  }

  private async workAWhile(): Promise<void> {
    const { fate, world, note } = this;
    world.clock.time += fate.below(100_000);
    if (fate.once(8)) {
      // Somebody sets the device's clock.
      world.skew = fate.pick([0, -3_600_000, 3_600_000, -86_400_000, -10_000]);
      note("the device's clock is wrong by", world.skew);
    }
    if (fate.once(12)) this.changeStructure();
    if (!this.isHybrid && fate.once(40)) this.changeMode();
    if (!this.isHybrid && fate.once(60)) await this.changeWorkplace();
    if (fate.once(3)) note("others", this.others.work());
    else note("user", await this.work());
    if (this.user instanceof HybridUser || !fate.once(15)) return;
    await this.finishExports();
    note("signs in", await this.signIns.next(fate));
  }

  /** The user does one thing after the other, whatever the pages do. */
  private async work(): Promise<unknown> {
    if (this.working) return "nothing";
    this.working = this.user.work();
    const done = await this.working;
    if (this.isAutomatic && done !== "nothing") await this.world.call(exportSoon);
    this.working = null;
    return done;
  }

  private async finishExports(): Promise<void> {
    await this.working;
    if (this.isAutomatic) await this.world.call(finishExports);
  }

  /** The next synchronization brings a new revision, which the next start of the application uses. */
  private changeStructure(): void {
    const { fate, note, server, world } = this;
    const name = fate.pick(names);
    const { structure } = server.switches;
    if (!this.isHybrid && !needed.includes(name) && fate.once(2)) {
      const without = structure.without.length > 0 ? [] : [name];
      note("the application does without", without);
      server.controls.structure({ without });
      return;
    }
    const models = [...company.models, ...structure.models];
    const { columns = [], ...model } = models.findLast((model) => model.name === name) as Model;
    const added = addedColumns(world, name);
    const gone = added.length > 0 && fate.once(2) ? fate.pick(added) : null;
    const column: Column = { name: `Column${++this.columns}`, type: "string" };
    note(gone ? "others remove" : "others add", name, gone ?? column.name);
    const left = gone ? columns.filter((column) => column.name !== gone) : [...columns, column];
    server.controls.structure({ models: [{ ...model, columns: left }] });
  }

  /** The newest structure that is on the device. */
  private get revision(): unknown {
    const [settings] = this.world.rows("SELECT * FROM [SysMobileApplicationSettings]");
    return settings?.NewApplicationRevision ?? settings?.ApplicationRevision;
  }

  private changeMode(): void {
    this.mode = this.mode === "online" ? "offline" : "online";
    this.note("from now on the records are", this.mode);
    this.server.controls.setting({ code: "MobileApplicationMode", value: modes[this.mode] });
  }

  /** The user has been warned that what waits is lost. */
  private async changeWorkplace(): Promise<void> {
    const { fate, world, history, note } = this;
    await this.finishExports();
    const waiting = world.rows("SELECT [RecordId] FROM [SysMobileLog]").map(({ RecordId }) => RecordId);
    note("the user changes the workplace and loses", waiting);
    history.takeBack(waiting);
    await world.call(changeWorkplace, fate.pick(["Sales", "Field"]));
    this.user.loseRecords();
  }

  private async synchronizeInTrouble(): Promise<void> {
    const { fate, world, note, pages } = this;
    const { controls } = world.started.server;
    const kind = fate.pick([...troubles, ...misfortunes]);
    const [at, times] = [fate.below(30), fate.once(3) ? 6 : 1];
    const killAt = kind === "killed" ? 1 + fate.below(150) : 0;
    const { revision } = this;
    // Nobody can work before the first synchronization has ended.
    const mayBeBeside = this.isAutomatic && typeof revision === "number";
    const page: PageName = mayBeBeside && pages.once(2) ? "SyncServicePage" : "MobileMainPage";
    const isBeside = page === "SyncServicePage";
    const victim = isBeside && pages.once(2) ? "MobileMainPage" : page;
    note("synchronize", kind, killAt ? `${victim} ${killAt}` : `${at}-${at + times - 1}`, isBeside ? "beside" : "");
    if (isBeside) await world.startClient(page);
    let release = () => {};
    const over = new Promise<void>((resolve) => {
      release = resolve;
    });
    let [calls, requests] = [0, 0];
    if (this.user instanceof HybridUser) this.user.isOnline = false;
    world.onHostCall = () => {
      if (++calls === killAt) world.kill(victim);
    };
    if (kind === "no rights")
      controls.rights({ model: fate.pick(["Contact", "Activity", "*"]), write: fate.once(2), delete: false });
    world.network.watch = async ({ method, address }, from) => {
      const place = requests++;
      const sender = from && from !== page ? "main page: " : "";
      this.tell?.(`  ${place} ${sender}${method} ${decodeURIComponent(address).replace(/^.*\//, "").slice(0, 100)}`);
      // The phone halts either page for a while: its request, or the answer, waits until the other one is done.
      if (isBeside && from && pages.once(sender ? 3 : 15)) {
        const wait = () => world.network.halt(sender ? over : this.finishExports());
        const isServed = pages.once(2);
        this.tell?.(isServed ? "    the answer has to wait" : "    it has to wait");
        if (isServed) return wait;
        await wait();
        return undefined;
      }
      world.clock.time += 5 + fate.below(50);
      if (place >= patience) return undefined;
      if (fate.once(10)) note("  others", this.others.work());
      if (kind !== "killed" && fate.once(isBeside ? 4 : 10)) note("  user", await this.work());
      if (place === at && kind === "signed out") controls.expire({ status: fate.once(2) ? 401 : 403 });
      if (place === at && kind === "stopped") await world.callIn(page, stop);
      if (place === at && kind === "given up") await world.callIn(page, giveUp);
      if (kind === "no files" && address.includes("/Data?") && fate.once(2)) return "broken";
      return place >= at && place < at + times && isTrouble(kind) ? kind : undefined;
    };
    const end = await world.callIn(page, synchronize, this.options);
    note("  ended", end === killed ? "killed" : end, calls);
    world.onHostCall = () => {};
    if (isBeside) world.kill(page);
    release();
    world.network.watch = async () => undefined;
    if (this.user instanceof HybridUser) this.user.isOnline = true;
    for (const model of ["Contact", "Activity", "*"]) controls.rights({ model, write: true, delete: true });
    // A new structure is used from the next start on.
    const isOver = kind === "killed" || fate.once(8) || (this.isAutomatic && this.revision !== revision);
    // Pages begin anew after a synchronization, or they would go on with scripts that have changed.
    await this.working;
    if (isOver || this.user instanceof HybridUser) await world.restart();
  }
}

const isTrouble = (kind: string): kind is Trouble => (troubles as readonly string[]).includes(kind);

function stop({ Sync }: Client): void {
  Sync.AppSyncModule.stop();
}

function giveUp({ RequestManager }: Client): void {
  RequestManager.abortRequests();
}

// biome-ignore lint/suspicious/noExplicitAny: an error of the client's or of this program
function describe(error: any): string {
  const { self, message, innerException, stack, stackTrace } = error ?? {};
  return [self?.name, message, innerException?.message, stack ?? stackTrace].filter(Boolean).join("\n");
}
