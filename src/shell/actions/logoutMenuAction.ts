import { busyMask } from "#controls/masks/busyMask";
import { messageBox } from "#controls/messages/messageBox";
import { reloadPage } from "#core/addresses/leaving";
import type { Exception } from "#core/failures/exception";
import { logger } from "#core/log/logger";
import { askUser } from "#core/services/messageBox";
import { text } from "#core/texts/texts";
import { currentUserInfo } from "#core/user/currentUserInfo";
import { AnalyticsManagerEventNames } from "#core/vocabulary/enums";
import { applicationUtils } from "#data/application/applicationUtils";
import { mobileSettingsManager } from "#database/settings/settingsManager";
import { Analytics } from "#device/facades/analytics";
import { DynamicLink } from "#device/facades/dynamicLink";
import { syncService } from "#device/facades/syncService";
import { BaseMenuAction } from "#pages/actions/menuActions";
import { loginManager } from "#remote/signIn/loginManager";
import { features } from "#structure/features";
import { AppSyncModule } from "#sync/fullRun/appSyncModule";
import { isSilence, type PromiseAnswers, promised } from "#toolkit/answer";
import { published } from "#toolkit/classes/publish";
import { core } from "../launch/core";
import { erasePushToken } from "../pushToken";

/** Signs the user out and leaves nothing of them on the device but the server's address. */
@published("Quovane.core.action.LogoutMenuAction", { also: ["Quovane.LogoutMenuAction"] })
export class LogoutMenuAction extends BaseMenuAction {
  override execute(): void {
    this.executionStart();
    const message = text("Sys.MobileSettingsPage.ConfirmClearDB.Message");
    askUser({ message, htmlEncode: false, isLoss: true }, (isAgreed) => {
      const stay = () => this.executionEnd(false);
      if (isAgreed) erasePushToken(() => void this.signOut(), stay);
      else stay();
    });
    Analytics.trackEvent({ eventName: AnalyticsManagerEventNames.Tap, properties: { control: "menu-logout" } });
  }

  /**
   * Once the user has agreed each step is taken, whatever came of the one before. Only where the data can't be wiped the user
   * reads so and stays: the page begins anew with what is left.
   */
  private async signOut(): Promise<void> {
    // What the server has switched on goes with the data.
    const hearsLinks = features.getIsEnabled("UseMobileDynamicLink");
    // A synchronization would sign in again.
    AppSyncModule.stop();
    await attempt((answers) => syncService.stopSync(answers));
    await attempt((answers) => loginManager.logout(answers));
    const { serverUrl, clientCertificateFilePath: filePath, clientCertificatePassword: password } = currentUserInfo;
    const failure = await attempt((answers) => applicationUtils.clearApplicationData(answers));
    if (failure) {
      busyMask.hide({ force: true });
      await new Promise<void>((read) => messageBox.showException(failure, null, null, read));
      if (!applicationUtils.isAppEmpty()) {
        reloadPage();
        this.executionEnd(false);
        return;
      }
    }
    currentUserInfo.clear();
    currentUserInfo.serverUrl = serverUrl;
    const data = currentUserInfo.getData();
    await attempt(({ success, ...answers }) =>
      mobileSettingsManager.save({ data, ...answers, success: () => success() }),
    );
    await attempt((answers) => loginManager.clearAuthData({ filePath, password, ...answers }));
    if (hearsLinks) DynamicLink.unsubscribeFromEvents();
    busyMask.hide();
    core.redirectToLoginPage();
    this.executionEnd(true);
  }
}

/** Waits for a step; one that fails is logged, and its failure answered. */
async function attempt(step: (answers: PromiseAnswers<void>) => void): Promise<Exception | undefined> {
  try {
    await promised<void>(step);
  } catch (error) {
    if (isSilence(error)) return;
    logger.error(error);
    return error as Exception;
  }
}
