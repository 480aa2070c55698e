import { KeyedCollection } from "../collections/keyedCollection";
import type { HasManyAssociation } from "./association";

/** The associations of a model by name. Adding one gives the model's records the accessor of its name. */
export class Associations extends KeyedCollection<HasManyAssociation> {
  protected override keyOf(association: HasManyAssociation): string {
    return association.getName();
  }

  protected override insertAt(index: number, key: string, association: HasManyAssociation): HasManyAssociation {
    association.giveAccessor();
    return super.insertAt(index, key, association);
  }
}
