import type { BaseModelClass } from "#data/models/baseModel";
import { applicationStructureInitializer } from "#database/schema/systemTables";
import { promised } from "#toolkit/answer";
import { namespace } from "#toolkit/classes/registry";
import { structureLoader } from "./structureLoader";

let areLeftOut = false;

/** They run neither on this page nor in synchronizations that it begins. */
export function leaveOutCustomSchemas(): void {
  areLeftOut = true;
}

export const areCustomSchemasLeftOut = (): boolean => areLeftOut;

/** Runs the scripts with which the configuration adds to the application, and makes the tables of the models that they bring. */
export async function loadCustomSchemas(): Promise<void> {
  if (areLeftOut) return;
  await promised<void>((answers) => structureLoader.loadCustomSchemas(answers));
  const models = (namespace("Quovane.configuration").SystemModels ?? []) as BaseModelClass[];
  if (models.length > 0) await applicationStructureInitializer.initSystemTables(models);
}
