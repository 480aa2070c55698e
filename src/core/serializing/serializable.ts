import { Base } from "#toolkit/classes/base";
import { published } from "#toolkit/classes/publish";
import { classNameOf } from "#toolkit/classes/registry";
import { serializer } from "./serializer";

/** Gives the objects of a class a form as plain data, with the name of their class. */
@published("Quovane.core.mixins.Serializable", { also: ["Quovane.Serializable"] })
export class Serializable extends Base {
  /** What is written. Override it to choose. */
  getSerializableProperties(): Record<string, unknown> {
    return this.getCurrentConfig();
  }

  getSerializableObject(ignoreClassProperty?: boolean): Record<string, unknown> {
    const properties = { ...this.getSerializableProperties() };
    return ignoreClassProperty === true ? properties : { ...properties, className: classNameOf(this) };
  }

  serialize(): string {
    return serializer.serialize(this);
  }
}
