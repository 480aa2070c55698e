import { cpSync } from "node:fs";
import type { Device } from "../../dev/host/device";
import { openDatabase } from "../../dev/host/services/database";
import { type StartedServer, startServer } from "../../dev/server/servers";
import { ann } from "../../dev/server/tests/smallCompany";
import { settled, TestClock } from "../clock";
import { callClient, startClient } from "../offlineClient";
import { declare, install } from "../offlineStory";
import { startOnline } from "../onlineClient";
import { type ScriptContext, testDevice } from "../scriptContext";
import { begin } from "../structureStory";
import { Chance } from "./chance";
import { company, models } from "./company";
import { Network } from "./network";

// biome-ignore lint/suspicious/noExplicitAny: the client as scripts see it
export type Client = any;

/** The application has ended, and with it whatever it was doing. */
export const killed = Symbol("killed");

/** A business server and a device on which the client has its tables, still empty: where every simulation begins. */
export class Beginning {
  private constructor(
    readonly started: StartedServer,
    private readonly device: Device & { remove(): void },
  ) {}

  static async make(): Promise<Beginning> {
    const started = await startServer({ company });
    const device = testDevice();
    const client = await startOnline(device, started);
    await callClient(client, install, models);
    client.kill();
    started.server.controls.snapshot();
    return new Beginning(started, device);
  }

  copyTo(device: Device): void {
    this.started.server.controls.restore();
    cpSync(this.device.folder, device.folder, { recursive: true });
  }

  async remove(): Promise<void> {
    this.device.remove();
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
  private client!: ScriptContext;
  private hostCalls = 0;
  private end!: () => void;
  private ended!: Promise<typeof killed>;
  /** Hears of each call of the device's services before it is done. */
  onHostCall: () => void = () => {};

  private constructor(
    readonly beginning: Beginning,
    private readonly manifest: object,
    private readonly bytes: Chance,
  ) {
    beginning.copyTo(this.device);
    const { server } = beginning.started;
    server.now = () => this.clock.time;
    this.network = new Network(beginning.started, this.device.cookies);
    const perform = this.device.perform.bind(this.device);
    this.device.perform = async (call, work) => {
      this.hostCalls++;
      try {
        this.onHostCall();
        return await perform(call, work);
      } finally {
        this.hostCalls--;
      }
    };
  }

  static async start(beginning: Beginning, seed: string, manifest: object): Promise<World> {
    const world = new World(beginning, manifest, new Chance(`${seed} bytes`));
    await world.startClient();
    return world;
  }

  private async startClient(): Promise<void> {
    const { clock, network, bytes } = this;
    this.ended = new Promise((resolve) => {
      this.end = () => resolve(killed);
    });
    const { ended } = this;
    let isAlive = true;
    void ended.then(() => {
      isAlive = false;
    });
    this.client = await this.until(
      startClient(this.device, {
        clock,
        environment: {
          now: () => clock.time + this.skew,
          randomBytes: (list) => list.map((_, place) => (list[place] = bytes.below(256))),
        },
        reach: async (address, request, fetch) => {
          // The requests of an application that has ended have no answer.
          if (!isAlive) return new Promise(() => {});
          return address.port ? network.fetch(address.href, request) : this.counted(fetch);
        },
      }),
    );
    const { server, address } = this.beginning.started;
    const known = {
      ...{ serverUrl: address, workspaceId: "0;Default", login: "ann", password: server.passwords.get("ann") },
      ...{ contactId: ann, applicationRevision: 1 },
    };
    await this.call(begin);
    await this.call(declare, models);
    await this.call(configure, known, this.manifest);
  }

  /** Reads a whole answer of the device itself, which moves files in this way, too. */
  private async counted(fetch: () => Promise<Response>): Promise<Response> {
    this.network.underWay++;
    try {
      const answer = await fetch();
      const body = await answer.arrayBuffer();
      return new Response(answer.status === 204 ? null : body, answer);
    } finally {
      this.network.underWay--;
    }
  }

  /** Runs a function that uses nothing but its arguments in the client's script context, as long as that lives. */
  call(use: unknown, ...args: unknown[]): Promise<unknown> {
    return this.until(Promise.race([callClient(this.client, use, ...args), this.ended]));
  }

  /** Waits for something. When all else waits, too, time goes on. */
  async until<T>(work: Promise<T>): Promise<T> {
    let isOver = false;
    const finish = () => {
      isOver = true;
    };
    work.then(finish, finish);
    const latest = this.clock.time + 24 * 3_600_000;
    let idle = 0;
    for (let quiet = 0; !isOver; quiet++) {
      await settled();
      if (this.network.underWay + this.hostCalls > 0) quiet = idle = 0;
      if (quiet < 10) continue;
      quiet = 0;
      // Of what the host does for itself nobody tells.
      await new Promise((next) => setTimeout(next, 1));
      if (this.network.underWay + this.hostCalls > 0 || isOver || (await this.clock.runNext(latest))) continue;
      if (++idle > 100) throw new Error("Something waits for ever");
    }
    return work;
  }

  kill(): void {
    this.client.kill();
    this.end();
  }

  /** Starts the application anew, once nothing of the old one is on its way. */
  async restart(): Promise<void> {
    this.kill();
    this.network.calm();
    while (this.network.underWay + this.hostCalls > 0) await settled();
    await this.startClient();
  }

  /** What a table of the device holds. */
  rows(sql: string): Record<string, unknown>[] {
    const database = openDatabase(this.device.files);
    try {
      return database.prepare(sql).all([]) as Record<string, unknown>[];
    } finally {
      database.close();
    }
  }

  close(): void {
    this.kill();
    this.network.calm();
    this.device.remove();
  }
}

function configure(
  { ApplicationConfig, CurrentUserInfo, Features, ServerInfo }: Client,
  known: object,
  manifest: object,
) {
  Object.assign(CurrentUserInfo, known);
  Features.clear();
  ApplicationConfig.load([manifest]);
  ServerInfo.initialize("Product (7.14.2)");
}
