import { signInAs } from "../signInAs";
import type { Chance } from "./chance";
import type { History } from "./history";
import type { World } from "./world";

const names = ["ann", "ben"] as const;

/** Who uses the device, one after the other. What somebody has done must never reach the server in the other one's name. */
export class SignIns {
  readonly faults: string[] = [];
  private readonly all: { place: number; name: string }[] = [{ place: 0, name: "ann" }];

  constructor(
    private readonly world: World,
    private readonly history: History,
  ) {
    const { store, company } = world.started.server;
    const check = (values: object, userId: string) => {
      const text = Object.values(values).find((value) => /^Mine \d+$/.test(String(value)));
      const deed = history.done.find(({ values }) => text && Object.values(values ?? {}).includes(text));
      const sender = company.users.find(({ id }) => id === userId)?.name;
      if (deed && sender !== this.userAt(deed.place)) this.faults.push(`"${text}" was sent in the name of ${sender}`);
    };
    const { insert, update } = store;
    store.insert = (model, values, asker) => {
      check(values, asker.userId);
      return insert.call(store, model, values, asker);
    };
    store.update = (model, where, values, asker) => {
      check(values, asker.userId);
      return update.call(store, model, where, values, asker);
    };
  }

  private userAt(place: number): string | undefined {
    return this.all.findLast((signIn) => signIn.place <= place)?.name;
  }

  /** Somebody signs in where the client asks for it: the same user, or another one, who may want to drop what waits. */
  async next(chance: Chance): Promise<unknown> {
    const { world, history } = this;
    // Before its first synchronization an application has no pages on which anybody could work.
    if (world.rows("SELECT 1 FROM [SysMobileData] WHERE [Key] = 'ChangesOf'").length === 0) return "nobody";
    const name = chance.pick(names);
    const answer = chance.once(2) ? "yes" : "no";
    const waiting = world.rows("SELECT [RecordId] FROM [SysMobileLog]").map(({ RecordId }) => RecordId);
    const password = world.started.server.passwords.get(name);
    const told = (await world.call(signInAs, { name, password }, answer)) as string[];
    if (told.some((each) => each.includes("LoginPage"))) {
      history.takeBack(waiting);
      this.all.push({ place: history.nextPlace(), name });
      await world.restart();
    }
    return [name, answer, told];
  }
}
