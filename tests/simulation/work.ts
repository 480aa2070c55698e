import type { Value } from "../../dev/server/store/model";
import { id as idOf } from "../../dev/server/tests/smallCompany";
import type { Chance } from "./chance";
import { type Name, names } from "./company";
import type { History } from "./history";
import { type Client, killed, type World } from "./world";

type Values = Record<string, Value>;

/** Each model with its column for names, and the models of some lookups. */
const columns: Record<Name, { name: string; lookups: Partial<Record<string, Name>> }> = {
  SysImage: { name: "Name", lookups: {} },
  Account: { name: "Name", lookups: { PrimaryContact: "Contact", Owner: "Contact" } },
  Contact: { name: "Name", lookups: { Account: "Account", Owner: "Contact", Photo: "SysImage" } },
  Activity: { name: "Title", lookups: { Contact: "Contact" } },
  ContactCommunication: { name: "Number", lookups: { Contact: "Contact" } },
  ContactFile: { name: "Name", lookups: { Contact: "Contact" } },
};
/** What belongs to a contact, stays with it, and goes with it. */
const details: readonly Name[] = ["ContactCommunication", "ContactFile"];

/** Somebody who works with the records that they see. */
abstract class Worker {
  private count = 0;

  constructor(
    protected readonly chance: Chance,
    protected readonly history: History,
    private readonly mark: string,
    private readonly firstId: number,
  ) {}

  /** The identifiers of a model's records. */
  protected abstract idsOf(model: Name): string[];

  /** A text that nobody else has written. */
  protected text(): string {
    return `${this.mark} ${++this.count}`;
  }

  protected newId(): string {
    return idOf(this.firstId + ++this.count);
  }

  /** Values for some columns of a record: all of a new one, or one or two. */
  protected valuesFor(model: Name, isNew: boolean): Values {
    const { chance } = this;
    const { name, lookups } = columns[model];
    const values: Values = {};
    if (isNew || chance.once(2)) values[name] = this.text();
    for (const [column, referred] of Object.entries(lookups)) {
      const isOwner = details.includes(model) && column === "Contact";
      if (isOwner ? !isNew : !chance.once(isNew ? 2 : 4)) continue;
      const ids = this.idsOf(referred as Name);
      values[column] = (!isOwner && chance.once(5)) || ids.length === 0 ? null : chance.pick(ids);
    }
    if (model === "Contact" && chance.once(4)) values.Email = `${chance.below(4)}@example.com`;
    if (model === "ContactFile" && (isNew || chance.once(2))) values.Data = this.text();
    return values;
  }
}

/** Who uses the device. */
export class User extends Worker {
  constructor(
    chance: Chance,
    history: History,
    private readonly world: World,
  ) {
    super(chance, history, "Mine", 10_000);
  }

  protected idsOf(model: Name): string[] {
    return this.world.rows(`SELECT [Id] FROM [${model}] ORDER BY [Id]`).map(({ Id }) => String(Id));
  }

  /** Creates, changes or deletes some record; answers what was done. */
  async work(): Promise<unknown> {
    const { chance } = this;
    const model = chance.pick(names);
    const ids = this.idsOf(model);
    const kind = ids.length === 0 ? 0 : chance.below(8);
    const isNew = kind < 3;
    const id = isNew ? this.newId() : chance.pick(ids);
    const values = kind === 7 ? null : this.valuesFor(model, isNew);
    // Nobody can say to whom a detail belongs that has no contact.
    if (isNew && details.includes(model) && !values?.Contact) return "nothing";
    const done = await this.world.call(write, model, id, values, isNew);
    if (done === killed || !done) return "nothing";
    this.history.add({ model, id, values: values && (done as Values), isNew });
    return [isNew ? "create" : values ? "change" : "delete", model, id, done];
  }
}

/** Answers the values that are new; nothing where there is no such record any more. */
async function write(Quovane: Client, modelName: string, Id: string, values: Values | null, isNew: boolean) {
  const { DataUtils, Filter, QueryConfig, File } = Quovane;
  const [found] = isNew
    ? [new Quovane.model[modelName]({ Id })]
    : await DataUtils.load({ modelName, filters: new Filter({ property: "Id", value: Id }), proxy: "qvsql" });
  if (!found) return null;
  found.phantom = isNew;
  found.setProxy("qvsql");
  const idIn = (value: Client) => value?.getPrimaryColumnValue?.() ?? value ?? null;
  const changed: Values = {};
  for (const [name, value] of Object.entries(values ?? {})) {
    if (idIn(found.get(name)) === value && !isNew) continue;
    changed[name] = value;
    if (name !== "Data") found.set(name, value);
    else {
      const file = await File.create({ name: `${value}.txt` });
      await file.write({ text: value });
      found.set(name, file.toURL());
    }
  }
  if (values && Object.keys(changed).length === 0) return null;
  const columns = isNew ? ["Id", ...Object.keys(changed)] : Object.keys(changed);
  const queryConfig = new QueryConfig({ modelName, columns, autoSetProxy: false });
  return new Promise((resolve) =>
    found[values ? "save" : "erase"]({ queryConfig, success: () => resolve(changed), failure: () => resolve(null) }),
  );
}

/** Whoever else works at the server. */
export class Others extends Worker {
  constructor(
    chance: Chance,
    history: History,
    private readonly world: World,
  ) {
    super(chance, history, "Theirs", 20_000);
  }

  private get server() {
    return this.world.beginning.started.server;
  }

  protected idsOf(model: Name): string[] {
    const asker = { userId: "", contactId: null, timeZoneOffset: 0 };
    return this.server.store.select({ model, columns: { Id: { path: "Id" } } }, asker).map(({ Id }) => String(Id));
  }

  /** Creates, changes, deletes or merges some record; answers what was done. */
  work(): unknown {
    const { chance, server } = this;
    const model = chance.pick(names);
    const ids = this.idsOf(model);
    const kind = ids.length === 0 ? 0 : chance.below(8);
    const isNew = kind < 2;
    const id = isNew ? this.newId() : chance.pick(ids);
    const newId = chance.pick(ids);
    if (kind === 7 && (model === "Contact" || model === "Account") && newId !== id) {
      return this.attempt(["merge", model, id, newId], () => server.controls.merge({ model, oldId: id, newId }));
    }
    const values = kind >= 6 ? null : this.valuesFor(model, isNew);
    if (isNew && details.includes(model) && !values?.Contact) return "nothing";
    if (values?.Data) values.Data = Buffer.from(values.Data as string);
    if (values && Object.keys(values).length === 0) return "nothing";
    return this.attempt([isNew ? "create" : values ? "change" : "delete", model, id, values], () =>
      server.controls.row({ model, id, values }),
    );
  }

  /** The server keeps its rules for everybody. */
  private attempt(told: unknown[], work: () => void): unknown {
    try {
      this.history.asOthers(work);
      return told;
    } catch (error) {
      return [...told, (error as Error).message];
    }
  }
}
