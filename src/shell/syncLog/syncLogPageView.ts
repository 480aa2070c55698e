/*
 * Shows a page with two tabs: one lists refusals from the error log, the other the logged changes
 * that are still to be sent. `initialize` builds both lists first, each on its own store over a
 * local SQLite table, and then hands them to the tab panel. The stores drop repeated rows about
 * the same record. For a refusal, the title, the reason, the subject and the decision to show it
 * come from the JSON text in `AdditionalData`, which therefore gets parsed several times per row.
 */
import { List } from "#controls/list/list";
import { text } from "#core/texts/texts";
import { Proxies } from "#core/vocabulary/enums";
import { BaseStore } from "#data/stores/baseStore";
import { AllRecords } from "#data/stores/paging";
import { BasePageView } from "#pages/base/basePageView";
import type { Component } from "#screen/component";
import { Tab, TabPanel } from "#screen/tabPanel";
import type { RefusalData } from "#sync/refusals/judgement";
import { options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import type { RecordModel } from "#toolkit/records/record";
import { decodeHtml } from "#toolkit/text/html";
import { changeTitle, errorReason, errorTitle, firstOf, parseAdditionalData } from "./entries";

type Values = Readonly<Record<string, unknown>>;

/** What the server didn't take, and what it hasn't heard of yet. */
@published("Quovane.view.MobileSyncLogPage", { type: "mobilesynclogpageview" })
export class SyncLogPageView extends options(BasePageView, {
  id: "MobileSyncLogPage",
  cls: "x-synclog-page",
  layout: { type: "fit" },
}) {
  /**
   * These three fields are set in `initialize`, so the getters below have nothing to return until
   * it has run.
   */
  private tabs!: TabPanel;
  private errors!: List;
  private changes!: List;

  override initialize(): void {
    super.initialize();
    const title = text("Sys.MobileSettingsPage.SyncLogPage.Label");
    this.navigationPanel?.setConfig({ title, menuButton: true });
    this.errors = List.create({
      store: this.createStore(
        "SysMobileSyncErrorLog",
        (row) => this.getErrorSubject(row),
        (row) => !this.isExceptionIgnorable(row),
      ),
      primaryColumn: (values: Values) => this.getErrorPrimaryColumnValue(values),
      subtitleColumns: [(values: Values) => this.getErrorSubtitleValue(values)],
      disableSelection: true,
    });
    this.changes = List.create({
      store: this.createStore("SysMobileLog", (row) => row.get("RecordId")),
      primaryColumn: changeTitle,
      disableSelection: true,
    });
    // The panel must exist before the calls below, since `addTabPanelComponent` adds to
    // `this.tabs`.
    this.tabs = TabPanel.create({ itemId: "TabPanel" });
    this.addTabPanelComponent(
      "ErrorListTab",
      text("Sys.MobileSettingsPage.SyncLogPage.ErrorListTab.Caption"),
      this.errors,
    );
    this.addTabPanelComponent(
      "ExportDataListTab",
      text("Sys.MobileSettingsPage.SyncLogPage.ExportDataListTab.Caption"),
      this.changes,
    );
    this.add(this.tabs);
  }

  /** All rows of a table here, but only one for each record that they are about. */
  private createStore(
    model: string,
    subjectOf: (row: RecordModel) => unknown,
    isShown: (row: RecordModel) => boolean = () => true,
  ): BaseStore {
    // The pair is made anew per store, so what one list has seen doesn't hide rows in the other.
    const { isFirst, forget } = firstOf(subjectOf);
    // `isShown` comes first: a row that it turns down never reaches `isFirst`, and so can't take
    // the place of a later row about the same record.
    const filterFn = (row: RecordModel) => isShown(row) && isFirst(row);
    const fixed = { proxy: Proxies.SQLite, autoSetProxy: false, pageSize: AllRecords, autoDestroy: true };
    const store = BaseStore.create({ ...fixed, model, filterFn });
    // Without this, a second load would be compared with the rows of the first, and records
    // already seen would be missing.
    store.on("load", forget);
    return store;
  }

  addTabPanelComponent(itemId: string, title: string, component: Component): void {
    this.tabs.add(Tab.create({ itemId, title, items: component }));
  }

  getActiveTabId(): string | null {
    return this.tabs.activeItem?.itemId ?? null;
  }

  getErrorList(): List {
    return this.errors;
  }

  getExportDataList(): List {
    return this.changes;
  }

  getErrorListStore(): BaseStore {
    return this.errors.store as BaseStore;
  }

  getExportDataListStore(): BaseStore {
    return this.changes.store as BaseStore;
  }

  // Rows

  getErrorPrimaryColumnValue(values: Values): string {
    return errorTitle(values, this.getErrorData(values));
  }

  getErrorSubtitleValue(values: Values): string {
    return errorReason(values, this.getErrorData(values));
  }

  private getErrorData({ AdditionalData }: Values): Partial<RefusalData> | null {
    // The list's values are decoded from HTML before parsing, while the two methods that get a row
    // parse its field as it stands. `String` turns a missing value into the text "undefined", so
    // the parser is given a text in any case.
    return this.parseAdditionalData(decodeHtml(String(AdditionalData)));
  }

  /** The record, or what has happened where it was about none. */
  private getErrorSubject(row: RecordModel): unknown {
    const { recordId } = this.parseAdditionalData(row.get("AdditionalData")) ?? {};
    // With `||` an empty text counts as missing too. Two refusals without a record id and both
    // titled "Timeout" have the same subject, so one of them is shown.
    return row.get("SysMobileLog.RecordId") || recordId || row.get("Title");
  }

  parseAdditionalData(given: unknown): Partial<RefusalData> | null {
    return parseAdditionalData(given);
  }

  /** Whether the refusal only follows from that of another record. */
  isExceptionIgnorable(row: RecordModel): boolean {
    // Data that can't be parsed gives null, which is not `true`, so such a row stays visible.
    return this.parseAdditionalData(row.get("AdditionalData"))?.isIgnorable === true;
  }
}
