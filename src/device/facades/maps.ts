import type { Answers } from "#toolkit/answer";
import { singleton } from "#toolkit/classes/publish";
import { objectFacade } from "./facade";

export interface MapsManager {
  /** `success` runs when the request was handed over; `failure` may still follow. */
  buildRoute(config: { address: string } & Answers): void;
}

/** The device's maps application: it leads the user from where the device is to an address. */
export const maps = singleton(class extends objectFacade<MapsManager>({ calls: ["buildRoute"] }) {}, "Quovane.Maps");
