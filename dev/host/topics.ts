import { existsSync } from "node:fs";
import { Chance, idOf } from "../server/company/data/chance";
import { languages } from "../server/company/data/languages";
import { is } from "../server/store/conditions";
import { businessServer } from "./businessServer";
import type { Device } from "./device";
import { databaseFile, openDatabase } from "./services/database";

/** A record of which a notification or a link can speak. */
export interface Topic {
  readonly modelName: string;
  readonly recordId: string;
  readonly name: string;
  /** The phone doesn't have it yet. */
  readonly isNew: boolean;
}

const subjects = ["Contact", "Account", "Deal"];

/** Reads one value on the phone; none where nobody has signed in yet. */
function read(device: Device, sql: string): unknown {
  if (!existsSync(databaseFile(device))) return undefined;
  const connection = openDatabase(device.files);
  try {
    return Object.values(Object(connection.prepare(sql).get()))[0];
  } catch {
    return undefined;
  } finally {
    connection.close();
  }
}

/** Who has signed in, once the application is there. */
const userOf = (device: Device) =>
  read(device, "SELECT [ContactId] FROM [SysMobileApplicationSettings] WHERE [ApplicationRevision] IS NOT NULL");

/**
 * Some records that the phone's user looks after, who came last, and somebody new whom the phone doesn't know yet; none while
 * nobody is signed in.
 */
export function topicsOf(device: Device): Topic[] {
  const user = userOf(device);
  if (!user) return [];
  const asker = { contactId: null, userId: "", timeZoneOffset: 0 };
  const known = subjects.flatMap((model): Topic[] => {
    const query = { model, columns: { Id: { path: "Id" }, Name: { path: "Name" } }, where: is("Owner", String(user)) };
    const [row] = businessServer(device).store.select({ ...query, order: [{ by: { path: "Name" } }], take: 1 }, asker);
    return row ? [{ modelName: model, recordId: String(row.Id), name: String(row.Name), isNew: false }] : [];
  });
  return [...known, ...newcomersTo(device).slice(-2)];
}

/** Always the same people, one after the other: the last one is who the phone hasn't heard of. */
function newcomersTo(device: Device): Topic[] {
  const newcomers: Topic[] = [];
  for (let isNew = false; !isNew; ) {
    const count = newcomers.length + 1;
    const recordId = idOf(`Newcomer ${count}`);
    isNew = !read(device, `SELECT 1 FROM [Contact] WHERE [Id] = '${recordId}'`);
    const chance = new Chance(count, "newcomers");
    const { women, men, families } = languages.en;
    const name = [chance.pick([...women, ...men]), chance.pick(families)].join(" ");
    newcomers.push({ modelName: "Contact", recordId, name, isNew });
  }
  return newcomers;
}

/** The office adds the newcomer, who comes to the phone with its next synchronization. */
export function addNewcomer(device: Device): void {
  const newcomers = newcomersTo(device);
  const { recordId: id, name: Name } = newcomers.at(-1) as Topic;
  const values = {
    ...{ Name, JobTitle: "Facilities manager", Owner: (userOf(device) as string | undefined) ?? null },
    // Kept free by the telephone companies for people who don't exist.
    MobilePhone: `+44 7700 9008${String(newcomers.length % 100).padStart(2, "0")}`,
  };
  businessServer(device).controls.row({ model: "Contact", id, values });
}
