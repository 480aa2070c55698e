import { service } from "#toolkit/classes/service";

export interface Route {
  /** The names of the methods that are called on the object that takes the route. */
  readonly handlers: { readonly load?: string; readonly reload?: string; readonly unload?: string };
  readonly ignoreBackDefault?: boolean;
}

export interface RouterService {
  add(name: string, route: Route): void;
}

declare module "#toolkit/classes/service" {
  interface Services {
    "Quovane.core.Router": RouterService;
  }
}

export const routerService = service("Quovane.core.Router", { add: () => {} });
