import { Base } from "#toolkit/classes/base";
import { published } from "#toolkit/classes/publish";
import { classNameOf, find } from "#toolkit/classes/registry";

const prefixes: Record<string, string> = { webkit: "WebKit", hybrid: "Hybrid" };

/**
 * A device service as the client calls it. What it does stands in its `Manager`, the implementation for the platform that
 * the application runs on: start-up finds it by name for every direct subclass.
 */
@published("Quovane.nativeApi.BasePlatformClass", { also: ["Quovane.BasePlatformClass"], ownStatics: ["Manager"] })
export class BasePlatformClass extends Base {
  static Manager: unknown;

  /** Whether the device has the service at all; facades that can tell override it. */
  static isSupported(): boolean | undefined {
    return undefined;
  }

  /** For `Quovane.nativeApi.Connection` in the native shell: "Quovane.nativeApi.HybridConnectionManager". */
  static getManagerClassName(platform: string): string {
    const name = classNameOf(this);
    const point = name.lastIndexOf(".");
    const prefix = prefixes[platform];
    if (!prefix) return `${platform}.${name.slice(point + 1)}Manager`;
    return `${name.slice(0, point)}.${prefix}${name.slice(point + 1)}Manager`;
  }

  static initializeManager(platform: string): void {
    this.Manager = find(this.getManagerClassName(platform));
  }
}
