import { encodeServiceUrl } from "#core/addresses/serverAddress";
import { servicePaths } from "#core/addresses/servicePaths";
import { AuthenticationException, Exception } from "#core/failures/exceptions";
import { logger } from "#core/log/logger";
import { currentUserInfo } from "#core/user/currentUserInfo";
import { constants } from "#core/vocabulary/constants";
import { applicationUtils } from "#data/application/applicationUtils";
import { externalLoginPage } from "#device/facades/signInServices";
import { type Answers, answer, isSilence, promised } from "#toolkit/answer";
import { published } from "#toolkit/classes/publish";
import { admit } from "./admission";
import { type AuthScheme, BaseLoginProvider, type LoginConfig } from "./baseLoginProvider";
import { sessionClock } from "./sessionClock";

/** How many sign-ins have opened the window so far. */
let signIns = 0;

/** Has the user sign in on pages of the server, in a window of their own. The page that synchronizes can show none. */
@published("Quovane.core.BaseExternalPageLoginProvider", { also: ["Quovane.BaseExternalPageLoginProvider"] })
export class BaseExternalPageLoginProvider extends BaseLoginProvider {
  /** What the path of the server's page for signed-in users contains. */
  static AuthorizedRedirectUrl = "/Nui/ViewModule.aspx";

  static override login(config: LoginConfig): void {
    answer(config, async () => {
      if (constants.RunInSyncService) throw AuthenticationException.create();
      const options = {
        url: config.authUrl ?? "",
        authorizedUrl: this.AuthorizedRedirectUrl,
        backButton: applicationUtils.isAppEmpty(),
      };
      signIns++;
      const signIn = () =>
        promised<void>(({ success, failure }) =>
          externalLoginPage.open({
            options,
            authorized: () => {
              externalLoginPage.close();
              sessionClock.note(null);
              success();
            },
            authorizationFailed: (exception) => {
              externalLoginPage.close();
              failure(exception);
            },
            failure,
          }),
        );
      try {
        await admit({ provider: this, signIn, isHeld: config.authOnly });
      } catch (failed) {
        if (isSilence(failed)) throw failed;
        // Of a window that the user has closed nothing more is known.
        const exception = failed ?? Exception.create({ message: this.getAuthFailedMessage() });
        logger.error(exception);
        throw exception;
      }
      return [];
    });
  }

  static override logout(config: Answers): void {
    answer(config, async () => {
      if (constants.RunInSyncService) throw AuthenticationException.create();
      const options = {
        isAuthorized: false,
        logoutUrl: this.getLogoutUrl(),
        loginUrl: currentUserInfo.serverUrl,
        authorizedUrl: this.AuthorizedRedirectUrl,
      };
      const signInsBefore = signIns;
      await promised<void>(({ success, failure }) =>
        externalLoginPage.logout({ options, unauthorized: success, failure }),
      );
      // A late answer must not close the window in which the user signs in meanwhile.
      if (signIns === signInsBefore) externalLoginPage.close();
      return [];
    });
  }

  static getLogoutUrl(): string {
    return `${encodeServiceUrl(servicePaths.MainMenuServiceUrl)}Logout`;
  }
}

/** The server's own address leads to the page of another service, which signs in for many. */
@published("Quovane.core.FederatedLoginProvider", { also: ["Quovane.FederatedLoginProvider"] })
export class FederatedLoginProvider extends BaseExternalPageLoginProvider {
  static override login(config: LoginConfig): void {
    config.authUrl = currentUserInfo.serverUrl;
    super.login(config);
  }
}

/** The server names the page. */
@published("Quovane.core.ExtendedLoginProvider", { also: ["Quovane.ExtendedLoginProvider"] })
export class ExtendedLoginProvider extends BaseExternalPageLoginProvider {
  static AuthenticationUrl: string | undefined;

  static override initialize({ authUrl }: AuthScheme): void {
    this.AuthenticationUrl = currentUserInfo.serverUrl + (authUrl ?? "");
  }

  static override login(config: LoginConfig): void {
    config.authUrl = this.AuthenticationUrl;
    super.login(config);
  }
}
