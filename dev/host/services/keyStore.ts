import type { Page } from "../device";
import type { Service } from "./service";

/** Passwords, as long as the host runs: they outlive every page, and nothing of them reaches the disk or the call log. */
export const keysOf = ({ device }: Page) => device.shared("QVKeyStore", () => new Map<string, string>());

export const keyStore: Service = {
  read: (page, name: string) => keysOf(page).get(name) ?? null,
  write: (page, name: string, value: string) => void keysOf(page).set(name, value),
  erase: (page, name: string) => void keysOf(page).delete(name),
};
