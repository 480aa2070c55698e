import { Base } from "#toolkit/classes/base";
import { singleton } from "#toolkit/classes/publish";
import { isPlainObject } from "#toolkit/objects";
import { type BackTaker, BaseRouterManager, type Route, type RouteConfig } from "./routerManager";

/** The one place through which pages, menus and popups are shown and left again. */
class Router extends Base {
  Manager: BaseRouterManager | null = null;
  /** Routes added before there was a manager. */
  tmpRoutes: Record<string, Route> = {};

  initialize(manager?: BaseRouterManager | null): void {
    this.Manager = manager ?? null;
    for (const [name, route] of Object.entries(this.tmpRoutes)) this.Manager?.add(name, route);
    this.tmpRoutes = {};
  }

  add(name: string, route: Route): void {
    if (this.Manager) this.Manager.add(name, route);
    else this.tmpRoutes[name] = route;
  }

  /** Takes a route. The older form gives two flags in place of the configuration: clear the history, ignore back. */
  route(
    name: string,
    scope: object,
    args: readonly unknown[],
    config?: RouteConfig | boolean,
    ignoreBack?: boolean,
  ): void {
    const known: RouteConfig = isPlainObject(config)
      ? config
      : { offset: config === true ? -1 : undefined, ignoreBack };
    this.Manager?.route(name, scope, args, known);
  }

  back(): void {
    this.Manager?.back();
  }

  /** Goes back because the user wants it: whoever takes presses of the back button takes that, too. */
  leave(): void {
    if (!this.Manager?.isBackTaken()) this.back();
  }

  /** Has each press of the back button first go to a function, until what this answers is called. */
  takeBack(taker: BackTaker): () => void {
    const { backTakers } = BaseRouterManager;
    backTakers.push(taker);
    return () => {
      const place = backTakers.indexOf(taker);
      if (place >= 0) backTakers.splice(place, 1);
    };
  }

  /** While locked, neither `back` nor the device's back button does anything. */
  lockBack(isLocked: boolean): void {
    if (this.Manager) this.Manager.isBackLocked = isLocked;
  }
}

export const router = singleton(Router, "Quovane.core.Router", { also: ["Quovane.Router"] });
