/*
 * Declares two services for filters: one converts a filter or its configuration for a given model,
 * the other builds a filter from a plain object. The implementations given here both answer null,
 * so a caller has to expect that.
 */
import type { Filter, FilterConfig } from "#data/filters/filter";
import { service } from "#toolkit/classes/service";

export interface QueryFilterConverterService {
  /** The same conditions for the server's data service. */
  convert(filters: Filter | FilterConfig, modelName: string): unknown;
}

export interface QueryFilterFactoryService {
  /** Makes the filter that a record describes. */
  create(config: object): unknown;
}

declare module "#toolkit/classes/service" {
  interface Services {
    "Quovane.QueryFilterConverter": QueryFilterConverterService;
    "Quovane.QueryFilterFactory": QueryFilterFactoryService;
  }
}

export const queryFilterConverterService = service("Quovane.QueryFilterConverter", { convert: () => null });

export const queryFilterFactoryService = service("Quovane.QueryFilterFactory", { create: () => null });
