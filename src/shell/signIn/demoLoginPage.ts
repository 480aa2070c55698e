/*
 * Signs the user in at the demo site chosen on the page. A tap looks the site up in the
 * SysDemoSite store, checks that its server answers, fills currentUserInfo from the site's
 * columns, saves the settings and only then synchronizes. The button stays disabled along the way,
 * which keeps a second tap from starting the chain again.
 */
import type { RadioButton } from "#controls/fields/checkBox";
import type { ColumnSet } from "#controls/record/columnSet";
import { currentUserInfo } from "#core/user/currentUserInfo";
import { constants } from "#core/vocabulary/constants";
import { builtInModels } from "#data/models/systemModels";
import type { Button } from "#screen/button";
import { hears, reference, references } from "#screen/references";
import { checkIsServerUrlAvailable } from "#sync/entry/serverCheck";
import { published } from "#toolkit/classes/publish";
import type { RecordModel } from "#toolkit/records/record";
import { BaseSettingsPage } from "./baseSettingsPage";
import type { DemoLoginPageView } from "./demoLoginPageView";

/** Signs in at a demo server, with the name and the password that belong to it. */
@published("Quovane.controller.DemoLoginPage")
@hears({ forwardButton: { tap: "onForwardTap" } })
export class DemoLoginPage extends references(BaseSettingsPage, {
  view: reference<DemoLoginPageView>("#DemoLoginPage"),
  sites: reference<ColumnSet>("#DemoLoginPageLanguageContainer"),
  forwardButton: reference<Button>("#DemoLoginPage_forwardButton"),
}) {
  onForwardTap(button: Button): void {
    if (button.isDisabled()) return;
    // One button is enough, as it is asked for the value of its whole group, which is the id of
    // the chosen site.
    const [first] = (this.getSites()?.getInnerItems() ?? []) as RadioButton[];
    const site = builtInModels.SysDemoSite.Store?.getById(first?.getGroupValue());
    if (!site) return;
    button.disable();
    const url = textOf(site, "Url");
    checkIsServerUrlAvailable({
      url,
      callback: (isAvailable) => {
        if (!isAvailable) return void button.enable();
        // Clearing comes before the assignments; done later, it would take the new login and
        // address with it.
        currentUserInfo.clear();
        currentUserInfo.login = textOf(site, "UserName");
        currentUserInfo.password = textOf(site, "Password");
        currentUserInfo.serverUrl = url;
        currentUserInfo.workspaceId = constants.DefaultWorkspaceId;
        this.saveSysSettings(() => {
          this.doSynchronize();
          button.enable();
        });
      },
    });
  }
}

/**
 * A column without a value becomes empty text instead of the word "undefined".
 */
const textOf = (site: RecordModel, column: string) => String(site.get(column) ?? "");
