import type { Answers } from "#toolkit/answer";
import { published } from "#toolkit/classes/publish";
import { staticFacade } from "./facade";

interface Store {
  /** Answers whether there is a newer version of the application. */
  checkForUpdate(config: Answers<[boolean]>): void;
  /** Shows the application's page in the store. */
  openAppStore(): void;
}

/** The store from which the application was installed. */
@published("Quovane.nativeApi.AppStore", { also: ["Quovane.AppStore"] })
export class AppStore extends staticFacade<Store>({ calls: ["checkForUpdate", "openAppStore"] }) {}
