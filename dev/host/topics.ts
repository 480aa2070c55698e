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

const userOf = (device: Device) => read(device, "SELECT [ContactId] FROM [SysMobileApplicationSettings]");

/** Some records that the phone's user looks after, and somebody new whom the phone doesn't know yet. */
export function topicsOf(device: Device): Topic[] {
  const user = userOf(device);
  const asker = { contactId: null, userId: "", timeZoneOffset: 0 };
  const known = subjects.flatMap((model): Topic[] => {
    if (!user) return [];
    const query = { model, columns: { Id: { path: "Id" }, Name: { path: "Name" } }, where: is("Owner", String(user)) };
    const [row] = businessServer(device).store.select({ ...query, order: [{ by: { path: "Name" } }], take: 1 }, asker);
    return row ? [{ modelName: model, recordId: String(row.Id), name: String(row.Name), isNew: false }] : [];
  });
  return [...known, newcomerTo(device)];
}

/** The next one is always the same person, until the phone has heard of them. */
function newcomerTo(device: Device): Topic {
  for (let count = 1; ; count++) {
    const recordId = idOf(`Newcomer ${count}`);
    if (read(device, `SELECT 1 FROM [Contact] WHERE [Id] = '${recordId}'`)) continue;
    const chance = new Chance(count, "newcomers");
    const { women, men, families } = languages.en;
    const name = [chance.pick([...women, ...men]), chance.pick(families)].join(" ");
    return { modelName: "Contact", recordId, name, isNew: true };
  }
}

/** The office adds the newcomer, who comes to the phone with its next synchronization. */
export function addNewcomer(device: Device): void {
  const { recordId: id, name: Name } = newcomerTo(device);
  const values = { Name, JobTitle: "Facilities manager", Owner: (userOf(device) as string | undefined) ?? null };
  businessServer(device).controls.row({ model: "Contact", id, values });
}
