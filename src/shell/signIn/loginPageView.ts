/*
 * Lays out the page that asks for the server address and shows suggested addresses in a list under
 * the field. The list is made when it is first needed and then reused, with its store refilled at
 * each showing. A tap on a suggestion isn't applied here: the view fires serverrecordselected with
 * the record and closes the list, and whoever listens decides what to do with it.
 */
import { DropDownList } from "#controls/list/dropDownList";
import { ColumnSet } from "#controls/record/columnSet";
import { buildSettings } from "#core/startup/buildSettings";
import { text } from "#core/texts/texts";
import { systemModels } from "#data/models/systemModels";
import { BasePageView } from "#pages/base/basePageView";
import { Button } from "#screen/button";
import type { Component } from "#screen/component";
import { TextField } from "#screen/fields/textField";
import { Label } from "#screen/label";
import { options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import type { RecordModel } from "#toolkit/records/record";
import { Store } from "#toolkit/records/store";
import { logo } from "./logo";

/** The first page that a user sees: which server is theirs? Raises "serverrecordselected" (record). */
@published("Quovane.view.LoginPage", { type: "loginpageview" })
export class LoginPageView extends options(BasePageView, {
  id: "LoginPage",
  navigationPanel: null,
  cls: "qv-sign-in-page",
  scrollable: "vertical",
}) {
  private serverList: DropDownList | null = null;

  override initialize(): void {
    super.initialize();
    const server = TextField.create({
      id: "LoginPage_server",
      label: text("Sys.MobileSettingsPage.Server"),
      placeHolder: buildSettings.exampleServerAddress,
      component: { type: "url", autoCapitalize: "off", autoCorrect: "off", spellCheck: "false" },
      autoCapitalize: false,
      enterKey: "go",
    });
    // Most controls that the controller works with have an id of their own. The usage statistics
    // button has only an itemId, so it is looked up from the view with down().
    this.add([
      logo(),
      ColumnSet.create({ items: [server] }),
      Button.create({
        id: "LoginPage_continueButton",
        cls: "x-button-primary",
        text: text("Sys.LoginPage.ContinueButton.Caption"),
      }),
      Button.create({
        itemId: "sendUsageStatisticsButton",
        text: text("Sys.MobileSettingsPage.SendUsageStatistics.Label"),
        hidden: true,
      }),
      Button.create({ id: "LoginPage_demoLoginButton", text: text("Sys.LoginPage.DemoLoginButton.Caption") }),
      Label.create({ id: "LoginPage_version", cls: "qv-sign-in-version", docked: "bottom" }),
    ]);
  }

  /** Shows addresses under a field, or none. */
  showServers(addresses: readonly string[], target: Component): void {
    this.serverList ??= this.createServerList();
    const { store } = this.serverList;
    // The new addresses replace the old ones: after showing two and then one, the list holds just
    // the one.
    store?.removeAll();
    store?.add(...addresses.map((Url) => ({ Url })));
    this.serverList.showBy(target, "tc-bc");
  }

  hideServers(): void {
    // Before the first showing there is no list, and nothing happens.
    this.serverList?.hide();
  }

  private createServerList(): DropDownList {
    // The model is the one that the remembered servers use, but the store is separate. showServers
    // empties it each time, which must not touch the remembered addresses.
    const store = Store.create({ model: systemModels.SysMobileServer });
    const list = DropDownList.create({ store, primaryColumn: "Url", listPaging: false });
    return list.on("itemtap", (_list: DropDownList, _index: number, _row: unknown, record: RecordModel) => {
      this.fire("serverrecordselected", record);
      list.hide();
    });
  }
}
