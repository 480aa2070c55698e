/*
 * Takes the user from a server address to the first synchronization. While they type, the address
 * is matched against servers used before. On continue the server is checked, its address and
 * workspace go into currentUserInfo, the settings are saved, and the scheme that the server names
 * is handed to loginManager. A successful sign-in calls doSynchronize; one that is refused later
 * comes back through onAuthenticationFailed. The continue button doubles as a lock: while it is
 * disabled, connectToServer does nothing.
 */
import { busyMask } from "#controls/masks/busyMask";
import { messageBox } from "#controls/messages/messageBox";
import type { Exception } from "#core/failures/exception";
import { type AuthenticationFailure, application } from "#core/startup/application";
import { currentUserInfo } from "#core/user/currentUserInfo";
import { AnalyticsManagerEventNames, KeyCodes, NativeStatusBarStyle, UrlHashParameters } from "#core/vocabulary/enums";
import { mobileSettingsManager } from "#database/settings/settingsManager";
import { Analytics } from "#device/facades/analytics";
import { statusBarManager } from "#device/facades/statusBarManager";
import { router } from "#device/router/router";
import { MobileCodeService } from "#remote/services/mobileCodeService";
import type { AuthScheme } from "#remote/signIn/baseLoginProvider";
import { loginManager } from "#remote/signIn/loginManager";
import { SignInPage } from "#remote/signIn/signInPage";
import type { Button } from "#screen/button";
import type { TextField } from "#screen/fields/textField";
import type { Gesture } from "#screen/gestures";
import type { Label } from "#screen/label";
import { hears, reference, references } from "#screen/references";
import { promised } from "#toolkit/answer";
import { published } from "#toolkit/classes/publish";
import { environment } from "#toolkit/environment";
import { isPlainObject } from "#toolkit/objects";
import type { RecordModel } from "#toolkit/records/record";
import { Delay } from "#toolkit/timers";
import { core } from "../launch/core";
import { BugReportSender } from "../reports/bugReportSender";
import { BaseSettingsPage } from "./baseSettingsPage";
import type { LoginPageView } from "./loginPageView";
import { addRecentServer, addressesIn, isWorthShowing, loadRecentServers, suggestServers } from "./recentServers";

/** Keeps a second tap from connecting anew while the next page comes. */
const pauseTime = 500;

/** Finds the user's server, has them sign in as that wants it, and starts the first synchronization. */
@published("Quovane.controller.LoginPage")
@hears({
  view: { serverrecordselected: "onServerRecordSelected" },
  server: { focus: "onServerFocus", keyup: "onServerKeyUp", clearicontap: "onServerClear" },
  continueButton: { tap: "onContinueTap" },
  demoLoginButton: { tap: "onDemoLoginTap" },
})
export class LoginPage extends references(BaseSettingsPage, {
  view: reference<LoginPageView>("#LoginPage"),
  server: reference<TextField>("#LoginPage_server"),
  continueButton: reference<Button>("#LoginPage_continueButton"),
  demoLoginButton: reference<Button>("#LoginPage_demoLoginButton"),
  version: reference<Label>("#LoginPage_version"),
}) {
  /** Stands in the field while no server is known. */
  declare defaultServerUrl: string;
  private readonly demoPage = new SignInPage("DemoLoginPage");
  /**
   * The button is looked up when the time is over, not when the delay is made, and it may be gone
   * by then.
   */
  private readonly pause = new Delay(() => this.getContinueButton()?.enable());
  private suggestions: string[] | null = null;

  static {
    this.prototype.defaultServerUrl = "";
  }

  override initializeView(view: LoginPageView): void {
    statusBarManager.setContentStyle(NativeStatusBarStyle.Dark);
    super.initializeView(view);
    application.on("authenticationfailed", this.onAuthenticationFailed, this);
    // The listener sits on the application and not on the view, so its removal is handed over
    // right here. Both calls must name the same handler and scope, or the listener would stay.
    this.own(() => application.un("authenticationfailed", this.onAuthenticationFailed, this));
    this.getVersion()?.setConfig({ text: this.getVersionText() });
    this.getVersion()?.element.on("tap", () => this.tryChangeDevMode());
    // An address that is already known goes before the default one.
    this.getServer()?.setValue(currentUserInfo.serverUrl || this.defaultServerUrl);
    if (core.isDevMode()) this.showUsageStatisticsButton(view);
    // With the autosync parameter in the address, synchronization starts without a tap and without
    // passing through connectToServer.
    if (new URL(environment.address).hash.includes(UrlHashParameters.Autosync)) this.doSynchronize();
  }

  /**
   * The view creates this button hidden, and it has no tap handler until this method has run.
   */
  private showUsageStatisticsButton(view: LoginPageView): void {
    const button = view.down<Button>("sendUsageStatisticsButton");
    button?.show();
    button?.on("tap", () => BugReportSender.sendUsageStatistics());
  }

  // The server's address

  onServerRecordSelected(record: RecordModel): void {
    this.getServer()?.setValue(record.get("Url"));
  }

  onServerFocus(): void {
    // With false the last suggestions are kept: coming back to the field works them out only if
    // there are none yet. Typing and clearing pass true, because the text has changed.
    void this.doChangeServerUrl(false);
  }

  onServerKeyUp(_field: TextField, event: KeyboardEvent): void {
    void this.doChangeServerUrl(true);
    if (event.keyCode === KeyCodes.Enter) this.connectToServer();
  }

  onServerClear(): void {
    void this.doChangeServerUrl(true);
  }

  /** Offers addresses for what stands in the field. */
  async doChangeServerUrl(shouldUpdateStore: boolean): Promise<void> {
    // The field is read after this wait, so the suggestions fit what stands there now, not what
    // stood there when the key was pressed. View and field may be gone by then, hence the check.
    const recent = await loadRecentServers();
    const [view, field] = [this.getView(), this.getServer()];
    if (!view || !field) return;
    const text = String(field.getValue() ?? "");
    if (shouldUpdateStore || !this.suggestions) this.suggestions = suggestServers(text, addressesIn(recent));
    if (isWorthShowing(this.suggestions, text)) view.showServers(this.suggestions, field);
    else view.hideServers();
  }

  onContinueTap(_button: Button, event: Gesture): void {
    event.stop();
    this.connectToServer();
  }

  connectToServer(): void {
    const [button, field] = [this.getContinueButton(), this.getServer()];
    // Both the tap and the Enter key lead here, so the lock is tested here and not in their
    // handlers.
    if (!button || button.isDisabled()) return;
    button.disable();
    this.getView()?.hideServers();
    const properties = { control: button.id, value: field?.getValue() };
    // Tracked before the server is checked, so attempts at a server that doesn't answer are
    // counted too.
    Analytics.trackEvent({ eventName: AnalyticsManagerEventNames.Tap, properties });
    // After a successful check the button stays disabled, and useServer releases it through the
    // pause. After a failed one it must be enabled here, or the user couldn't correct the address
    // and try again.
    this.checkIsServerUrlAvailable((isAvailable) => {
      if (isAvailable) this.useServer();
      else button.enable();
    });
  }

  private useServer(): void {
    // This has to come first: the next line takes the address to remember from currentUserInfo.
    this.updateCurrentUserInfoServerUrl();
    void addRecentServer(currentUserInfo.serverUrl);
    // Who chooses the demo server meanwhile would get this one's workspace, and its sign-in page.
    busyMask.show();
    this.updateCurrentUserInfoWorkspacePath(null, () => {
      this.saveSysSettings(() => {
        // The call runs up to its first await before the next line is reached, so its own
        // busyMask.show() comes before this hide.
        void this.loginByAuthProvider();
        busyMask.hide();
      });
      // Where there is no room for the settings, the user may try again.
      this.pause.start(pauseTime);
    });
  }

  /** With another server all that belongs to the one before is forgotten. */
  override updateCurrentUserInfoServerUrl(): void {
    const address = String(this.getServer()?.getValue() ?? "");
    // The same address again keeps the login and password already held; only a different one,
    // compared letter by letter, leads to clear().
    if (currentUserInfo.serverUrl === address) return;
    currentUserInfo.clear();
    currentUserInfo.serverUrl = address;
  }

  // Signing in

  async loginByAuthProvider(): Promise<void> {
    busyMask.show();
    const scheme = await readAuthScheme();
    const authScheme = JSON.stringify(scheme);
    try {
      // The scheme is stored before it is used. If saving fails, currentUserInfo keeps its former
      // scheme, the user sees the error, and no sign-in begins.
      await promised((answers) => mobileSettingsManager.save({ data: { AuthScheme: authScheme }, ...answers }));
    } catch (exception) {
      busyMask.hide({ force: true });
      messageBox.showException(exception as Exception);
      return;
    }
    // The settings and currentUserInfo hold the scheme as JSON text, while loginManager gets the
    // object itself.
    currentUserInfo.authScheme = authScheme;
    loginManager.initialize(scheme);
    loginManager.login({
      success: () => this.doSynchronize(),
      failure: (exception) => messageBox.showException(exception),
    });
    // login answers through its callbacks, so the mask goes without waiting for the user to finish
    // signing in.
    busyMask.hide();
  }

  /** The first synchronization found the sign-in refused. Where that has a page of ours, the user is on it already. */
  onAuthenticationFailed(_application: unknown, { showMessage: _, ...answers }: AuthenticationFailure): void {
    busyMask.hide({ force: true });
    const failure = messageBox.showException.bind(messageBox);
    // The answers come last in the object, so a success or failure among them takes the place of
    // the two given here.
    if (loginManager.hasWindow()) loginManager.login({ success: () => this.doSynchronize(), failure, ...answers });
    else messageBox.showMessage(loginManager.getAuthFailedMessage());
  }

  onDemoLoginTap(): void {
    router.route("demoLogin", this, []);
  }

  openDemoLoginPage(): void {
    this.demoPage.open();
  }

  closeDemoLoginPage(): void {
    this.demoPage.close();
  }

  override destroy(): void {
    // Otherwise the pause could still run out after the page has been destroyed.
    this.pause.cancel();
    super.destroy();
  }
}

/** How the server wants users to sign in; one that can't say wants a name and a password. */
async function readAuthScheme(): Promise<AuthScheme> {
  // A failed request ends as an empty scheme, and so does an answer that isn't a plain object,
  // such as null or a text. Callers therefore need no error handling for this step.
  const scheme = await promised<unknown>((answers) => MobileCodeService.getAuthScheme(answers)).catch(() => ({}));
  return isPlainObject(scheme) ? scheme : {};
}
