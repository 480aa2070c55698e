import { join } from "node:path";
import type { CompanyOptions } from "../company/company";
import type { Right } from "../rights";
import type { BusinessServer } from "../server";
import { askerOf, type Sessions } from "../sessions";
import type { Asker } from "../store/query";
import type { StructureChanges } from "../structure/structure";
import { type Authentication, initialSwitches, type Switches } from "../switches";
import { type LoggedRequest, RequestLog } from "./log";
import { type FeatureState, mergeRecords, putFeature, putRow, putSetting, type Values } from "./records";
import { type Rule, Rules } from "./rules";

/**
 * What tests do to a server: in the same process by calling it, from elsewhere by a POST to `__dev/` and the name, with the
 * argument as JSON. Each answers when it has taken effect.
 */
export class Controls {
  readonly rules = new Rules();
  readonly requests = new RequestLog();
  /** What a snapshot holds beside the records. */
  private kept?: State;

  constructor(private readonly server: BusinessServer) {}

  /** Everything is as at the start: nobody is signed in, and the company's records are new. */
  reset(options: Partial<Pick<CompanyOptions, "seed" | "size">> = {}): void {
    this.server.begin(options);
    putBack(this, this.server, { switches: initialSwitches, rules: [], sessions: [] });
  }

  /** Keeps everything for `restore`, in the place of what was kept before. */
  snapshot(): void {
    this.server.store.copyTo(snapshotOf(this.server));
    this.kept = keep(this, this.server);
  }

  restore(): void {
    if (!this.kept) throw new Error("There is no snapshot");
    this.server.store.restore(snapshotOf(this.server));
    putBack(this, this.server, this.kept);
  }

  /** Becomes as another server was at its snapshot; nobody is signed in. */
  imitate(other: BusinessServer): void {
    const { kept } = other.controls;
    if (!kept) throw new Error("The other server has no snapshot");
    this.server.store.restore(snapshotOf(other));
    putBack(this, this.server, { ...kept, sessions: [] });
  }

  version({ version }: { version: string }): void {
    this.server.switches.version = version;
  }

  auth(authentication: Authentication): void {
    this.server.switches.authentication = authentication;
  }

  rule(rule: Rule): void {
    this.rules.add(rule);
  }

  /** Answers when a request waits under the name. */
  held({ name }: { name: string }): Promise<void> {
    return this.rules.held(name);
  }

  /** Lets go on what waits under the name, or will. */
  release({ name }: { name: string }): void {
    this.rules.release(name);
  }

  unavailable({ on }: { on: boolean }): void {
    this.server.switches.isUnavailable = on;
  }

  /** Ends all sign-ins. */
  expire({ status = 401 }: { status?: 401 | 403 } = {}): void {
    this.server.sessions.expire(status);
  }

  /** Gives a user another password, with which they have to sign in anew. */
  password({ account, value }: { account: string; value: string }): void {
    const { switches } = this.server;
    switches.passwords = { ...switches.passwords, [account]: value };
    this.expire();
  }

  /** Changes a record or makes it, as another user would; without values it is deleted. */
  row({ model, id, values }: { model: string; id: string; values: Values | null }): void {
    putRow(this.server.store, colleague(this.server), model, id, values);
  }

  merge({ model, oldId, newId }: { model: string; oldId: string; newId: string }): void {
    mergeRecords(this.server.store, colleague(this.server), model, oldId, newId);
  }

  /** What is false is refused to everybody, "*" standing for all models. */
  rights({ model, ...given }: { model: string } & { readonly [right in Right]?: boolean }): void {
    const { switches } = this.server;
    const before = switches.refused[model] ?? [];
    const refused = (["read", "write", "delete"] as const).filter(
      (right) => !(given[right] ?? !before.includes(right)),
    );
    switches.refused = { ...switches.refused, [model]: refused };
  }

  /** Changes what clients are told of the user. */
  user({ account, values }: { account: string; values: Readonly<Record<string, unknown>> }): void {
    const { switches } = this.server;
    switches.userValues = { ...switches.userValues, [account]: { ...switches.userValues[account], ...values } };
  }

  setting({ code, value }: { code: string; value: string | number | boolean | null }): void {
    putSetting(this.server.store, colleague(this.server), code, value);
  }

  feature(state: FeatureState): void {
    const { store, company } = this.server;
    const users = company.users.map(({ id }) => id);
    putFeature(store, colleague(this.server), state, users);
  }

  /**
   * Changes the application that clients download: models by their names, modules by name with null for one that goes, and the
   * packages of the manifest that follow those of the company, and the models that clients do without.
   */
  structure({ models = [], modules = {}, manifest, without }: Partial<StructureChanges>): void {
    const { switches } = this.server;
    const before = switches.structure;
    const others = before.models.filter(({ name }) => !models.some((model) => model.name === name));
    switches.structure = {
      models: [...others, ...models],
      modules: { ...before.modules, ...modules },
      manifest: manifest ?? before.manifest,
      without: without ?? before.without,
    };
    this.server.updateModels();
  }

  /** Moves the server's time, in milliseconds from that of the machine. */
  clock({ offset }: { offset: number }): void {
    this.server.switches.clockOffset = offset;
  }

  log(): readonly LoggedRequest[] {
    return this.requests.read();
  }
}

interface State {
  readonly switches: Switches;
  readonly rules: ReturnType<Rules["copy"]>;
  readonly sessions: ReturnType<Sessions["copy"]>;
}

function keep({ rules }: Controls, { switches, sessions }: BusinessServer): State {
  return { switches: structuredClone(switches), rules: rules.copy(), sessions: sessions.copy() };
}

function putBack(controls: Controls, server: BusinessServer, { switches, rules, sessions }: State): void {
  Object.assign(server.switches, structuredClone(switches));
  server.updateModels();
  server.sessions.restore(sessions);
  controls.rules.restore(rules);
  controls.requests.clear();
}

const snapshotOf = ({ folder }: BusinessServer) => join(folder, "snapshot.db");

/** Whoever changes records while a client works is another user than the first. */
function colleague({ store, company: { users } }: BusinessServer): Asker {
  const user = users[1] ?? users[0];
  if (!user) throw new Error("The company has no users");
  return askerOf(store, user, 0);
}
