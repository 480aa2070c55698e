/*
 * Builds a gallery page on which a filter panel is docked above a list of twenty contacts. The
 * panel takes a search over two columns, then a period filter and a lookup filter, both flagged as
 * extra. The whole page is built anew whenever the group asks for it, so nothing is kept between
 * two showings.
 */
import { FilterPanel } from "../../../src/controls/filters/filterPanel";
import { List } from "../../../src/controls/list/list";
import { Container } from "../../../src/screen/container";
import { further } from "../../../src/toolkit/classes/base";
import { Store } from "../../../src/toolkit/records/store";
import { Contact, makeContacts } from "../contacts";
import type { Group } from "../gallery";
import { showPage } from "../page";

/** A list with all that can narrow it, some of it folded away. */
function makePage(): Container {
  const page = Container.create({ cls: "gallery-page x-grid-page", layout: "fit" });
  const panel = page.add(FilterPanel.create({ id: "filters", docked: "top" }));
  panel.addModule({ xtype: "qvsearchfilter", component: {}, ...further({ filterColumnNames: ["Name", "JobTitle"] }) });
  const period = { startDateColumnName: "StartDate", endDateColumnName: "DueDate", defaultPeriod: 4 };
  panel.addModule({ xtype: "qvperiodfilter", name: "Period", isExtra: true, ...further(period) });
  const owner = { columnName: "Owner", modelName: "GalleryContact", title: "Owner" };
  panel.addModule({ xtype: "qvlookupfilter", name: "Owner", isExtra: true, ...further(owner) });
  // A literal text, not a computed one: two modules above carry isExtra, and the number has to be
  // changed by hand along with them.
  panel.setConfig({ extendedButton: { text: "2" } });
  page.add(
    List.create({
      store: Store.create({ model: Contact, data: makeContacts(20) }),
      primaryColumn: "Name",
      subtitleColumns: ["JobTitle", "Account"],
    }),
  );
  return page;
}

export const group: Group = { title: "Filters over a list", page: () => showPage(makePage()) };
