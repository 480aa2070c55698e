import { applicationConfigService, type NamedModel } from "#core/services/applicationConfig";
import type { ModelEvent } from "#core/vocabulary/enums";

// biome-ignore lint/suspicious/noExplicitAny: scripts know what they are given
export type ScriptFunction = (this: any, ...args: any[]) => unknown;
export type ModelEventHandler = ScriptFunction;

/** What of a model's configuration the data layer reads. */
export interface ModelSettings {
  /** Sets further default values of a new record. */
  defaultValuesFunc?: ScriptFunction | null;
  /** Writes a record's display text in place of its display column. */
  getAlternativePrimaryDisplayColumnValueFunc?: ((record: object) => unknown) | null;
  /** The columns that business rules read. */
  businessRulesModelColumns?: string[];
  getModelEventHandlers?(event: ModelEvent): Record<string, ModelEventHandler> | undefined;
  addModelEventHandler?(event: ModelEvent, name: string, handler: ModelEventHandler): void;
  removeModelEventHandler?(event: ModelEvent, name: string): void;
}

/** The configuration of a model, given by its class or name. */
export function modelSettings(model: NamedModel): ModelSettings {
  return applicationConfigService().getModelConfig(model);
}
