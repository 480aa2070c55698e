/*
 * Runs the settings page: it shows the server, the last synchronization and the workplace, and
 * carries out what the buttons ask for. Opening it loads the settings, then the workplaces, and
 * then updateView decides what is seen; meanwhile processSync looks for a synchronization already
 * under way. The synchronize button and a change of workplace first go through
 * unlessSynchronizing. Clearing local data goes through clearApplicationData, which puts the
 * connection back before its callback runs. The methods share currentUserInfo, and those that
 * change a setting in it call saveSysSettings afterwards.
 */
import type { ComboBox } from "#controls/fields/comboBox";
import type { ToggleField } from "#controls/fields/toggle";
import { busyMask } from "#controls/masks/busyMask";
import { messageBox } from "#controls/messages/messageBox";
import { reloadPage, reloadPageWithDelay } from "#core/addresses/leaving";
import type { Exception } from "#core/failures/exception";
import { askUser } from "#core/services/messageBox";
import { stringUtils } from "#core/texts/stringUtils";
import { text } from "#core/texts/texts";
import { currentUserInfo } from "#core/user/currentUserInfo";
import { AnalyticsManagerEventNames } from "#core/vocabulary/enums";
import { applicationUtils } from "#data/application/applicationUtils";
import { systemModels } from "#data/models/systemModels";
import type { RecordNamed } from "#data/models/typedRecords";
import { dataUtils } from "#data/utilities/dataUtils";
import { Analytics } from "#device/facades/analytics";
import { callerId } from "#device/facades/callerId";
import { cookie } from "#device/facades/signInServices";
import { syncService } from "#device/facades/syncService";
import { router } from "#device/router/router";
import type { Button } from "#screen/button";
import type { Component } from "#screen/component";
import type { Container } from "#screen/container";
import type { TextField } from "#screen/fields/textField";
import type { Label } from "#screen/label";
import { hears, reference, references } from "#screen/references";
import { syncServiceProgress } from "#sync/background/syncServiceProgress";
import { modelCache } from "#sync/caches/modelCache";
import { isAnythingWaiting } from "#sync/changeLog/neededRecords";
import { syncLogPage } from "#sync/entry/outcomes";
import { proceedIfSyncNotStarted } from "#sync/entry/synchronize";
import { ErrorLogManager } from "#sync/errorLog/errorLogManager";
import { isSilence, promised, run } from "#toolkit/answer";
import { published } from "#toolkit/classes/publish";
import type { RecordModel } from "#toolkit/records/record";
import type { Store } from "#toolkit/records/store";
import { core } from "../launch/core";
import { erasePushToken } from "../pushToken";
import { BugReportSender } from "../reports/bugReportSender";
import { BaseSettingsPage } from "../signIn/baseSettingsPage";
import type { SettingsPageView } from "./settingsPageView";

/** The list from which the field offers. */
const workplaces = systemModels.SysMobileWorkplace.Store as Store;

type Workplace = RecordNamed<"SysMobileWorkplace">;
/**
 * Taken from the base class, so it follows the parameters of doSynchronize by itself.
 */
type Synchronization = Parameters<BaseSettingsPage["doSynchronize"]>[0];

@published("Quovane.controller.SettingsPage")
@hears({
  workplaceCombobox: { change: "onWorkplaceChange" },
  restrictBackgroundMobileDataToggle: { change: "onRestrictBackgroundMobileDataToggleChange" },
  clearDatabaseButton: { tap: "onClearDatabaseButtonTap" },
  clearCookieButton: { tap: "onClearCookieButtonTap" },
  sendUsageStatisticsButton: { tap: "onSendUsageStatisticsButtonTap" },
  sendLogButton: { tap: "onSendLogButtonTap" },
})
export class SettingsPage extends references(BaseSettingsPage, {
  view: reference<SettingsPageView>("#SettingsPage"),
  server: reference<TextField>("#SettingsPage_server"),
  workplaceCombobox: reference<ComboBox>("#SettingsPage_workplaceCombobox"),
  callerIdLabel: reference<Label>("#SettingsPage_CallerIdLabel"),
  restrictBackgroundMobileDataToggle: reference<ToggleField>("#SettingsPage_restrictBackgroundMobileDataToggle"),
  syncLogPageContainer: reference<Container>("#SettingsPage_syncLogPageContainer"),
  syncButton: reference<Button>("#SettingsPage_syncButton"),
  clearDatabaseButton: reference<Button>("#SettingsPage_clearSqlDatabaseButton"),
  clearCookieButton: reference<Button>("#SettingsPage_clearCookieButton"),
  sendUsageStatisticsButton: reference<Button>("#SettingsPage_sendUsageStatisticsButton"),
  sendLogButton: reference<Button>("#SettingsPage_sendLogButton"),
  version: reference<Label>("#SettingsPage_version"),
}) {
  /** What a user keeps who clears the local data: the connection to the server. */
  readonly nonClearedUserInfoProperties = [
    "serverUrl",
    "login",
    "password",
    "workspaceId",
    "authScheme",
    "clientCertificateFilePath",
    "clientCertificatePassword",
  ] as const;

  override initializeView(view: SettingsPageView): void {
    super.initializeView(view);
    // A hasty finger that taps twice means the same.
    for (const gesture of ["singletap", "doubletap"]) {
      this.getSyncButton()?.element.on(gesture, this.onSyncButtonTap, this);
    }
    this.getVersion()?.element.on("tap", this.onVersionLabelTap, this);
    this.getSyncLogPageContainer()?.element.on("tap", this.onSyncLogPageContainerTap, this);
    this.getCallerIdLabel()?.element.on("tap", this.onCallerIdLabelTap, this);
    this.getVersion()?.setConfig({ text: this.getVersionText() });
    // One after the other, because updateView needs the date from the first and the workplaces
    // from the second. Where either fails, the exception is shown and updateView doesn't run.
    this.loadSettings(() => this.loadWorkplaces(() => this.updateView()));
    // Doesn't wait for the loading above, so the spinner may turn before the rest of the page is
    // filled.
    this.processSync();
  }

  /** Reads when the application was last synchronized. */
  loadSettings(callback: () => void): void {
    const failure = (exception: Exception) => void messageBox.showException(exception);
    core.updateSettings({ names: ["LastSyncDate"], success: callback, failure });
  }

  /** Puts the workplaces where the field finds them. */
  loadWorkplaces(callback: () => void): void {
    dataUtils.loadRecords({
      modelName: "SysMobileWorkplace",
      columns: ["Name", "Code"],
      isCancelable: true,
      cancellationId: this.getCancellationId("workplaces"),
      autoDestroy: true,
      success: (records) => {
        // The list belongs to the module and outlives the page, so what an earlier opening put
        // there goes first. The callback comes after the filling, since updateWorkplaceCombobox
        // counts the list.
        workplaces.removeAll();
        workplaces.add(...records);
        callback();
      },
      failure: (exception) => void messageBox.showException(exception),
    });
  }

  // What the page shows

  updateView(): void {
    // The user may have left by now.
    if (!this.getView()) return;
    this.updateServerField();
    this.updateLastSyncDate();
    this.updateRestrictBackgroundMobileDataToggle();
    void this.updateSyncLogPageContainer();
    this.updateSendUsageStatisticsButton();
    this.updateClearCookieButton();
    this.updateWorkplaceCombobox();
    this.updateCallerIdLabel();
    // Comes after the methods that show or hide single fields, because it reads which items are
    // hidden.
    this.updateColumnSetVisibility();
    this.updateViewHeight();
  }

  updateServerField(): void {
    this.getServer()?.setValue(currentUserInfo.serverUrl);
  }

  /** A synchronization that began elsewhere has ended. */
  override refreshDirtyData(): void {
    this.updateLastSyncDate();
  }

  updateLastSyncDate(): void {
    this.getView()?.updateLastSyncDate(currentUserInfo.lastSyncDate);
  }

  shouldShowRestrictBackgroundMobileDataToggle(): boolean {
    // As long as this is false, the toggle stays hidden and is given no value.
    return false;
  }

  updateRestrictBackgroundMobileDataToggle(): void {
    const isShown = this.shouldShowRestrictBackgroundMobileDataToggle();
    const toggle = this.getRestrictBackgroundMobileDataToggle();
    toggle?.setConfig({ hidden: !isShown });
    if (isShown) toggle?.setConfig({ value: currentUserInfo.restrictBackgroundMobileData === true });
  }

  /** Who works online has nothing to synchronize, unless records are kept here, or something is left from when they were. */
  async updateSyncLogPageContainer(): Promise<void> {
    const isUsed = !applicationUtils.isOnlineMode() || modelCache.isEnabled();
    // Asks no further than it needs to: where the container is used anyway, nobody looks for logs
    // or waiting changes. Online, without the cache but with an error log, it is shown. If the
    // question about waiting changes fails, that counts as none.
    const isShown = isUsed || (await ErrorLogManager.hasLogs()) || (await isAnythingWaiting().catch(() => false));
    // Looked up only after the waiting, when the page may already be gone; then nothing is set.
    this.getSyncLogPageContainer()?.setConfig({ hidden: !isShown });
    (this.getSyncLogPageContainer()?.parent as Component | null)?.setConfig({ hidden: !isShown });
  }

  updateSendUsageStatisticsButton(): void {
    // In developer mode the button is there even where no statistics are collected; a tap may then
    // end in the message that there are no data.
    const isShown = applicationUtils.isCollectingUsageStatisticsEnabled() || core.isDevMode();
    this.getSendUsageStatisticsButton()?.setConfig({ hidden: !isShown });
  }

  updateClearCookieButton(): void {
    this.getClearCookieButton()?.setConfig({ hidden: !core.isDevMode() });
  }

  updateWorkplaceCombobox(): void {
    this.getWorkplaceCombobox()?.setConfig({ hidden: workplaces.getCount() === 0 });
    this.showWorkplace();
  }

  /** Shows the user's own workplace, whatever was chosen. */
  private showWorkplace(): void {
    // Compared by code, since that is what currentUserInfo holds. Where no workplace in the list
    // has the code, the field is emptied.
    const isOwn = (workplace: RecordModel) => workplace.get("Code") === currentUserInfo.workplaceCode;
    this.getWorkplaceCombobox()?.setValue(workplaces.getRange().find(isOwn) ?? null);
  }

  updateCallerIdLabel(): void {
    this.getCallerIdLabel()?.setConfig({ hidden: !callerId.isSupported() });
  }

  updateColumnSetVisibility(): void {
    const columnSet = this.getView()?.getAdditionalColumnSet();
    // The title is left out, or it would count as something to see. Where no other item is left,
    // every is true for the empty list and the set is hidden.
    const items = columnSet?.getItems().filter((item) => item !== columnSet.title) ?? [];
    columnSet?.setConfig({ hidden: items.every((item) => item.isHidden()) });
  }

  /** For modules that change what the page shows: it takes the height it needs by itself. */
  updateViewHeight(): void {}

  // Synchronization

  /** A synchronization may have gone on already when the page opened. */
  processSync(): void {
    syncService.getSyncData({
      success: ({ isStarted, isCancelable }) => {
        // A synchronization that has started but can still be cancelled isn't followed here.
        if (isStarted && !isCancelable) this.continueSync();
      },
      // Without an answer the page goes on as if none were running.
      failure: () => {},
    });
  }

  /** Waits until it ends, well or not. Nobody else may be following it. */
  continueSync(): void {
    this.getView()?.setLoadingSpinner(true);
    // Both listeners are there before observe is called, so an end that is reported at once isn't
    // missed. Either event ends the waiting.
    syncServiceProgress.on("finish", this.onContinuedSyncEnd, this);
    syncServiceProgress.on("failure", this.onContinuedSyncEnd, this);
    syncServiceProgress.observe();
  }

  private onContinuedSyncEnd(): void {
    // Takes off both listeners, or the one whose event didn't come would answer to a later
    // synchronization.
    this.stopWaiting();
    this.handleSyncFinish();
  }

  private stopWaiting(): void {
    // Needs the same method and scope that continueSync gave. It also runs from destroy, where
    // there may be nothing to take off.
    syncServiceProgress.un("finish", this.onContinuedSyncEnd, this);
    syncServiceProgress.un("failure", this.onContinuedSyncEnd, this);
  }

  onSyncButtonTap(): void {
    const button = this.getSyncButton();
    if (!button || button.isDisabled()) return;
    // Disabled while it is still being asked whether a synchronization runs, so the second of two
    // quick taps ends at the check above. Each callback below enables the button again.
    button.disable();
    const work = () => {
      // unlessSynchronizing has just asked, so doSynchronize is told not to ask again.
      this.doSynchronize({ checkIfSyncStarted: false });
      button.enable();
    };
    unlessSynchronizing(work, () => button.enable());
  }

  override handleSyncStart(): void {
    this.getView()?.setLoadingSpinner(true);
  }

  override handleSyncFinish(): void {
    this.getView()?.setLoadingSpinner(false);
    // The date in currentUserInfo is from before the run and has to be read anew before the page
    // shows it.
    this.loadSettings(() => this.updateLastSyncDate());
  }

  override redirect(): void {
    reloadPageWithDelay();
  }

  saveSettingsAndSynchronize(config?: Synchronization): void {
    this.checkAndSaveSysSettings(() => this.doSynchronize(config));
  }

  /** Saves in any case, and goes on when no synchronization is in the way. */
  checkAndSaveSysSettings(success: () => void): void {
    this.saveSysSettings(() => proceedIfSyncNotStarted(success));
  }

  // Workplace

  /** Another workplace has other sections and records: the application begins anew. */
  onWorkplaceChange(_field: ComboBox, workplace: Workplace | null): void {
    const code = workplace?.get("Code");
    // An empty field and the user's own workplace end here. The second matters for showWorkplace
    // too: a change event from putting the own workplace back raises no question.
    if (!code || code === currentUserInfo.workplaceCode) return;
    const ask = () =>
      askUser({ message: text("Sys.WorkplaceChangeMessage"), htmlEncode: false, isLoss: true }, (isAgreed) => {
        if (isAgreed) this.changeWorkplace(code);
        else this.showWorkplace();
      });
    // The field already shows the new choice, so whatever stops the change has to put the old one
    // back: a running synchronization, a refusal, or a server that isn't available.
    unlessSynchronizing(ask, () => this.showWorkplace());
  }

  /** Nothing goes as long as the server can't give anything in its place. */
  private changeWorkplace(code: string): void {
    this.checkIsServerUrlAvailable((isAvailable) => {
      if (!isAvailable) {
        this.showWorkplace();
        return;
      }
      busyMask.show();
      // Where the clearing fails, the callback doesn't run: clearApplicationData then takes the
      // mask away itself and shows the exception.
      this.clearApplicationData(() => {
        // Set after the clearing, because the workplace isn't among the properties that are put
        // back. The save that follows takes place with the new code.
        currentUserInfo.workplaceCode = code;
        busyMask.hide();
        // checkAndSaveSysSettings asks once more whether a synchronization has begun, so
        // doSynchronize needn't.
        this.saveSettingsAndSynchronize({ checkIfSyncStarted: false, isPageVoid: true });
      });
    });
  }

  // Local data

  onClearDatabaseButtonTap(): void {
    this.clearDatabaseWithConfirmation(text("Sys.MobileSettingsPage.ConfirmClearDB.Message"), () =>
      this.saveSysSettings(() => {
        // The mask that erasePushToken put up lasts until here, since clearApplicationData hides
        // it only on failure. The login page comes after the message.
        busyMask.hide();
        const leave = () => core.redirectToLoginPage();
        messageBox.showMessage(text("Sys.MobileSettingsPage.ClearDB.Message"), null, leave);
      }),
    );
  }

  clearDatabaseWithConfirmation(message: string, callback: () => void): void {
    messageBox.showConfirmation({
      message,
      htmlEncode: false,
      isLoss: true,
      yesCallback: () => {
        // No cancelCallback is given: a user who declines at the warning about the token has lost
        // nothing yet, and nothing more happens. The tap is tracked without waiting for that
        // answer, so it counts in this case too.
        erasePushToken(() => this.clearApplicationData(callback));
        const properties = { control: "SettingsPage_clearSqlDatabaseButton" };
        Analytics.trackEvent({ eventName: AnalyticsManagerEventNames.Tap, properties });
      },
    });
  }

  /** Takes all off the device but the connection to the server, which stays also when that fails half-way. */
  async clearApplicationData(callback?: () => void, scope?: unknown): Promise<void> {
    const { password: Password, clientCertificatePassword: ClientCertificatePassword } = currentUserInfo;
    // Copied before the clearing, while the values are still there. The two passwords are added
    // under their column names, the form in which restoreCurrentUserInfoProperties looks for them.
    const kept = { ...currentUserInfo.getData(), Password, ClientCertificatePassword };
    try {
      await promised<void>((answers) => applicationUtils.clearApplicationData(answers));
    } catch (error) {
      // A silence is passed on to the caller: no message, nothing put back, and the callback
      // doesn't run.
      if (isSilence(error)) throw error;
      const tell = () => {
        busyMask.hide({ force: true });
        // The server's settings aren't known any more: the page begins anew with what is left.
        messageBox.showException(error as Exception, null, null, () => reloadPage());
      };
      // Where data are left, the user is told and nothing is put back. Where all is gone in spite
      // of the failure, the connection is put back and saved first, and the message follows. The
      // callback runs in neither case.
      if (!applicationUtils.isAppEmpty()) return tell();
      this.restoreCurrentUserInfoProperties(kept);
      this.saveSysSettings(tell);
      return;
    }
    this.restoreCurrentUserInfoProperties(kept);
    this.saveSysSettings(() => run(callback, scope, []));
  }

  /** Takes values by column. */
  restoreCurrentUserInfoProperties(data: Readonly<Record<string, unknown>>): void {
    // The column is the property's name with a capital: serverUrl is read from ServerUrl. A column
    // that data lacks gives undefined, which then overwrites the property, so data should hold all
    // of these names.
    const properties = this.nonClearedUserInfoProperties.map((name) => [name, data[stringUtils.capitalize(name)]]);
    Object.assign(currentUserInfo, Object.fromEntries(properties));
  }

  // Other buttons, links and the toggle

  onClearCookieButtonTap(): void {
    cookie.clearAll(() => void messageBox.showMessage("Cookies are cleared"));
  }

  onSendUsageStatisticsButtonTap(): void {
    BugReportSender.sendUsageStatistics();
  }

  onSendLogButtonTap(): void {
    BugReportSender.sendErrorLog({
      success: (message) => {
        if (message) messageBox.showMessage(message);
      },
      failure: (exception) => void messageBox.showException(exception),
    });
  }

  onVersionLabelTap(): void {
    this.tryChangeDevMode();
  }

  onSyncLogPageContainerTap(): void {
    // Routes with a copy, so that what is set on it along the way doesn't stay in the shared
    // syncLogPage.
    router.route("page", this.getMainController() as object, [{ ...syncLogPage }]);
  }

  onCallerIdLabelTap(): void {
    // The name is the type under which CallerIdSettingsPage is published, so the two have to
    // change together.
    router.route("basepage", this.getMainController() as object, ["calleridsettingspageview", { direction: "left" }]);
  }

  onRestrictBackgroundMobileDataToggleChange(_field: ToggleField, isOn: boolean): void {
    currentUserInfo.restrictBackgroundMobileData = isOn;
    this.saveSysSettings();
  }

  override destroy(): void {
    // syncServiceProgress outlives the page; with its listeners left on, it would call a page that
    // has been destroyed.
    this.stopWaiting();
    super.destroy();
  }
}

/** Works unless a synchronization is under way, or nobody can say; then the user reads so, and what was begun is taken back. */
function unlessSynchronizing(work: () => void, takeBack: () => void): void {
  proceedIfSyncNotStarted({
    notStartedCallback: work,
    // The message doesn't hold up takeBack: the button is enabled again, or the old workplace is
    // back, without waiting for the user to close it.
    startedCallback: () => {
      messageBox.showMessage(text("Sys.Synchronization.NotAvailableOperationWhileSync"));
      takeBack();
    },
    failure: (exception) => {
      messageBox.showException(exception as Exception);
      takeBack();
    },
  });
}
