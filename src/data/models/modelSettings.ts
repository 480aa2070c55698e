import { applicationConfig } from "#core/services/applicationConfig";
import type { ModelEvent } from "#core/vocabulary/enums";
import { createByName, find } from "#toolkit/classes/registry";

// biome-ignore lint/suspicious/noExplicitAny: handlers belong to scripts
export type ModelEventHandler = (...args: any[]) => unknown;

/** What of a model's configuration the data layer reads. */
export interface ModelSettings {
  /** Sets further default values of a new record. */
  defaultValuesFunc?: ((config: object) => void) | null;
  /** Writes a record's display text in place of its display column. */
  getAlternativePrimaryDisplayColumnValueFunc?: ((record: object) => unknown) | null;
  /** The columns that business rules read. */
  businessRulesModelColumns?: string[];
  getModelEventHandlers?(event: ModelEvent): Record<string, ModelEventHandler> | undefined;
  addModelEventHandler?(event: ModelEvent, name: string, handler: ModelEventHandler): void;
  removeModelEventHandler?(event: ModelEvent, name: string): void;
}

/** Configurations of models that scripts name before the application's configuration is there. */
const early = new Map<string, ModelSettings>();

/** The configuration of a model, given by its class or name. */
export function modelSettings(model: { getName(): string } | string): ModelSettings {
  if (find("Quovane.ApplicationConfig")) return applicationConfig().getModelConfig(model);
  const modelName = typeof model === "string" ? model : model.getName();
  let settings = early.get(modelName);
  if (!settings) {
    settings = find("Quovane.ModelConfig") ? createByName<ModelSettings>("Quovane.ModelConfig", { modelName }) : {};
    early.set(modelName, settings);
  }
  return settings;
}
