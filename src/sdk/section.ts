/*
 * Changes the filter and the change modes in a model's module settings, which each method reaches
 * through `getConfig`; the filter work itself is left to `sdkUtils`.
 */
import type { NamedModel } from "#core/services/applicationConfig";
import type { Filter } from "#data/filters/filter";
import { dataUtils } from "#data/utilities/dataUtils";
import { applicationConfig } from "#structure/applicationConfig";
import type { ModuleSettings } from "#structure/pageSettings";
import { Base } from "#toolkit/classes/base";
import { singleton } from "#toolkit/classes/publish";
import { sdkUtils } from "./sdkUtils";

/** Says which records a model's section shows, and what may be done with them. */
class Section extends Base {
  addFilter(model: NamedModel, filter: Filter, parentFilterName?: string): void {
    sdkUtils.addFilter(filter, parentFilterName, this.getConfig(model), "filter");
  }

  /**
   * Without a name the whole `filter` goes, including conditions that were there before
   * `addFilter` was called.
   */
  removeFilter(model: NamedModel, filterName?: string): void {
    sdkUtils.removeFilter(filterName, this.getConfig(model), "filter");
  }

  getConfig(model: NamedModel): ModuleSettings {
    return applicationConfig.getModelConfig(model).moduleConfig;
  }

  /** Takes `ChangeModes`. */
  setChangeModes(model: NamedModel, modes?: readonly number[]): void {
    // The new modes replace those set before and aren't added to them.
    this.getConfig(model).changeMode = dataUtils.getChangeModeByList(modes);
  }
}

export const section = singleton(Section, "Quovane.sdk.Module");
