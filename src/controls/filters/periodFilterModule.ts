/*
 * Turns the period chosen in a calendar field into at most two conditions, which together keep the
 * records that overlap it. The field reports a new period through its "periodchanged" event, and
 * the filter is worked out from the field's two dates on request. Each end of the period is
 * compared with the opposite end of the record, and a missing or empty date adds no condition.
 */
import { isEmptyDate } from "#core/dates/calendar";
import type { DatePeriodCode } from "#core/dates/datePeriods";
import { ComparisonTypes } from "#core/vocabulary/enums";
import { Filter } from "#data/filters/filter";
import type { Component } from "#screen/component";
import type { Item } from "#screen/containers/itemContainer";
import { further } from "#toolkit/classes/base";
import { option, options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import { deepMerge, isPlainObject } from "#toolkit/objects";
import { BaseFilterModule } from "./baseFilterModule";

/** The field in which the period is chosen: it stands further up. */
interface PeriodField extends Component {
  getStartDate(): Date | null;
  getDueDate(): Date | null;
}

/** Leaves the records whose own time overlaps a period. */
@published("Quovane.controls.PeriodFilterModule", { also: ["Quovane.PeriodFilterModule"], type: "qvperiodfilter" })
export class PeriodFilterModule extends options(BaseFilterModule, {
  startDateColumnName: null as string | null,
  endDateColumnName: null as string | null,
  defaultPeriod: null as DatePeriodCode | null,
  componentConfig: null as object | null,
  component: option<Component | null, Item | null>({
    xtype: "qvcalendar",
    ...further({ periodButton: false, calendarPickerConfig: { component: { selectMode: "single" }, toolbar: false } }),
  }),
}) {
  override applyComponent(given: Item | null): Component | null {
    if (!isPlainObject(given)) return super.applyComponent(given);
    // Three layers meet here: the default period, the config given for the field, and
    // componentConfig.
    return super.applyComponent(deepMerge({ period: this.defaultPeriod }, given, this.componentConfig) as Item);
  }

  updateComponent(field: Component | null): void {
    field?.on("periodchanged", () => this.change());
  }

  override getFilter(): Filter | null {
    const field = this.component as PeriodField | null;
    const [start, due] = [field?.getStartDate(), field?.getDueDate()];
    // Without a field both dates are undefined, which ends here as well.
    if (!start && !due) return null;
    const filters: Filter[] = [];
    if (start && !isEmptyDate(start)) {
      // The inner copy matters, because setHours changes the date it is called on and that one
      // belongs to the field. 10 March 14:30 becomes 10 March 0:00, local time.
      const value = new Date(new Date(start).setHours(0, 0, 0, 0));
      // For a period from 10 to 12 March, a record running from 8 to 10 March passes: it ends no
      // earlier than the 10th at 0:00 and starts before the 12th is over.
      filters.push(
        Filter.create({ property: this.endDateColumnName, compareType: ComparisonTypes.GreaterOrEqual, value }),
      );
    }
    if (due && !isEmptyDate(due)) {
      const value = new Date(new Date(due).setHours(23, 59, 59, 0));
      filters.push(
        Filter.create({ property: this.startDateColumnName, compareType: ComparisonTypes.LessOrEqual, value }),
      );
    }
    return Filter.group(filters);
  }
}
