/*
 * Turns a model into the description that clients get, with captions in one culture and
 * identifiers derived from names.
 */
import { createHash } from "node:crypto";
import type { Captions, Model } from "../store/model";
import type { Models } from "../store/models";

/** A text in a culture, or in English where it has none. */
export function textIn(captions: Captions | undefined, culture: string): string | undefined {
  return captions?.[culture] ?? captions?.["en-GB"];
}

/** An identifier that a name always has. */
function uidOf(name: string): string {
  // The same name gives the same identifier on every run. The digits 4 and 8 replace two of the
  // hash, which gives the text the form of a version 4 UUID.
  const hash = createHash("sha1").update(name).digest("hex");
  return [
    hash.slice(0, 8),
    hash.slice(8, 12),
    `4${hash.slice(13, 16)}`,
    `8${hash.slice(17, 20)}`,
    hash.slice(20, 32),
  ].join("-");
}

/** A model as clients are told of it. */
export function describeModel(models: Models, model: Model, culture: string) {
  // Column identifiers hash the model's name too, as in "Contact.Name", so equally named columns
  // of two models differ. Whether a column is unique or translated isn't passed on.
  const { name, primaryDisplayColumnName, primaryImageColumnName, isVirtual, useRecordDeactivation } = model;
  return {
    name,
    uid: uidOf(name),
    primaryColumnName: models.keyOf(name),
    primaryDisplayColumnName,
    primaryImageColumnName,
    isVirtual: isVirtual ?? false,
    useRecordDeactivation: useRecordDeactivation ?? false,
    caption: textIn(model.caption, culture),
    columns: model.columns.map(({ caption, isUnique: _, isTranslated: _same, ...column }) => ({
      ...column,
      name: models.nameOf(name, column),
      uid: uidOf(`${name}.${column.name}`),
      ...(column.referenceSchemaName && { referenceColumnName: models.keyOf(column.referenceSchemaName) }),
      caption: textIn(caption, culture),
    })),
  };
}
