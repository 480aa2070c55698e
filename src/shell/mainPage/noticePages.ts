/*
 * Builds two notices that fill the page, each with text and two buttons. The shared base class
 * makes labels and buttons from text keys and wraps them in one form, which each page fills in
 * initialize, after the inherited setup. A tap runs a public method of the page, which calls the
 * main page's controller, opens the settings or starts a synchronization. The pages keep no state
 * of their own.
 */
import { getMainController, openSettingsPage } from "#core/application/pageOpening";
import { type TextKey, text } from "#core/texts/texts";
import { SyncSteps } from "#core/vocabulary/enums";
import { BasePageView } from "#pages/base/basePageView";
import { Button } from "#screen/button";
import { Container } from "#screen/container";
import { Label } from "#screen/label";
import { synchronize } from "#sync/entry/synchronize";
import { options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import { core } from "../launch/core";
import type { MainPageController } from "./mainPageController";

/** A page in place of all others, which says something and offers two ways to go on. */
class NoticePage extends options(BasePageView, { navigationPanel: null, scrollable: true }) {
  /**
   * The form carries the page's own class beside "qv-notice", which both notices share.
   */
  protected addForm(id: string, cls: string, items: readonly (Label | Button)[]): void {
    this.add(Container.create({ id, cls: [cls, "qv-notice"], items }));
  }

  protected makeLabel(id: string, cls: string, key: TextKey): Label {
    return Label.create({ id, cls, text: text(key) });
  }

  /**
   * Callers pass an arrow function as `tap`, so `this` stays the page and its handler is looked up
   * only when the tap comes.
   */
  protected makeButton(id: string, cls: string, key: TextKey, tap: () => void): Button {
    return Button.create({ id, cls, text: text(key), listeners: { tap } });
  }

  /**
   * Asked for anew at each use, not kept from construction. The double cast switches off type
   * checking: the compiler won't notice if the controller in place lacks tryAgain or goOn.
   */
  protected get main(): MainPageController {
    return getMainController() as unknown as MainPageController;
  }
}

/** Shown when the server can't be reached. */
@published("Quovane.view.MobileRetryConnectPage", { type: "mobileretryconnectpageview" })
export class RetryConnectPage extends options(NoticePage, { id: "MobileRetryConnectPage" }) {
  override initialize(): void {
    super.initialize();
    // Prefixes for the parts: with "RetryButton" the id becomes
    // "MobileRetryConnectPageRetryButton", with "-form" the class becomes
    // "x-retryconnectpage-form".
    const [id, cls, blue] = ["MobileRetryConnectPage", "x-retryconnectpage", "x-button-primary-blue"];
    this.addForm(`${id}Form`, `${cls}-form`, [
      this.makeLabel(`${id}Message`, `${cls}-message`, "Sys.RetryConnectPage.Message"),
      this.makeLabel(`${id}Description`, `${cls}-description`, "Sys.RetryConnectPage.ReasonsMessage"),
      this.makeButton(`${id}RetryButton`, blue, "Sys.RetryConnectPage.RetryButton.Caption", () =>
        this.onRetryButtonTap(),
      ),
      this.makeButton(`${id}SettingsButton`, blue, "Sys.RetryConnectPage.CheckSettingsButton.Caption", () =>
        this.onSettingsButtonTap(),
      ),
    ]);
  }

  onRetryButtonTap(): void {
    this.main.tryAgain();
  }

  onSettingsButtonTap(): void {
    openSettingsPage();
  }
}

/** Offers what has changed in the application's structure. */
@published("Quovane.view.MobileStructureUpdatePage", { type: "mobilestructureupdatepageview" })
export class StructureUpdatePage extends NoticePage {
  override initialize(): void {
    super.initialize();
    const [id, cls] = ["MobileStructureUpdatePage", "x-structureupdatepage"];
    this.addForm(`${id}Form`, `${cls}-form`, [
      this.makeLabel(`${id}Description`, `${cls}-description`, "Sys.StructureUpdatePage.Description"),
      this.makeButton(`${id}SyncButton`, "x-button-primary-blue", "Sys.StructureUpdatePage.SyncButton.Caption", () =>
        this.onSyncButtonTap(),
      ),
      this.makeButton(`${id}CancelButton`, "x-button-secondary", "Sys.StructureUpdatePage.CancelButton.Caption", () =>
        this.onCancelButtonTap(),
      ),
    ]);
  }

  onSyncButtonTap(): void {
    synchronize({
      syncSteps: [SyncSteps.Structure],
      checkForPredefinedDatabase: false,
      // Passed as a function, so that nothing is redirected by the tap itself.
      redirect: () => core.redirectToMainPage(),
    });
  }

  /**
   * Starts no synchronization; the controller carries on from here.
   */
  onCancelButtonTap(): void {
    this.main.goOn();
  }
}
