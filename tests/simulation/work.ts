import type { Value } from "../../dev/server/store/model";
import { id as idOf } from "../../dev/server/tests/smallCompany";
import type { Chance } from "./chance";
import { details, keyOf, type Name, names } from "./company";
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

/** Somebody who works with the records that they see. */
abstract class Worker {
  private count = 0;

  constructor(
    protected readonly chance: Chance,
    protected readonly history: History,
    protected readonly world: World,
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
    if (isNew || chance.below(3) > 0) values[name] = this.text();
    for (const [column, referred] of Object.entries(lookups)) {
      const isOwner = details.includes(model) && column === "Contact";
      if (isOwner ? !isNew : !chance.once(isNew ? 2 : 4)) continue;
      const ids = this.idsOf(referred as Name);
      values[column] = (!isOwner && chance.once(5)) || ids.length === 0 ? null : chance.pick(ids);
    }
    if (model === "Contact" && chance.once(4)) values.Email = `${chance.below(4)}@example.com`;
    if (model === "ContactFile" && (isNew || chance.once(2))) values.Data = this.text();
    const added = addedColumns(this.world, model);
    if (added.length > 0 && chance.once(2)) values[chance.pick(added)] = this.text();
    return values;
  }
}

/** The columns that have come since the story began. Of files only certain ones come to the device. */
export function addedColumns({ started: { server } }: World, model: Name): string[] {
  if (model === "ContactFile") return [];
  const names = server.store.models.get(model).columns.map(({ name }) => name);
  return names.filter((name) => /^Column\d/.test(name));
}

/** Who uses the device. */
export class User extends Worker {
  /** What was touched last, which is often touched again. */
  private recent: { model: Name; id: string }[] = [];

  constructor(chance: Chance, history: History, world: World) {
    super(chance, history, world, "Mine", 10_000);
  }

  protected idsOf(model: Name): string[] {
    if (this.world.rows(`SELECT 1 FROM sqlite_master WHERE [name] = '${model}'`).length === 0) return [];
    const key = keyOf(model);
    return this.world.rows(`SELECT [${key}] FROM [${model}] ORDER BY [${key}]`).map((row) => String(row[key]));
  }

  /** With the records the pages are gone on which one that was deleted could be made anew. */
  loseRecords(): void {
    this.recent = [];
  }

  /** Creates, changes or deletes some record; answers what was done. */
  async work(): Promise<unknown> {
    const { chance } = this;
    // Before the first synchronization there is nothing to work with.
    if (this.idsOf("Contact").length === 0) return "nothing";
    const known = chance.once(2) && this.recent.length > 0 ? chance.pick(this.recent) : null;
    const model = known?.model ?? chance.pick(names);
    const ids = this.idsOf(model);
    const id = known?.id ?? (ids.length > 0 && chance.below(5) > 1 ? chance.pick(ids) : this.newId());
    const isNew = !ids.includes(id);
    // What the user has deleted may be made anew.
    const latest = this.history.done.findLast((deed) => deed.id === id);
    const isDeleted = latest && !latest.values && !this.history.takenBack.has(latest);
    if (known && isNew && (!isDeleted || !chance.once(4))) return "nothing";
    const deeds = [{ model, id, isNew, values: !isNew && chance.once(5) ? null : this.valuesFor(model, isNew) }];
    if (model === "Contact" && deeds[0]?.values && chance.once(3)) {
      const values = { Number: this.text(), Contact: id };
      deeds.push({ model: "ContactCommunication", id: this.newId(), isNew: true, values });
    }
    // Nobody can say to whom a detail belongs that has no contact.
    if (isNew && details.includes(model) && !deeds[0]?.values?.Contact) return "nothing";
    // What is sent at once arrives after this.
    const place = this.history.nextPlace();
    const done = await this.world.call(write, deeds);
    if (done === killed || !done) return "nothing";
    this.recent = [{ model, id }, ...this.recent].slice(0, 4);
    for (const deed of done as typeof deeds) this.history.add(deed, place);
    return done;
  }
}

export interface UserDeed {
  model: Name;
  id: string;
  isNew: boolean;
  values: Values | null;
}

/** Writes a record, and with it a new detail; answers what is different since, or nothing where there is no such record. */
export async function write(Quovane: Client, [deed, given]: UserDeed[]) {
  const { DataUtils, QueryConfig, File, ApplicationUtils, FeatureUtils } = Quovane;
  const { model: modelName, id, isNew, values } = deed as UserDeed;
  // Who works at the server leaves nothing on the device.
  const isElsewhere = ApplicationUtils.isOnlineMode() && !FeatureUtils.isHybridMode();
  if (!Quovane.model[modelName] || isElsewhere) return null;
  const detail = given && Quovane.model[given.model] ? given : null;
  const model = Quovane.model[modelName];
  const [record] = isNew
    ? [new model({ [model.PrimaryColumnName]: id })]
    : await DataUtils.load({ modelName, filters: model.createPrimaryColumnFilter(id), proxy: "qvsql" });
  if (!record) return null;
  const idIn = (value: Client) => value?.getPrimaryColumnValue?.() ?? value ?? null;
  const changed: Values = {};
  for (const [name, value] of Object.entries(values ?? {})) {
    const isHere = model.hasColumn(name);
    if (!isHere || (!isNew && idIn(record.get(name)) === value)) continue;
    changed[name] = value;
    if (name !== "Data") record.set(name, value);
    else {
      const file = await File.create({ name: `${value}.txt` });
      await file.write({ text: value });
      record.set(name, file.toURL());
    }
  }
  if (values && !detail && Object.keys(changed).length === 0) return null;
  record.phantom = isNew;
  record.setProxy("qvsql");
  const columns = isNew ? [model.PrimaryColumnName, ...Object.keys(changed)] : Object.keys(changed);
  const queryConfig = new QueryConfig({ modelName, columns, autoSetProxy: false, attachAssociations: Boolean(detail) });
  if (detail) {
    const { Contact, ContactCommunication, Association } = Quovane.model;
    const keys = { ownerModel: Contact, associatedModel: ContactCommunication, primaryKey: "Id" };
    const association = new Association({ ...keys, foreignKey: "Contact", name: "Numbers" });
    if (!Contact.getAssociations().get("Numbers")) Contact.getAssociations().add(association);
    record
      .getAssociationStore("Numbers")
      .add({ ...detail.values, [ContactCommunication.PrimaryColumnName]: detail.id });
    queryConfig.associationsConfig.add("Numbers", new QueryConfig({ modelName: detail.model }));
  }
  const isDone = await new Promise((resolve) =>
    record[values ? "save" : "erase"]({ queryConfig, success: () => resolve(true), failure: () => resolve(false) }),
  );
  const owner = record.self.hasColumn("Contact") ? idIn(record.get("Contact")) : null;
  return isDone ? [{ ...deed, values: values && changed, owner }, ...(detail ? [{ ...detail, owner: id }] : [])] : null;
}

/** Whoever else works at the server. */
export class Others extends Worker {
  constructor(chance: Chance, history: History, world: World) {
    super(chance, history, world, "Theirs", 20_000);
  }

  private get server() {
    return this.world.started.server;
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
