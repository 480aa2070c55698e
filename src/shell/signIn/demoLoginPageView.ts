/*
 * Shows one radio button for each record in the SysDemoSite store, and a button to go on. The
 * choices are made once, in initialize, so the store must be filled by then; without a store the
 * page has no choices.
 */
import { RadioButton } from "#controls/fields/checkBox";
import { ColumnSet } from "#controls/record/columnSet";
import { findText, text } from "#core/texts/texts";
import { builtInModels } from "#data/models/systemModels";
import { BasePageView } from "#pages/base/basePageView";
import { Button } from "#screen/button";
import { options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import { logo } from "./logo";

/** Offers the servers at which anybody can look around. */
@published("Quovane.view.DemoLoginPage", { type: "demologinpageview" })
export class DemoLoginPageView extends options(BasePageView, {
  id: "DemoLoginPage",
  cls: ["qv-sign-in-page", "qv-sign-in-step"],
  scrollable: "vertical",
}) {
  override initialize(): void {
    super.initialize();
    const title = text("Sys.DemoLoginPage.Title");
    this.setConfig({ navigationPanel: { backButton: true, showMenuOnSwipe: false, title } });
    const sites = builtInModels.SysDemoSite.Store?.getRange() ?? [];
    const choices = sites.map((site, index) => {
      const value = String(site.getId());
      // The value is the site's id, by which the site can be found in the store again. The id also
      // serves as the key of the label's text, and as the label itself if there is no such text.
      // The first site starts out checked.
      return RadioButton.create({ name: "DemoSite", label: findText(value) ?? value, value, checked: index === 0 });
    });
    this.add([
      logo(),
      ColumnSet.create({ id: "DemoLoginPageLanguageContainer", items: choices }),
      Button.create({
        id: "DemoLoginPage_forwardButton",
        cls: "x-button-primary",
        text: text("Sys.DemoLoginPage.Forward.Label"),
      }),
    ]);
  }
}
