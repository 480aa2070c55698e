import { currentUserInfo } from "#core/user/currentUserInfo";
import { AnalyticsManagerEventNames, KeyCodes } from "#core/vocabulary/enums";
import { Analytics } from "#device/facades/analytics";
import { BasePage } from "#pages/base/basePage";
import type { BasePageView } from "#pages/base/basePageView";
import type { Credentials } from "#remote/signIn/authService";
import type { Button } from "#screen/button";
import type { TextField } from "#screen/fields/textField";
import { hears, reference, references } from "#screen/references";
import { published } from "#toolkit/classes/publish";

import type { CredentialsPageView } from "./credentialsPageView";

/** Raises "login" with what the user has typed: whoever opened the page signs in with it. */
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

  /** The page stays until the server has accepted the user: the next try may be the right one. */
  signIn(): void {
    const button = this.getLoginButton();
    if (!button || button.isDisabled()) return;
    const name = String(this.getLogin()?.getValue() ?? "").trim();
    const password = String(this.getPassword()?.getValue() ?? "");
    this.fire("login", this, { name, password } satisfies Credentials);
    Analytics.trackEvent({
      eventName: AnalyticsManagerEventNames.Tap,
      properties: { control: button.id, value: name },
    });
  }
}
