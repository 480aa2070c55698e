import { existsSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { password } from "../../server/servers";
import type { Device } from "../device";
import type { Service } from "./service";

/**
 * Passwords, as long as the host runs: they outlive every page, and nothing of them reaches the disk or the call log. Of the
 * demo company's, which the host knows anyway, the device notes under which names it has it: so it is there the next day.
 */
export const keysOf = (device: Device) =>
  device.shared("QVKeyStore", () => new Map(readNote(device).map((name) => [name, password])));

export const noteOf = ({ folder }: Pick<Device, "folder">) => join(folder, "demo-keys.json");

function readNote(device: Device): string[] {
  return existsSync(noteOf(device)) ? JSON.parse(readFileSync(noteOf(device), "utf8")) : [];
}

function change(device: Device, work: (keys: Map<string, string>) => void): void {
  const keys = keysOf(device);
  work(keys);
  const names = [...keys].filter(([, value]) => value === password).map(([name]) => name);
  if (names.length > 0) writeFileSync(noteOf(device), JSON.stringify(names));
  else rmSync(noteOf(device), { force: true });
}

export const forgetKeys = (device: Device) => change(device, (keys) => keys.clear());

export const keyStore: Service = {
  read: ({ device }, name: string) => keysOf(device).get(name) ?? null,
  write: ({ device }, name: string, value: string) => change(device, (keys) => keys.set(name, value)),
  erase: ({ device }, name: string) => change(device, (keys) => keys.delete(name)),
};
