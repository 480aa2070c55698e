import { applicationUtilsService } from "#core/services/applicationUtils";
import { busyMaskService } from "#core/services/busyMask";
import { Base } from "#toolkit/classes/base";
import { published } from "#toolkit/classes/publish";
import { root } from "#toolkit/classes/registry";
import { environment } from "#toolkit/environment";
import { deepEquals } from "#toolkit/objects";
import { Delay } from "#toolkit/timers";
import { HistoryState, type State } from "./history";

/** What a route can call on the object that takes it. */
export const RouterStateOperations = { Load: "load", Reload: "reload", Unload: "unload" } as const;
root.RouterStateOperations = RouterStateOperations;

export type RouterStateOperation = (typeof RouterStateOperations)[keyof typeof RouterStateOperations];

export interface Route {
  /** The names of the scope's methods. */
  readonly handlers: { readonly [operation in RouterStateOperation]?: string };
  readonly ignoreBackDefault?: boolean;
}

export interface RouteConfig {
  /** States to take off before: a count, or -1 for all. */
  readonly offset?: number;
  readonly ignoreBack?: boolean;
  readonly skipLoading?: boolean;
}

const backPause = 500;

/** Answers whether it takes a press of the back button, so that nobody else hears of it. */
export type BackTaker = () => boolean;

/** Takes routes and goes back over them; what a route shows is the business of the object that takes it. */
@published("Quovane.BaseRouterManager")
export class BaseRouterManager extends Base {
  /** One table for all managers. */
  static readonly routes: Record<string, Route> = Object.create(null);
  /** Who is asked first, the last one before the others; likewise for all managers. */
  static readonly backTakers: BackTaker[] = [];
  readonly history = HistoryState.create();
  isBackLocked = false;
  /** True while a back press has just been taken. */
  delay = false;
  private readonly delayEnd = new Delay(() => {
    this.delay = false;
  });
  /** The second press of a hasty finger is meant for whoever took the first. */
  private readonly takenPause = new Delay(() => {});

  override construct(config: Record<string, unknown>): void {
    super.construct(config);
    this.own(() => this.delayEnd.cancel());
    this.own(() => this.takenPause.cancel());
  }

  /** Hears an event of the device or the browser until the manager is destroyed. */
  protected listen(events: EventTarget, name: string, handler: () => void): void {
    events.addEventListener(name, handler);
    this.own(() => events.removeEventListener(name, handler));
  }

  get routes(): Record<string, Route> {
    return BaseRouterManager.routes;
  }

  add(name: string, route: Route): void {
    this.routes[name] = route;
  }

  hasRoute(name: string): boolean {
    return name in this.routes;
  }

  createState(name: string, scope: object, args: readonly unknown[], config?: RouteConfig | null): State {
    const ignoreBack =
      typeof config?.ignoreBack === "boolean" ? config.ignoreBack : (this.routes[name]?.ignoreBackDefault ?? false);
    return { name, args: args ?? [], scope, ignoreBack };
  }

  callStateOperation(operation: RouterStateOperation, state: State | undefined): void {
    const handler = state && this.routes[state.name]?.handlers[operation];
    if (!handler) return;
    const method = (state.scope as Record<string, unknown>)[handler];
    if (typeof method === "function") method.apply(state.scope, state.args);
  }

  applyOffset(offset: number | undefined): void {
    if (typeof offset !== "number") return;
    if (offset === -1) this.history.clear();
    for (let left = offset; left > 0; left--) this.history.popState();
  }

  route(name: string, scope: object, args: readonly unknown[], config?: RouteConfig | null): void {
    if (!this.hasRoute(name)) return;
    const current = this.history.getCurrentState();
    const next = this.createState(name, scope, args, config);
    if (current && deepEquals(current, next)) return;
    this.applyOffset(config?.offset);
    if (current?.ignoreBack) {
      this.callStateOperation("unload", current);
      this.history.popState();
    }
    this.history.pushState(next);
    if (config?.skipLoading !== true) this.callStateOperation("load", next);
  }

  back(): void {
    if (this.isBackLocked || this.history.getLength() <= 1) return;
    const left = this.history.popState();
    this.callStateOperation("unload", left);
    if (!left?.ignoreBack) this.callStateOperation("reload", this.history.getCurrentState());
  }

  /** Whether the user's wish to go back is taken by somebody. */
  isBackTaken(): boolean {
    if (this.takenPause.isPending) return true;
    const isTaken = BaseRouterManager.backTakers.findLast((taker) => taker()) !== undefined;
    if (isTaken) this.takenPause.start(backPause);
    return isTaken;
  }

  /** Whether the user who goes back leaves the application. */
  shouldCloseApp(): boolean {
    return false;
  }

  /** A press of the back button: presses that follow too soon, or come while the application is busy, don't count. */
  onEventBack(): void {
    if (this.delay || busyMaskService().isMasked()) return;
    this.delay = true;
    this.delayEnd.start(backPause);
    this.back();
  }
}

/** On the phone the device's back button goes back, and leaves the application at its first page. */
@published("Quovane.HybridRouterManager")
export class HybridRouterManager extends BaseRouterManager {
  override construct(config: Record<string, unknown>): void {
    super.construct(config);
    this.listen(environment.deviceEvents, "deviceready", () => this.onDeviceReady());
  }

  onDeviceReady(): void {
    this.listen(environment.deviceEvents, "backbutton", () => this.onDeviceBackButtonTap());
  }

  override shouldCloseApp(): boolean {
    return this.history.getLength() <= 1;
  }

  onDeviceBackButtonTap(): boolean {
    if (this.isBackTaken()) return true;
    if (!this.shouldCloseApp()) this.onEventBack();
    else if (!this.isBackLocked && !this.delay) applicationUtilsService().exitApplication();
    return true;
  }
}

/** In a browser every route is an entry of the browser's history, and its back button goes back. */
@published("Quovane.WebKitRouterManager")
export class WebKitRouterManager extends BaseRouterManager {
  /** Fragments written here whose events are still to come. */
  private ownChanges = 0;

  /** Whether the next change of the fragment is one of a route, not of the browser's buttons. */
  get isForward(): boolean {
    return this.ownChanges > 0;
  }

  override construct(config: Record<string, unknown>): void {
    super.construct(config);
    this.listen(environment.windowEvents, "hashchange", () => this.onHashChange());
  }

  override route(name: string, scope: object, args: readonly unknown[], config?: RouteConfig | null): void {
    try {
      super.route(name, scope, args, config);
    } finally {
      this.addEntry();
    }
  }

  private addEntry(): void {
    this.ownChanges++;
    environment.setFragment(String(new Uint32Array(environment.randomBytes(new Uint8Array(4)).buffer)[0]));
  }

  onHashChange(): void {
    if (this.isForward) this.ownChanges--;
    // The place is still the same, so the entry that the browser has left is needed again.
    else if (this.isBackTaken()) this.addEntry();
    else this.onEventBack();
  }
}
