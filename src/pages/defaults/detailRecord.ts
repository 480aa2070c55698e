import type { Answers } from "#toolkit/answer";
import { createByName } from "#toolkit/classes/registry";
import type { PageDetail } from "../pageSettings";
import type { DefaultValuesLoader } from "./defaultValuesLoader";

type Values = Record<string, unknown>;

/** Finds what the configuration says of a detail's new records. */
export function loadDetailDefaults(detail: PageDetail, answers: Answers<[Values]>): void {
  createByName<DefaultValuesLoader>("Quovane.DefaultValuesLoader", detail).load(answers);
}

/** A detail's new record refers to the record to which the detail belongs, or to what that refers to. */
export function withOwner(values: Values, detail?: PageDetail): Values {
  const { parentRecord, parentColumnName, masterColumnName } = detail ?? {};
  if (!parentRecord || !parentColumnName) return values;
  const isReferred = !masterColumnName || masterColumnName === parentRecord.self.PrimaryColumnName;
  return { ...values, [parentColumnName]: isReferred ? parentRecord : parentRecord.get(masterColumnName) };
}
