import { Base } from "#toolkit/classes/base";
import { published } from "#toolkit/classes/publish";

/** Gives the objects of a class copies of themselves. */
@published("Quovane.core.mixins.Cloneable", { also: ["Quovane.Cloneable"] })
export class Cloneable extends Base {
  /** What a copy is made with. Override it to copy values that must not be shared. */
  getCloneConfig(): Record<string, unknown> {
    return this.getCurrentConfig();
  }

  clone(): this {
    return this.self.create(this.getCloneConfig()) as this;
  }
}
