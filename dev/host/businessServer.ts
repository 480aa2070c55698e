import { dirname } from "node:path";
import { Servers } from "../server/servers";
import type { Device } from "./device";

/** The business servers by the folder of their host. */
const servers = new Map<string, Servers>();

/** Pages and business server share one origin: each device's name also names a server, which any device may use. */
export function businessServer({ name, folder }: Pick<Device, "name" | "folder">) {
  const host = dirname(folder);
  const known = servers.get(host) ?? new Servers(host);
  servers.set(host, known);
  return known.get(name);
}
