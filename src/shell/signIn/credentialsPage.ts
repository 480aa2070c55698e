import { messageBox } from "#controls/messages/messageBox";
import type { Exception } from "#core/failures/exception";
import { currentUserInfo } from "#core/user/currentUserInfo";
import { AnalyticsManagerEventNames, KeyCodes } from "#core/vocabulary/enums";
import { mobileSettingsManager } from "#database/settings/settingsManager";
import { Analytics } from "#device/facades/analytics";
import { BasePage } from "#pages/base/basePage";
import type { BasePageView } from "#pages/base/basePageView";
import type { Button } from "#screen/button";
import type { TextField } from "#screen/fields/textField";
import { hears, reference, references } from "#screen/references";
import { published } from "#toolkit/classes/publish";

import type { CredentialsPageView } from "./credentialsPageView";

/** Keeps what the user signs in with, and raises "login": whoever opened the page then signs in. */
@published("Quovane.controller.CredentialsPage")
@hears({
  password: { keyup: "onPasswordKeyUp" },
  loginButton: { tap: "signIn" },
})
export class CredentialsPage extends references(BasePage, {
  view: reference<CredentialsPageView>("#CredentialsPage"),
  login: reference<TextField>("#CredentialsPage_login"),
  password: reference<TextField>("#CredentialsPage_password"),
  loginButton: reference<Button>("#CredentialsPage_loginButton"),
}) {
  override initializeView(view: BasePageView): void {
    super.initializeView(view);
    this.getLogin()?.setValue(currentUserInfo.login);
    this.getPassword()?.setValue(currentUserInfo.password);
  }

  onPasswordKeyUp(_field: TextField, event: KeyboardEvent): void {
    if (event.keyCode === KeyCodes.Enter) this.signIn();
  }

  signIn(): void {
    const button = this.getLoginButton();
    if (!button || button.isDisabled()) return;
    button.disable();
    const login = String(this.getLogin()?.getValue() ?? "").trim();
    // What is on the device belongs to somebody else.
    if (login !== currentUserInfo.login) currentUserInfo.clearUserData();
    currentUserInfo.login = login;
    currentUserInfo.password = String(this.getPassword()?.getValue() ?? "");
    mobileSettingsManager.save({
      data: currentUserInfo.getData(),
      success: () => {
        button.enable();
        this.fire("login", this);
      },
      failure: (exception: Exception) => messageBox.showException(exception),
    });
    Analytics.trackEvent({
      eventName: AnalyticsManagerEventNames.Tap,
      properties: { control: button.id, value: login },
    });
  }
}
