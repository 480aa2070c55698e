/*
 * Builds the view of an edit page: its record panel, and a navigation panel that carries save and
 * cancel buttons in place of a back button. The apply methods turn given settings into components,
 * and both buttons pass through addToolButton, which needs the navigation panel. The save button
 * starts disabled, and BaseEditPage enables it once the record is loaded. Taps are handled there
 * too.
 */
import type { NavigationPanel } from "#controls/bars/navigationPanel";
import type { ToolButton } from "#controls/bars/titleBar";
import type { DetailItem } from "#controls/record/detailItems";
import type { RecordPanel } from "#controls/record/recordPanel";
import { text } from "#core/texts/texts";
import { type PageType, PageTypes } from "#core/vocabulary/pages";
import type { BaseModel } from "#data/models/baseModel";
import { noteStep } from "#screen/arrivals";
import type { Button } from "#screen/button";
import type { Made, Setting } from "#screen/make";
import { isScripted } from "#toolkit/classes/define";
import { option, options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import { isPlainObject } from "#toolkit/objects";
import { BaseRecordPageView } from "./baseRecordPageView";

/** A page on which a record is changed until it is saved, or left as it was. */
@published("Quovane.view.BaseEditPage")
export class BaseEditPageView extends options(BaseRecordPageView, {
  pageType: PageTypes.Edit as PageType | null,
  navigationPanel: { showMenuOnSwipe: false },
  saveButton: option<Button | null, Button | ToolButton>({ markerValue: "save", disabled: true }),
  cancelButton: option<Button | null, Button | ToolButton>({ markerValue: "cancel", navigationPosition: "left" }),
}) {
  override initialize(): void {
    super.initialize();
    this.addCls("x-edit-page");
  }

  override getDefaultPanelConfig(): Made<RecordPanel> {
    return { xtype: "qveditpanel" };
  }

  override applyPanel(given: RecordPanel | Made<RecordPanel>): RecordPanel {
    const panel = super.applyPanel(given);
    // Items that nobody hears of may be made later.
    const isHeard = isScripted(this.onEmbeddedDetailItemApplied);
    // Both branches return the panel, so `on` has to give back the panel it is called on. The
    // listener is added only if isScripted holds for the handler.
    return isHeard ? panel.on("embeddeddetailitemapplied", "onEmbeddedDetailItemApplied", this) : panel;
  }

  /** The page is left by its own buttons. */
  override applyNavigationPanel(
    setting: Setting<NavigationPanel>,
    old?: NavigationPanel | null,
  ): NavigationPanel | null {
    // backButton comes after the spread, so it wins even over a setting that asks for one.
    // Whatever isn't a plain object, such as a finished panel, goes on unchanged.
    return super.applyNavigationPanel(isPlainObject(setting) ? { ...setting, backButton: false } : setting, old);
  }

  applySaveButton(given: Button | ToolButton): Button | null {
    // The result may be null, which is why BaseEditPage reaches for the button with `?.`.
    return this.addToolButton(given, text("Sys.SaveButton.Caption"), "save");
  }

  applyCancelButton(given: Button | ToolButton): Button | null {
    return this.addToolButton(given, text("Sys.CancelButton.Caption"), "discard");
  }

  private addToolButton(given: Button | ToolButton, caption: string, step: "save" | "discard"): Button | null {
    // The caption replaces a text given in the configuration, while a finished button keeps its
    // own. Spreading into a new object leaves the given configuration untouched.
    const config = isPlainObject(given) ? { ...given, text: caption } : given;
    // Without a navigation panel there is nowhere to put the button, so the result is null and no
    // step is noted.
    const button = this.navigationPanel?.addButton(config as ToolButton) ?? null;
    if (button) noteStep(button.element.dom, step);
    return button;
  }

  /** A record was added to a detail, or shows its values. */
  onEmbeddedDetailItemApplied(_record: BaseModel, _item: DetailItem, _isNew: boolean): void {}
}
