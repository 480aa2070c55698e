/*
 * Builds the page on which a user types a login and a password for the server in
 * currentUserInfo.serverUrl. Everything is set up in one go in initialize: title, logo, the two
 * fields and the button. The page handles no taps and keeps no state itself; the ids on the fields
 * and the button let other code reach them.
 */
import { ColumnSet } from "#controls/record/columnSet";
import { text } from "#core/texts/texts";
import { currentUserInfo } from "#core/user/currentUserInfo";
import { BasePageView } from "#pages/base/basePageView";
import { Button } from "#screen/button";
import { TextField } from "#screen/fields/textField";
import { PasswordField } from "#screen/fields/textKinds";
import { options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import { logo } from "./logo";

/** Who the user is: their name and password at the server that the title names. */
@published("Quovane.view.CredentialsPage", { type: "credentialspageview" })
export class CredentialsPageView extends options(BasePageView, {
  id: "CredentialsPage",
  cls: ["qv-sign-in-page", "qv-sign-in-step"],
  scrollable: "vertical",
}) {
  override initialize(): void {
    super.initialize();
    // The server address is read here, while the page is being built, so it has to be in
    // currentUserInfo before that. Nothing in this class updates the title later.
    this.setConfig({ navigationPanel: { backButton: true, showMenuOnSwipe: false, title: currentUserInfo.serverUrl } });
    const [login, password] = [text("Sys.CredentialsPage.Login"), text("Sys.CredentialsPage.Password")];
    this.add([
      logo(),
      ColumnSet.create({
        items: [
          TextField.create({
            id: "CredentialsPage_login",
            label: login,
            placeHolder: login,
            component: { type: "text", autoComplete: "username", autoCapitalize: "off", spellCheck: "false" },
            autoCapitalize: false,
          }),
          PasswordField.create({
            id: "CredentialsPage_password",
            label: password,
            placeHolder: password,
            enterKey: "go",
          }),
        ],
      }),
      Button.create({
        id: "CredentialsPage_loginButton",
        cls: "x-button-primary",
        text: text("Sys.CredentialsPage.LoginButton.Label"),
      }),
    ]);
  }
}
