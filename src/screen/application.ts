import type { ControllerConfig } from "#core/services/screenApplication";
import { run } from "#toolkit/answer";
import { options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import { createByName } from "#toolkit/classes/registry";
import { environment } from "#toolkit/environment";
import { Evented } from "#toolkit/events";
import type { Controller } from "./controller";

/** The running screen application: it makes the page's controllers and then launches. */
@published("Quovane.app.Application")
export class Application extends options(Evented, {
  /** The namespace in which short names are looked up: "MainPage" stands for `Quovane.controller.MainPage`. */
  name: "Quovane",
  controllers: [] as string[],
  views: [] as string[],
  launch: null as ((application: Application) => void) | null,
}) {
  /** The one that runs; a page has one. */
  static current: Application | null = null;
  private readonly instances = new Map<string, Controller>();

  override construct(config: Record<string, unknown>): void {
    super.construct(config);
    Application.current = this;
    this.start();
  }

  start(): void {
    const controllers = this.controllers.map((name) => this.makeController(this.getFullName(name)));
    for (const controller of controllers) controller.init(this);
    this.launch?.call(this, this);
    const fragment = new URL(environment.address).hash.slice(1);
    if (fragment) this.fire("route", this, fragment);
  }

  /** "MainPage" stands for the controller of that name, a dotted name for itself. */
  getFullName(name: string, kind: "controller" | "view" = "controller"): string {
    return name.includes(".") ? name : `${this.name}.${kind}.${name}`;
  }

  private makeController(path: string, config: object = {}): Controller {
    const controller = createByName<Controller>(path, { ...config, application: this });
    this.instances.set(path, controller);
    return controller;
  }

  /** The controller of a short or full name; none when the application has none. */
  getController<T extends Controller = Controller>(name: string): T | undefined {
    return this.instances.get(this.getFullName(name)) as T | undefined;
  }

  /** Makes the controller of that class, unless there is one: then nothing happens. */
  addController(classPath: string, config?: ControllerConfig | null): void {
    const path = this.getFullName(classPath);
    if (this.instances.has(path)) return;
    const controller = this.makeController(path, config?.options);
    this.controllers.push(path);
    controller.init(this);
    run(config?.callback, config?.scope, [config]);
  }

  removeController(classPath: string): void {
    const path = this.getFullName(classPath);
    const controller = this.instances.get(path);
    if (!controller) return;
    this.instances.delete(path);
    this.controllers = this.controllers.filter((name) => this.getFullName(name) !== path);
    controller.destroy();
  }
}
