import { Base } from "#toolkit/classes/base";
import { published } from "#toolkit/classes/publish";
import type { Component } from "./component";

/** Something that is added to a component and acts on it. */
@published("Quovane.controls.plugin.Base", { also: ["Quovane.BasePlugin"] })
export class Plugin extends Base {
  init(_component: Component): void {}
}
