import { published } from "#toolkit/classes/publish";
import { KeyedCollection } from "#toolkit/collections/keyedCollection";
import { ModelRecord } from "./modelRecord";

export type BaseModelClass = typeof BaseModel;

/** The base of all models, and the type of all their records. */
@published("Quovane.model.BaseModel", {
  also: ["Quovane.BaseModel"],
  ownStatics: {
    ColumnConfigs: () => KeyedCollection.create(),
    PrimaryColumnName: () => null,
    PrimaryDisplayColumnName: () => null,
    PrimaryImageColumnName: () => null,
    IsVirtual: () => false,
    Caption: () => undefined,
    Store: () => null,
  },
})
export class BaseModel extends ModelRecord {
  override get self(): BaseModelClass {
    return this.constructor as BaseModelClass;
  }
}
