import { createHash } from "node:crypto";
import type { Device } from "../device";
import { openAddress } from "./errands";
import { repeats, type Service } from "./service";

/** Notifications and links that the user has opened, by service and action. Each waits until a page hears of it. */
const waitingOn = (device: Device, name: string) => device.shared<unknown[]>(`${name} waiting`, () => []);

/** Tells of a notification or link that was opened; while no page listens, the next one that does hears it. */
export function tellOfOpened(device: Device, service: string, action: string, data: unknown): void {
  if (!device.emit(service, action, data)) waitingOn(device, `${service}.${action}`).push(data);
}

const listen =
  (service: string, action: string): Service[string] =>
  (page) => {
    for (const data of waitingOn(page.device, `${service}.${action}`).splice(0)) page.emit(service, action, data);
    return repeats;
  };

/** The phone's client of the push service. By its token the server reaches the phone, whoever uses it. */
export const push: Service = {
  hasPermission: () => true,
  requestPermission: () => undefined,
  tokenRefresh(page) {
    const token = createHash("sha256").update(page.device.folder).digest("hex");
    page.emit("QVPush", "tokenRefresh", token);
    return repeats;
  },
  notificationOpen: listen("QVPush", "notificationOpen"),
};

export const links: Service = {
  openEvent: listen("QVLinks", "openEvent"),
  unsubscribe: (page) => page.forget("QVLinks", "openEvent"),
  openInBrowser: openAddress,
};
