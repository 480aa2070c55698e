import { Base } from "../classes/base";
import { defineMember, options } from "../classes/options";
import { published } from "../classes/publish";
import { modelOf } from "./modelOf";
import type { ModelClass, RecordModel } from "./record";
import { Store } from "./store";

/** Ties the records of a detail model, whose `foreignKey` holds the owner's `primaryKey`, to a record of the owner model. */
@published("Quovane.HasManyAssociation")
export class HasManyAssociation extends options(Base, {
  ownerModel: null as ModelClass | string | null,
  associatedModel: null as ModelClass | string | null,
  primaryKey: "",
  foreignKey: "",
  name: "",
}) {
  getName(): string {
    return this.readOption("name") as string;
  }

  getOwnerModel(): ModelClass {
    return modelOf(this.readOption("ownerModel"));
  }

  getAssociatedModel(): ModelClass {
    return modelOf(this.readOption("associatedModel"));
  }

  /** The store of one record's details, empty at first. */
  createStore(_owner: RecordModel): Store {
    return Store.create({ model: this.getAssociatedModel(), pageSize: -1 });
  }

  /** Lets scripts reach the store of a record by the association's name, unless records have that name already. */
  giveAccessor(): void {
    const name = this.getName();
    const prototype = this.getOwnerModel().prototype;
    if (name in prototype) return;
    defineMember(prototype, name, function (this: RecordModel) {
      return this.getAssociationStore(name);
    });
  }
}
