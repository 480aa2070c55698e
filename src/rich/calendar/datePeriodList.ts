/*
 * Offers a fixed set of named periods, three to a group, each with a short text for its icon. The
 * list builds its own store from DatePeriods when it is configured; the number of a period serves
 * as its id and as its place among the names and icon texts.
 */
import { List } from "#controls/list/list";
import { DatePeriods } from "#core/dates/datePeriods";
import { decodeLocalizableString } from "#core/texts/encodedList";
import { options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import type { Field } from "#toolkit/records/fields";
import { RecordModel } from "#toolkit/records/record";
import { Store } from "#toolkit/records/store";

/** A named period, with what its icon, an empty calendar sheet, says of it. */
@published("Quovane.model.DatePeriod")
export class DatePeriodModel extends options(RecordModel, {
  fields: [
    { name: "name", type: "string" },
    { name: "value", type: "integer" },
    { name: "iconCls", type: "string" },
    { name: "iconContent", type: "string" },
    "group",
  ] as readonly (string | Field)[],
}) {}

const iconCls = "qv-calendar-empty-icon";

/** Yesterday to next month: days, weeks and months. */
@published("Quovane.controls.DatePeriodList", { also: ["Quovane.DatePeriodList"], type: "qvdateperiodlist" })
export class DatePeriodList extends options(List, { grouped: true, useIcons: true }) {
  /**
   * Ordered by the value of the period, so the order must match DatePeriods and the list of names.
   */
  iconContents = ["-1", "1", "+1", "-7", "7", "+7", "-31", "31", "+31"];

  /** It shows its own records, whatever it is made with. */
  override initConfig(config: Record<string, unknown>): void {
    // These come after the given settings and so replace a store or primaryColumn among them.
    super.initConfig({ ...config, store: this.createStore(), primaryColumn: "name" });
  }

  override initialize(): void {
    super.initialize();
    this.addCls("qv-date-period-list");
  }

  private createStore(): Store {
    const names = decodeLocalizableString("Sys.Calendar.Periods") as string[];
    // The value 4, for example, takes names[4] and the icon text "7", and falls into group 1, as 4
    // / 3 is rounded down. Values 0 to 2 form group 0, and 6 to 8 group 2.
    const data = Object.values(DatePeriods).map((value) =>
      DatePeriodModel.create({
        id: value,
        name: names[value],
        value,
        iconCls,
        iconContent: this.iconContents[value],
        group: Math.floor(value / 3),
      }),
    );
    return Store.create({ model: DatePeriodModel, data, grouper: { property: "group" }, autoDestroy: true });
  }
}
