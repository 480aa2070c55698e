/*
 * Draws captions with their values side by side, or an error message in their place. Data are
 * copied on the way in, and `updateData` rebuilds the whole row from them; it does nothing while
 * options are still being set, so `initialize` calls it once more.
 */
import { Component } from "#screen/component";
import { Container } from "#screen/container";
import { options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import { deepCopy, isEmpty } from "#toolkit/objects";

export interface Summary {
  readonly caption: string;
  readonly value?: unknown;
}

/** The totals of a list, side by side; `data` is a list of `Summary`. */
@published("Quovane.controls.SummariesPanel", { also: ["Quovane.SummariesPanel"], type: "qvsummariespanel" })
export class SummariesPanel extends options(Container, {
  cls: "qv-summaries-panel",
  layout: { type: "hbox" },
  scrollable: "horizontal",
  maskConfig: { message: "", indicator: false, transparent: true },
  delayedMaskConfig: { timeout: 300, indicator: true, transparent: false },
  noDataLabel: "-",
}) {
  override initialize(): void {
    super.initialize();
    this.updateData();
  }

  applyData(data: unknown): unknown {
    // Later changes to the caller's objects don't reach the panel; new totals have to be set as
    // data.
    return deepCopy(data);
  }

  /** What stands in records is text. */
  override updateData(): void {
    // What it is made with shows once all options stand.
    if (this.isConfiguring) return;
    this.removeAll();
    // Null data leave the panel empty, without the label for missing values.
    for (const { caption, value } of (this.data as readonly Summary[] | null) ?? []) {
      const isMissing = isEmpty(value);
      const cls = `qv-summary-panel-item-value${isMissing ? " qv-summary-panel-item-empty-value" : ""}`;
      const items = [
        Component.create({ cls: "qv-summary-panel-item-caption", text: String(caption) }),
        Component.create({ cls, text: isMissing ? this.noDataLabel : String(value) }),
      ];
      this.add(Container.create({ cls: "qv-summaries-panel-item", items }));
    }
  }

  setErrorMessage(message: string): void {
    // The data stay as they were, so the next `updateData` replaces the message with summaries.
    this.removeAll();
    this.add(Component.create({ cls: "qv-summary-panel-error-caption", text: message }));
  }
}
