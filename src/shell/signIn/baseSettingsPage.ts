import { busyMask } from "#controls/masks/busyMask";
import { messageBox } from "#controls/messages/messageBox";
import { reloadPage } from "#core/addresses/leaving";
import type { Exception } from "#core/failures/exception";
import { text } from "#core/texts/texts";
import { currentUserInfo } from "#core/user/currentUserInfo";
import { AnalyticsManagerEventNames } from "#core/vocabulary/enums";
import { mobileSettingsManager } from "#database/settings/settingsManager";
import { Analytics } from "#device/facades/analytics";
import { ApplicationInfo } from "#device/facades/applicationInfo";
import { BasePage } from "#pages/base/basePage";
import { AuthService } from "#remote/signIn/authService";
import type { TextField } from "#screen/fields/textField";
import type { SyncRequest } from "#sync/entry/request";
import { checkIsServerUrlAvailable } from "#sync/entry/serverCheck";
import { synchronizeByPlatform } from "#sync/entry/synchronize";
import { run } from "#toolkit/answer";
import { published } from "#toolkit/classes/publish";
import { environment } from "#toolkit/environment";
import { Delay } from "#toolkit/timers";
import { core } from "../launch/core";

/** How fast the version has to be tapped, and how often. */
const tapTime = 2000;
const tapCount = 5;
/** Lets the user see that it is done. */
const redirectTime = 500;

/** What the pages have in common on which the server, the user or the settings are chosen. */
@published("Quovane.controller.BaseSettingsPage")
export class BaseSettingsPage extends BasePage {
  changeDevModeTriesCount = 0;
  private readonly devModeTimer = new Delay(() => {
    this.changeDevModeTriesCount = 0;
  });

  /** Tells whether the server in the page's field can be reached; the field then has the address at which it is. */
  checkIsServerUrlAvailable(callback: (isAvailable: boolean) => void): void {
    const field = this.getReference<TextField>("server");
    if (!field) return callback(false);
    checkIsServerUrlAvailable({
      url: String(field.getValue() ?? ""),
      callback: (isAvailable, url) => {
        if (url && url !== field.getValue()) field.setValue(url);
        callback(isAvailable);
      },
    });
  }

  updateCurrentUserInfoServerUrl(): void {}

  /** Goes on also when the server tells no workspace. */
  updateCurrentUserInfoWorkspacePath(serverUrl: string | null | undefined, next: () => void): void {
    AuthService.getDefaultWorkspacePath({
      serverUrl: serverUrl ?? undefined,
      success: (path) => {
        currentUserInfo.setWorkspaceIdByPath(path as string | undefined);
        next();
      },
      failure: () => next(),
    });
  }

  saveSysSettings(success?: () => void, scope?: unknown): void {
    mobileSettingsManager.save({
      data: currentUserInfo.getData(),
      success: () => run(success, scope, []),
      failure: (exception: Exception) => {
        busyMask.hide({ force: true });
        messageBox.showException(exception);
      },
    });
  }

  getVersionText(): string {
    return text("Sys.ApplicationNameWithVersion.Template", ApplicationInfo.getVersion()?.value ?? "");
  }

  // Developer mode

  /** Several quick taps on the version switch developer mode. */
  tryChangeDevMode(): void {
    if (this.changeDevModeTriesCount === 0) this.devModeTimer.start(tapTime);
    if (++this.changeDevModeTriesCount < tapCount) return;
    this.devModeTimer.cancel();
    this.changeDevModeTriesCount = 0;
    this.changeDevMode();
  }

  changeDevMode(): void {
    this.saveDevMode(!core.isDevMode());
  }

  saveDevMode(IsDevMode: boolean): void {
    mobileSettingsManager.save({ data: { IsDevMode }, success: () => reloadPage(), failure: () => {} });
  }

  // Synchronization

  doSynchronize({ checkIfSyncStarted, isPageVoid }: Pick<SyncRequest, "checkIfSyncStarted" | "isPageVoid"> = {}): void {
    Analytics.trackEvent({
      eventName: AnalyticsManagerEventNames.Synchronization,
      properties: { isVisibleForUser: true },
    });
    synchronizeByPlatform({
      useCachedSettings: false,
      syncOptions: { restrictBackgroundMobileData: false },
      ...{ checkIfSyncStarted, isPageVoid },
      start: () => this.handleSyncStart(),
      finish: () => this.handleSyncFinish(),
      redirect: () => this.redirect(),
    });
  }

  handleSyncStart(): void {}

  /** The synchronization has changed the settings. */
  handleSyncFinish(): void {
    core.updateSettings({ failure: (exception) => messageBox.showException(exception) });
  }

  redirect(): void {
    environment.setTimeout(() => core.redirectToMainPage(), redirectTime);
  }

  override destroy(): void {
    this.devModeTimer.cancel();
    super.destroy();
  }
}
