import { administrated, type Name, names } from "./company";
import type { Deed, History } from "./history";
import type { Client, World } from "./world";

type Records = Record<string, Record<string, unknown>>;
interface Waiting {
  readonly Id: string;
  readonly RecordId: string;
  readonly Action: string;
}

/** Says what was lost, doubled or left different, once both sides have had the time to agree. */
export async function findFaults(world: World, { done, written }: History): Promise<string[]> {
  const faults: string[] = [];
  const here: Records = {};
  const there: Records = {};
  for (const name of names) {
    Object.assign(here, await world.call(read, name, "qvsql"));
    Object.assign(there, await world.call(read, name, "odata"));
  }
  const waiting = world.rows("SELECT * FROM [SysMobileLog]") as unknown as Waiting[];
  const told = new Set(
    world.rows("SELECT * FROM [SysMobileSyncErrorLog]").map((row) => row.SysMobileLogId ?? row.SysMobileLog),
  );
  const waits = new Set(waiting.map(({ RecordId }) => RecordId));
  const refused = new Set(waiting.filter(({ Id }) => told.has(Id)).map(({ RecordId }) => RecordId));
  const modelOf = (id: string) => (here[id] ?? there[id])?.model as Name;

  for (const change of waiting) {
    const record = here[change.RecordId];
    const isExplained =
      refused.has(change.RecordId) || Object.values(record ?? {}).some((value) => refused.has(String(value)));
    if (!isExplained) faults.push(`Waits without a reason: ${JSON.stringify(change)}`);
    if (!record && change.Action !== "delete") faults.push(`Waits without its record: ${JSON.stringify(change)}`);
  }
  for (const id of new Set([...Object.keys(here), ...Object.keys(there)])) {
    if (waits.has(id)) continue;
    const [mine, theirs] = [here[id], there[id]];
    if (!theirs) {
      const wasThere = written.some((deed) => deed.id === id) || Number(id.slice(-5)) < 10_000;
      if (!wasThere || administrated.includes(modelOf(id))) faults.push(`Only here: ${JSON.stringify([id, mine])}`);
    } else if (!mine) faults.push(`Only at the server: ${JSON.stringify([id, theirs])}`);
    else if (JSON.stringify(mine) !== JSON.stringify(theirs)) {
      faults.push(`Not the same: ${id}\n  here  ${JSON.stringify(mine)}\n  there ${JSON.stringify(theirs)}`);
    }
  }

  const later = (deed: Deed, fits: (other: Deed) => boolean) =>
    done.some((other) => other.place > deed.place && other.id === deed.id && fits(other));
  const wroteLater = (deed: Deed, fits: (other: History["written"][number]) => boolean) =>
    written.some((other) => other.place > deed.place && other.model === deed.model && fits(other));
  for (const deed of done) {
    const { id, values } = deed;
    if (waits.has(id)) continue;
    if (!values) {
      const isUndone =
        id in here && wroteLater(deed, (other) => Boolean(other.isRefused) && (other.id === id || other.id === "all"));
      if (id in there && !isUndone && !later(deed, ({ isNew }) => isNew === true))
        faults.push(`A delete was lost: ${JSON.stringify(deed)}`);
      continue;
    }
    const wasThere = written.some((other) => other.id === id) || Number(id.slice(-5)) < 10_000;
    // What has no section of its own goes with the record to which it refers.
    const isOfGone =
      !["Account", "Contact"].includes(deed.model) &&
      Object.values(values).some((value) => isId(value) && !(value in there));
    if (!(id in there) && (wasThere || isOfGone)) continue;
    for (const [column, value] of Object.entries(values)) {
      const isOvertaken =
        later(deed, (other) => !other.values || column in other.values) ||
        done.some(
          (other) => other.place > deed.place && !other.values && other.id === (there[id] ?? here[id])?.Contact,
        );
      const isWritten = wroteLater(
        deed,
        (other) => other.by === "client" && other.id === id && show(other.values?.[column]) === show(value),
      );
      // The record to which it referred is gone.
      const isDropped = isId(value) && !(value in there);
      if (!isOvertaken && !isWritten && !isDropped)
        faults.push(`A change was lost: ${column} of ${JSON.stringify(deed)}`);
    }
  }
  for (const deed of done.filter(({ isNew }) => isNew)) {
    const [text] = Object.values(deed.values ?? {}).filter((value) => String(value).startsWith("Mine"));
    const found = Object.values(there).filter((record) => text && Object.values(record).includes(text));
    if (found.length > 1) faults.push(`Twice at the server: ${text}`);
  }
  return faults;
}

const isId = (value: unknown): value is string => typeof value === "string" && /^[\da-f]{8}-/.test(value);
const show = (value: unknown) => (value instanceof Uint8Array ? Buffer.from(value).toString() : String(value ?? null));

/** The records of a model with their values, and the contents of their files. */
async function read(Quovane: Client, modelName: string, proxy: string) {
  const model = Quovane.model[modelName];
  const columns = model.getColumnNames().filter((name: string) => name !== "RecordInactive" && name !== "Data");
  const show = (value: Client) => value?.getPrimaryColumnValue?.() ?? value ?? null;
  const records = await Quovane.DataUtils.load({ modelName, columns: [...columns], proxy });
  const valuesOf = (record: Client) =>
    Object.fromEntries(columns.map((name: string) => [name, show(record.get(name))]));
  return Object.fromEntries(
    records.map((record: Client) => [record.get("Id"), { model: modelName, ...valuesOf(record) }]),
  );
}
