import { messageBox } from "#controls/messages/messageBox";
import { reloadPageWithDelay } from "#core/addresses/leaving";
import type { Exception } from "#core/failures/exception";
import { text } from "#core/texts/texts";
import { currentUserInfo } from "#core/user/currentUserInfo";
import { syncService } from "#device/facades/syncService";
import type { Button } from "#screen/button";
import type { TextField } from "#screen/fields/textField";
import { reference, references } from "#screen/references";
import { syncServiceProgress } from "#sync/background/syncServiceProgress";
import { proceedIfSyncNotStarted } from "#sync/entry/synchronize";
import { published } from "#toolkit/classes/publish";
import { core } from "../launch/settings";
import { BaseSettingsPage } from "../signIn/baseSettingsPage";
import type { SettingsPageView } from "./settingsPageView";

@published("Quovane.controller.SettingsPage")
export class SettingsPage extends references(BaseSettingsPage, {
  view: reference<SettingsPageView>("#SettingsPage"),
  server: reference<TextField>("#SettingsPage_server"),
  syncButton: reference<Button>("#SettingsPage_syncButton"),
}) {
  override initializeView(view: SettingsPageView): void {
    super.initializeView(view);
    this.getSyncButton()?.element.on("singletap", this.onSyncButtonTap, this);
    this.loadSettings(() => this.updateView());
    this.processSync();
  }

  /** Reads when the application was last synchronized. */
  loadSettings(callback: () => void): void {
    const failure = (exception: Exception) => void messageBox.showException(exception);
    core.updateSettings({ names: ["LastSyncDate"], success: callback, failure });
  }

  updateView(): void {
    this.updateServerField();
  }

  updateServerField(): void {
    this.getServer()?.setValue(currentUserInfo.serverUrl);
  }

  // Synchronization

  /** A synchronization may have gone on already when the page opened. */
  processSync(): void {
    syncService.getSyncData({
      success: ({ isStarted, isCancelable }) => {
        if (isStarted && !isCancelable) this.continueSync();
      },
      failure: () => {},
    });
  }

  continueSync(): void {
    this.getView()?.setLoadingSpinner(true);
    syncServiceProgress.on("finish", this.handleSyncFinish, this, { single: true });
  }

  onSyncButtonTap(): void {
    const button = this.getSyncButton();
    if (!button || button.isDisabled()) return;
    button.disable();
    proceedIfSyncNotStarted({
      notStartedCallback: () => {
        this.doSynchronize({ checkIfSyncStarted: false });
        button.enable();
      },
      startedCallback: () => {
        messageBox.showMessage(text("Sys.Synchronization.NotAvailableOperationWhileSync"));
        button.enable();
      },
      failure: (exception) => {
        messageBox.showException(exception as Exception);
        button.enable();
      },
    });
  }

  override handleSyncStart(): void {
    this.getView()?.setLoadingSpinner(true);
  }

  override handleSyncFinish(): void {
    this.getView()?.setLoadingSpinner(false);
    this.loadSettings(() => {});
  }

  override redirect(): void {
    reloadPageWithDelay();
  }
}
