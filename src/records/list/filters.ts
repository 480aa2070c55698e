import { GUID_EMPTY } from "#core/values/guid";
import { Filter } from "#data/filters/filter";
import type { PageDetail } from "#pages/pageSettings";
import { plainValue } from "#sdk/rules/columns";
import { section } from "#sdk/section";
import { Base } from "#toolkit/classes/base";
import { isEmpty } from "#toolkit/objects";
import type { ListPage } from "./listPage";

/** Which records a list shows: put together anew each time, from what the page is for and what the user has chosen. */
export class ListFilters extends Base {
  getFilters(this: ListPage): Filter | null {
    const filters = this.getExtendedFilters() ?? Filter.group([]);
    const detail = this.getDetailConfig();
    const detailFilter = detail && this.getDetailFilter(detail);
    if (detailFilter) filters.addFilter(detailFilter);
    const initial = detail ? detail.filters : section.getConfig(this.modelClass).filter;
    if (initial) filters.addFilter(initial);
    const chosen = this.getFilterPanelFilters();
    if (chosen && !chosen.isEmpty()) {
      chosen.name = "FilterPanelFilters";
      filters.addFilter(chosen);
    }
    return filters.isEmpty() ? null : filters;
  }

  /** Leaves the records that belong to the one from which the list was opened. */
  getDetailFilter(this: ListPage, { parentRecord, masterColumnName, parentFilter }: PageDetail): Filter | null {
    const value = masterColumnName ? parentRecord?.get(masterColumnName) : parentRecord?.getPrimaryColumnValue();
    if (!parentFilter) return null;
    const id = plainValue(value);
    // A record without such a value has no details: none are found.
    parentFilter.value = isEmpty(id) ? GUID_EMPTY : id;
    return parentFilter;
  }

  getFilterPanelFilters(this: ListPage): Filter | undefined {
    return this.getView()?.filterPanel.getFilters();
  }

  /** Conditions of the data service, which travel beside the others. */
  getQueryFilters(this: ListPage): unknown {
    return this.getFolderFilters();
  }

  hasFilters(this: ListPage): boolean {
    return Boolean(this.getFilters() || this.getQueryFilters());
  }
}
