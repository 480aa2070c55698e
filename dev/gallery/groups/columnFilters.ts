/*
 * Shows a page with a picker of filters on top, filled with columns taken from the models of the
 * sample company. makeColumns prepares the columns, makePage hands them to the picker together
 * with starting values under the same names. The picker is not an item of the page, so the page's
 * events open and destroy it.
 */
import { NavigationPanel } from "../../../src/controls/bars/navigationPanel";
import { ExtendedFiltersPicker } from "../../../src/controls/filters/extendedFiltersPicker";
import type { FilterColumn } from "../../../src/controls/filters/filterColumn";
import type { BaseModelClass } from "../../../src/data/models/baseModel";
import { Button } from "../../../src/screen/button";
import { Container } from "../../../src/screen/container";
import { companyRecord } from "../company";
import type { Group } from "../gallery";
import { showPage } from "../page";

const columnsOf = (model: "Contact" | "Deal") => (companyRecord(model).self as BaseModelClass).ColumnConfigs;

/** The columns of a deal, those of its record page first, and of a contact one that is yes or no. */
function makeColumns(): Record<string, FilterColumn> {
  // These names do two jobs: they come first in the result, and they alone get isPrimary.
  const primary = ["Name", "Account", "Stage", "Amount", "CloseDate"];
  const columns: Record<string, FilterColumn> = {};
  for (const name of [...primary, "Probability", "Owner", "Confirmed", "ModifiedOn"]) {
    const column = columnsOf(name === "Confirmed" ? "Contact" : "Deal").get(name);
    // A name the model does not have is left out without an error.
    if (!column) continue;
    const { caption = name } = column;
    // The spread makes a new object, so the label and the other additions do not end up in the
    // model's own column. A column without a caption is labelled with its name.
    columns[name] = { ...column, label: caption, placeHolder: caption, isPrimary: primary.includes(name) };
  }
  return columns;
}

function makePage(): Container {
  // A range may be open at one end: the closing date starts at 1 January 2027 and has no latest
  // day.
  const values = {
    Name: "%pallet",
    Amount: { min: 1000, max: 20_000 },
    CloseDate: { min: new Date(2027, 0, 1), max: null },
  };
  const picker = ExtendedFiltersPicker.create({
    id: "form",
    title: "Filters",
    popup: { ignoreBack: false },
    component: { columnConfigs: makeColumns(), values },
  });
  const page = Container.create({ cls: "gallery-page" });
  page.add(NavigationPanel.create({ docked: "top", title: "Deals" }));
  page.add(Button.create({ text: "Filters", handler: () => void picker.show() }));
  // Opens the picker at the first painting and not at later ones; after that the button does it.
  page.on("painted", () => void picker.show(), null, { single: true });
  page.on("destroy", () => picker.destroy());
  return page;
}

export const group: Group = { title: "Filters by column", page: () => showPage(makePage()) };
