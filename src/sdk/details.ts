import type { NamedModel } from "#core/services/applicationConfig";
import { findText } from "#core/texts/texts";
import { Filter } from "#data/filters/filter";
import { dataUtils } from "#data/utilities/dataUtils";
import { applicationConfig } from "#structure/applicationConfig";
import type { StandardDetailSettings } from "#structure/pageSettings";
import { Base } from "#toolkit/classes/base";
import { singleton } from "#toolkit/classes/publish";
import type { KeyedCollection } from "#toolkit/collections/keyedCollection";
import { recordPage } from "./recordPage";
import { sdkUtils } from "./sdkUtils";

/** The title's text in place of its key, and a condition for the list on the column that refers to the record. */
function prepare<T extends Partial<StandardDetailSettings>>(given: T): T {
  const detail = { ...given };
  if (detail.title) detail.title = findText(detail.title);
  const { parentColumnName: property } = detail;
  if (property && !detail.parentFilter) detail.parentFilter = Filter.create({ property });
  return detail;
}

/**
 * Says which lists of related records open from a model's record pages. Their buttons stand among the column sets: one
 * record in both collections. A detail that isn't there is passed over.
 */
class Details extends Base {
  add(model: NamedModel, detailConfig: StandardDetailSettings): void {
    // A detail of another model, given again, brings no columns along.
    const detail = { ...prepare(detailConfig), isStandardDetail: true, columns: undefined };
    applicationConfig.getModelConfig(model).details.add(detail);
    recordPage.addColumnSet(model, detail);
  }

  remove(model: NamedModel, detailName: string): void {
    applicationConfig.getModelConfig(model).details.remove(detailName);
    recordPage.removeColumnSet(model, detailName);
  }

  configure(model: NamedModel, detailName: string, detailConfig: Partial<StandardDetailSettings>): void {
    const settings = prepare(detailConfig);
    applicationConfig.getModelConfig(model).details.configure(detailName, settings);
    recordPage.configureColumnSet(model, detailName, settings);
  }

  setOrder(model: NamedModel, orderConfig: Readonly<Record<string, number>>): void {
    applicationConfig.getModelConfig(model).details.setOrder(orderConfig);
  }

  get(model: NamedModel): KeyedCollection<StandardDetailSettings> {
    return applicationConfig.getModelConfig(model).details.getCollection();
  }

  private find(model: NamedModel, detailName: string): StandardDetailSettings | undefined {
    return applicationConfig.getModelConfig(model).details.get(detailName);
  }

  addFilter(model: NamedModel, detailName: string, filter: Filter, parentFilterName?: string): void {
    const detail = this.find(model, detailName);
    if (detail) sdkUtils.addFilter(filter, parentFilterName, detail, "filters");
  }

  removeFilter(model: NamedModel, detailName: string, filterName?: string): void {
    const detail = this.find(model, detailName);
    if (detail) sdkUtils.removeFilter(filterName, detail, "filters");
  }

  setParentFilter(model: NamedModel, detailName: string, filter: Filter): void {
    const detail = this.find(model, detailName);
    if (detail) detail.parentFilter = filter;
  }

  /** What may be done in the list, as `ChangeModes`. */
  setChangeModes(model: NamedModel, detailName: string, modes?: readonly number[]): void {
    const detail = this.find(model, detailName);
    if (detail) detail.changeMode = dataUtils.getChangeModeByList(modes);
  }
}

export const details = singleton(Details, "Quovane.sdk.Details");
