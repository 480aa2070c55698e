import { Chance } from "./chance";
import { appMetadata, manifestOf } from "./company";
import { History } from "./history";
import { type Trouble, troubles } from "./network";
import { synchronize } from "./synchronization";
import { findFaults } from "./verdict";
import { Others, User } from "./work";
import { type Beginning, killed, World } from "./world";

/** What happened, step by step, and what was found to be wrong in the end. */
export interface Outcome {
  readonly story: readonly string[];
  readonly faults: readonly string[];
}

/** Lets a user work, others, and synchronizations that fare badly; then all is well, and nothing may be missing. */
export async function simulate(beginning: Beginning, seed: number, tell?: (line: string) => void): Promise<Outcome> {
  const chanceOf = (kind: string) => new Chance(`${seed} ${kind}`);
  const story: string[] = [];
  const note = (...told: unknown[]) => {
    const line = told.map((each) => (typeof each === "string" ? each : JSON.stringify(each))).join(" ");
    story.push(line);
    tell?.(line);
  };
  const ways = chanceOf("ways");
  const options = { UseBatchExport: ways.once(2), UseSkipToken: ways.once(2) };
  note("options", options);
  const world = await World.start(beginning, String(seed), manifestOf(options));
  try {
    const { server } = beginning.started;
    const history = new History(server);
    const user = new User(chanceOf("user"), history, world);
    const others = new Others(chanceOf("others"), history, world);
    const fate = chanceOf("fate");
    const { network, clock } = world;

    async function synchronizeInTrouble(): Promise<void> {
      let requests = 0;
      const at = fate.below(12);
      const kind = fate.pick([...troubles, "kill", "expire", "rights", "none"] as const);
      const times = fate.once(3) ? 6 : 1;
      const killAt = kind === "kill" ? 1 + fate.below(60) : 0;
      note("synchronize", { kind, at, times, killAt });
      let calls = 0;
      world.onHostCall = () => {
        if (++calls === killAt) world.kill();
      };
      if (kind === "rights")
        server.controls.rights({ model: fate.pick(["Contact", "Activity", "*"]), write: fate.once(2), delete: false });
      network.watch = async ({ method, address }) => {
        const place = requests++;
        tell?.(`  ${place} ${method} ${decodeURIComponent(address).slice(0, 150)}`);
        clock.time += 5 + fate.below(50);
        if (fate.once(10)) note("  others", others.work());
        if (kind !== "kill" && fate.once(10)) note("  user", await user.work());
        if (kind === "expire" && place === at) server.controls.expire({ status: fate.once(2) ? 401 : 403 });
        return place >= at && place < at + times && troubles.includes(kind as Trouble) ? (kind as Trouble) : undefined;
      };
      const end = await world.call(synchronize, appMetadata);
      note("  ended", end === killed ? "killed" : end);
      world.onHostCall = () => {};
      network.watch = async () => undefined;
      network.calm();
      for (const model of ["Contact", "Activity", "*"]) server.controls.rights({ model, write: true, delete: true });
      if (end === killed || fate.once(5)) await world.restart();
    }

    for (let round = 0; round < 3; round++) {
      await synchronizeInTrouble();
      for (let left = fate.below(6); left > 0; left--) {
        clock.time += fate.below(100_000);
        if (fate.once(3)) note("others", others.work());
        else note("user", await user.work());
      }
    }
    for (let last = 0; last < 2; last++) {
      clock.time += 60_000;
      note("synchronize", await world.call(synchronize, appMetadata));
    }
    return { story, faults: await findFaults(world, history) };
  } catch (error) {
    return { story, faults: [describe(error)] };
  } finally {
    world.close();
  }
}

// biome-ignore lint/suspicious/noExplicitAny: an error of the client's or of this program
function describe(error: any): string {
  return `${error?.self?.name ?? ""} ${error?.message} ${error?.innerException?.message ?? ""}\n${error?.stack ?? error?.stackTrace ?? ""}`;
}
