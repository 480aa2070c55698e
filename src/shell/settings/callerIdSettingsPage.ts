/*
 * Shows when the phone's list of callers was last updated and has a button that updates it. A tap
 * goes to callerId.updateAddressBook: success saves the date and asks whether the phone uses the
 * list, failure shows the exception, and both release the button and the busy mask. The methods
 * find the labels and the image by id, so the ids in initialize and in the methods have to agree.
 */
import { busyMask } from "#controls/masks/busyMask";
import { messageBox } from "#controls/messages/messageBox";
import { formatByColumnType } from "#core/dates/formats";
import type { Exception } from "#core/failures/exception";
import { text } from "#core/texts/texts";
import { currentUserInfo } from "#core/user/currentUserInfo";
import { ColumnTypes } from "#core/vocabulary/enums";
import { mobileSettingsManager } from "#database/settings/settingsManager";
import { BaseCallerIdDataLoader, callerId } from "#device/facades/callerId";
import { BasePageView } from "#pages/base/basePageView";
import { Button } from "#screen/button";
import type { Component } from "#screen/component";
import { Container } from "#screen/container";
import { Label } from "#screen/label";
import { run } from "#toolkit/answer";
import { options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import { environment } from "#toolkit/environment";
import { encodeText } from "#toolkit/text/html";

const failureImage = "qv-state-image-error";

/** Has the phone told who calls: it explains what for, and says when that was last done. */
@published("Quovane.view.CallerIdSettingsPage", { type: "calleridsettingspageview" })
export class CallerIdSettingsPage extends options(BasePageView, {
  id: "CallerIdSettingsPage",
  cls: "qv-callerid-page",
  scrollable: "vertical",
  layout: { type: "vbox" },
}) {
  /**
   * The state whose class the image has now, empty until initialize sets waiting. updateStateImage
   * needs it to know which class to take off.
   */
  state = "";

  override initialize(): void {
    super.initialize();
    this.navigationPanel?.setConfig({ title: "Caller Id", backButton: true });
    this.add([
      Container.create({ id: "CallerIdPage_StateImage", cls: "qv-caller-id-state-image" }),
      Label.create({
        id: "CallerIdPage_LastSyncDateCaptionLabel",
        cls: "qv-caller-id-last-sync-date-caption-label",
        text: text("Sys.MobileSettingsPage.CallerId.LastSyncDateCaption"),
      }),
      Label.create({
        id: "CallerIdPage_LastSyncDateValueLabel",
        cls: "qv-caller-id-last-sync-date-value-label",
      }),
      Button.create({
        id: "CallerIdPage_Update_Button",
        cls: "x-button-primary-blue qv-callerid-update-button",
        text: text("Sys.MobileSettingsPage.CallerId.UpdateButton.Title"),
        listeners: { tap: (button: Button) => this.onUpdateButtonTap(button) },
      }),
      Label.create({
        id: "CallerIdPage_DescriptionLabel",
        cls: "qv-caller-id-description",
        html: text("Sys.MobileSettingsPage.CallerId.DescriptionTpl", this.getMaxRecordCount()),
      }),
    ]);
    // Both look for children by id, so they have to come after add.
    this.setLastSyncDateLabel();
    this.updateStateImage("waiting");
  }

  private getMaxRecordCount(): number {
    const loader = callerId.getDataLoader();
    // The limit is static, so it is read from the class of the loader in use, or from the base
    // class where there is no loader.
    return ((loader?.self ?? BaseCallerIdDataLoader) as typeof BaseCallerIdDataLoader).MaxRecordCount;
  }

  setLastSyncDateLabel(): void {
    const date = formatByColumnType(currentUserInfo.lastCallerIdSyncDate, ColumnTypes.datetime);
    const label = this.down<Component>("CallerIdPage_LastSyncDateValueLabel");
    label?.setConfig({ text: date ?? text("Sys.MobileSettingsPage.CallerId.LastSyncDateDefaultValue") });
  }

  updateStateImage(state: string): void {
    const image = this.down<Component>("CallerIdPage_StateImage");
    // The old class goes before the new one comes: from waiting to done, qv-state-image-waiting is
    // replaced by qv-state-image-done. The other way round, setting the same state twice would
    // leave the image without its class.
    image?.removeCls(`qv-state-image-${this.state}`).addCls(`qv-state-image-${state}`);
    this.state = state;
  }

  /** Remembers that it was done now; calls back also when that fails. */
  updateLastCallerIdSyncDate({ callback, scope }: { callback?: () => void; scope?: unknown }): void {
    const LastCallerIdSyncDate = new Date(environment.now());
    // Set before the save, so the label shows the new date even where saving fails.
    currentUserInfo.lastCallerIdSyncDate = LastCallerIdSyncDate;
    mobileSettingsManager.save({ data: { LastCallerIdSyncDate }, callback: () => run(callback, scope, []) });
  }

  onUpdateButtonTap(button: Button): void {
    busyMask.showImmediately({ message: text("Sys.CallerId.ProgressMessage") });
    button.disable();
    const end = () => {
      button.enable();
      busyMask.hide();
    };
    callerId.updateAddressBook({
      success: () => {
        // Runs when the save is over, so until then the button stays disabled and the mask stays
        // up.
        const callback = () => {
          this.setLastSyncDateLabel();
          end();
        };
        this.updateLastCallerIdSyncDate({ callback });
        // Doesn't wait for the save above; the two may end in either order.
        this.checkIsEnabled();
      },
      failure: (exception: Exception) => {
        end();
        // The exception's text may hold characters that mean something in HTML, so it is encoded
        // first. The image on the page keeps its state.
        messageBox.showMessageWithImage(encodeText(exception.getMessage()), undefined, failureImage);
      },
      cancelled: end,
    });
  }

  /** The phone may have the list and not use it. */
  private checkIsEnabled(): void {
    callerId.isCallerIdEnabled({
      success: (isEnabled) => {
        if (isEnabled) this.updateStateImage("done");
        else {
          messageBox.showMessageWithImage(
            text("Sys.MobileSettingsPage.CallerId.FeatureIsDisabledWarningMessage"),
            text("Sys.MobileSettingsPage.CallerId.FeatureIsDisabledWarningDescription"),
            failureImage,
          );
        }
      },
      // Where the phone can't say, the image stays as it was and the user is told nothing.
      failure: () => {},
    });
  }
}
