import { cpSync } from "node:fs";
import { openDatabase } from "../../dev/host/services/database";
import { type StartedServer, startServer } from "../../dev/server/servers";
import { buildScript } from "../../scripts/build.js";
import { settled, TestClock } from "../clock";
import { callClient, startClient } from "../offlineClient";
import { bind } from "../onlineClient";
import { type ScriptContext, testDevice } from "../scriptContext";
import { begin } from "../structureStory";
import { useNewest } from "../synchronizingClient";
import { Chance } from "./chance";
import { company } from "./company";
import { Network } from "./network";
import { synchronize } from "./synchronization";
import { Turns } from "./turns";

// biome-ignore lint/suspicious/noExplicitAny: the client as scripts see it
export type Client = any;

/** The application has ended, and with it whatever it was doing. */
export const killed = Symbol("killed");

/** The pages that synchronize: the one that the user sees, and the one in the background. */
export type PageName = "MobileMainPage" | "SyncServicePage";

interface Page {
  readonly client: ScriptContext;
  end(): void;
  readonly ended: Promise<typeof killed>;
}

/** A business server, and two devices that are its clients: one still empty, one that has synchronized once. */
export class Beginning {
  private constructor(
    readonly started: StartedServer,
    private readonly empty: World,
    private readonly full: World,
  ) {}

  static async make(): Promise<Beginning> {
    // No clock may run while that takes its time.
    await buildScript();
    const started = await startServer({ company });
    const empty = new World(started, "empty");
    await empty.startClient();
    const { address: serverUrl, server } = started;
    await empty.call(bind, {
      serverUrl,
      workspaceId: "0;Default",
      login: "ann",
      password: server.passwords.get("ann"),
    });
    empty.kill();
    const full = new World(started, "full", empty);
    await full.startClient();
    const end = await full.call(synchronize, {});
    if (JSON.stringify(end) !== '["success"]')
      throw new Error(`The first synchronization ended in ${JSON.stringify(end)}`);
    full.kill();
    server.controls.snapshot();
    return new Beginning(started, empty, full);
  }

  /** Everything is as it was, for another simulation. */
  async start(seed: string, isEmpty: boolean): Promise<World> {
    this.started.server.controls.restore();
    const world = new World(this.started, seed, isEmpty ? this.empty : this.full);
    await world.startClient();
    return world;
  }

  async remove(): Promise<void> {
    this.empty.close();
    this.full.close();
    await this.started.close();
  }
}

/** One simulation's device, network, server and time. */
export class World {
  /** The true time, which the server knows. */
  readonly clock = new TestClock();
  /** By how much the device's clock is wrong. */
  skew = 0;
  readonly device = testDevice();
  readonly network: Network;
  /** Hears of each call of the device's services before it is done. */
  onHostCall: (call: { readonly args: readonly unknown[] }) => void = () => {};
  private readonly bytes: Chance;
  private readonly turns: Turns;
  private readonly pages = new Map<PageName, Page>();
  /** What the device itself was asked for last, by name. */
  private readonly fetching = new Map<string, Promise<unknown>>();
  /** Counts what happens in this process: once that stops, all wait. */
  private steps = 0;
  /** Who waits for something: the last one sees to it that all goes on. */
  private readonly waiting: symbol[] = [];

  constructor(
    readonly started: StartedServer,
    seed: string,
    before?: World,
  ) {
    this.bytes = new Chance(`${seed} bytes`);
    this.turns = new Turns(new Chance(`${seed} turns`));
    if (before) {
      cpSync(before.device.folder, this.device.folder, { recursive: true });
      this.device.state.set("QVKeyStore", new Map(before.device.state.get("QVKeyStore") as Map<string, string>));
      this.clock.time = before.clock.time;
    }
    started.server.now = () => this.clock.time;
    this.network = new Network(started, this.device.cookies, this.turns);
    const perform = this.device.perform.bind(this.device);
    this.device.perform = async (call, work) => {
      this.steps++;
      this.onHostCall(call);
      // Transfers are a part of the request that asks for them.
      if (call.service === "QVFileTransfer") return perform(call, work);
      return perform(call, () => {
        const done = work();
        // How far the other page comes while something is done outside mustn't depend on how long that takes.
        const hasToWait = done instanceof Promise || !this.turns.isEmpty;
        return hasToWait ? this.turns.work(JSON.stringify(call), async () => done) : done;
      });
    };
  }

  async startClient(page: PageName = "MobileMainPage"): Promise<void> {
    const { clock, network, bytes } = this;
    let isAlive = true;
    let end = () => {};
    const ended = new Promise<typeof killed>((resolve) => {
      end = () => {
        isAlive = false;
        resolve(killed);
      };
    });
    const client = await this.until(
      startClient(this.device, {
        page,
        clock,
        environment: {
          now: () => clock.time + this.skew,
          randomBytes: (list) => list.map((_, place) => (list[place] = bytes.below(256))),
        },
        reach: async (address, request, fetch) => {
          // The requests of an application that has ended have no answer.
          if (!isAlive) return new Promise(() => {});
          if (address.port) return network.fetch(page, address.href, request);
          return this.fetchWhole(`${page} ${address.pathname} ${request?.body}`, fetch);
        },
      }),
    );
    // Failures are part of the stories.
    client.run("console = { log() {}, warn() {}, error() {} }");
    this.pages.set(page, { client, end, ended });
    await this.callIn(page, begin);
    await this.callIn(page, useNewest);
  }

  /**
   * Reads a whole answer of the device itself, which moves files in this way, too. Nobody could tell two apart that are alike:
   * these follow each other.
   */
  private fetchWhole(name: string, fetch: () => Promise<Response>): Promise<Response> {
    const { turns, fetching } = this;
    const before = fetching.get(name);
    const fetched = turns.work(name, async () => {
      if (before) await turns.hold(() => before.catch(() => {}));
      const answer = await fetch();
      const body = await answer.arrayBuffer();
      return new Response(answer.status === 204 ? null : body, answer);
    });
    fetching.set(name, fetched);
    return fetched;
  }

  /** Runs a function that uses nothing but its arguments in the main page's script context, as long as that lives. */
  call(use: unknown, ...args: unknown[]): Promise<unknown> {
    return this.callIn("MobileMainPage", use, ...args);
  }

  callIn(name: PageName, use: unknown, ...args: unknown[]): Promise<unknown> {
    const { client, ended } = this.pages.get(name) as Page;
    return this.until(Promise.race([callClient(client, use, ...args), ended]));
  }

  /** Waits for something. When all else waits, too, what comes from outside goes on, or time. */
  private async until<T>(work: Promise<T>): Promise<T> {
    let isOver = false;
    const finish = () => {
      isOver = true;
    };
    work.then(finish, finish);
    const own = Symbol("waits");
    this.waiting.push(own);
    try {
      await this.goOn(own, () => isOver);
    } finally {
      this.waiting.splice(this.waiting.indexOf(own), 1);
      this.steps++;
    }
    return work;
  }

  private async goOn(own: symbol, isOver: () => boolean): Promise<void> {
    const { clock, turns } = this;
    const latest = clock.time + 24 * 3_600_000;
    const began = process.cpuUsage();
    let [quiet, idle, rounds, seen] = [0, 0, 0, 0];
    do {
      await settled();
      // A busy computer takes longer, but it works no more than that.
      if (++rounds % 1000 === 0 && process.cpuUsage(began).user > 60_000_000) throw new Error("Something never ends");
      quiet = turns.isMoving || seen !== this.steps ? 0 : quiet + 1;
      seen = this.steps;
      if (quiet < 10 || this.waiting.at(-1) !== own) continue;
      this.steps++;
      if (turns.next() || this.isBusy || (await clock.runNext(latest))) idle = 0;
      else if (++idle > 5000) throw new Error("Something waits for ever");
      else await new Promise((next) => setTimeout(next, 1));
    } while (!isOver());
  }

  private get isBusy(): boolean {
    return this.network.underWay > 0 || !this.turns.isEmpty;
  }

  kill(name: PageName = "MobileMainPage"): void {
    this.pages.get(name)?.client.kill();
    this.pages.get(name)?.end();
  }

  /** Starts the application anew, once nothing of the old one is on its way. */
  async restart(): Promise<void> {
    this.kill();
    while (this.isBusy) {
      await settled();
      if (!this.turns.isMoving) this.turns.next();
    }
    await this.startClient();
  }

  /** What the device's database answers. */
  readonly rows = (sql: string): Record<string, unknown>[] => {
    const database = openDatabase(this.device.files);
    try {
      return database.prepare(sql).all([]) as Record<string, unknown>[];
    } finally {
      database.close();
    }
  };

  close(): void {
    for (const name of this.pages.keys()) this.kill(name);
    this.device.remove();
  }
}
