import { Base } from "#toolkit/classes/base";
import { published } from "#toolkit/classes/publish";
import { classNameOf, find } from "#toolkit/classes/registry";
import { ownManagerNames } from "./bindings";

const prefixes: Record<string, string> = { webkit: "WebKit", hybrid: "Hybrid" };

/**
 * A device service as the client calls it. What it does stands in its `Manager`, the implementation for the platform that
 * the application runs on: start-up finds it by name for every direct subclass.
 */
@published("Quovane.nativeApi.BasePlatformClass", { also: ["Quovane.BasePlatformClass"], ownStatics: ["Manager"] })
export class BasePlatformClass extends Base {
  // biome-ignore lint/suspicious/noExplicitAny: each facade asks something else of its manager
  static Manager: any;

  /** Whether the device has the service at all; facades that can tell override it. */
  static isSupported(): boolean | undefined {
    return undefined;
  }

  /** For `Quovane.nativeApi.Connection` in the native shell: "Quovane.nativeApi.HybridConnectionManager". */
  static getManagerClassName(platform: string): string {
    const fullName = classNameOf(this);
    const point = fullName.lastIndexOf(".");
    const [namespace, name] = [fullName.slice(0, point), fullName.slice(point + 1)];
    const own = ownManagerNames[fullName]?.[platform === "webkit" ? 1 : 0];
    if (own) return `${namespace}.${own}`;
    const prefix = prefixes[platform];
    return prefix ? `${namespace}.${prefix}${name}Manager` : `${platform}.${name}Manager`;
  }

  static initializeManager(platform: string): void {
    this.Manager = find(this.getManagerClassName(platform));
  }
}
