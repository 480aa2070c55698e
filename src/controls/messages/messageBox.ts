import { bugReportSenderService } from "#controls/services/bugReportSender";
import { checkExceptionConfigProperty } from "#core/failures/configs";
import { isDatabaseDamaged, isDeviceFull } from "#core/failures/damage";
import { createExceptionByError, Exception } from "#core/failures/exception";
import { exceptionFormatter } from "#core/failures/formatter";
import { stackTrace } from "#core/failures/stackTrace";
import type { WayOut } from "#core/services/messageBox";
import { text } from "#core/texts/texts";
import { AnalyticsManagerEventNames, SpecialSymbolTypes } from "#core/vocabulary/enums";
import { damagedDatabase } from "#database/damagedDatabase";
import { Analytics } from "#device/facades/analytics";
import type { Button } from "#screen/button";
import type { Made } from "#screen/make";
import { run } from "#toolkit/answer";
import { Base, type ConfigOf } from "#toolkit/classes/base";
import { singleton } from "#toolkit/classes/publish";
import type { Handler } from "#toolkit/events";
import { fillUp } from "#toolkit/objects";
import { encodeText } from "#toolkit/text/html";
import { Box } from "./box";

export interface MessageConfig extends ConfigOf<Box> {
  /** False shows the message as markup. */
  htmlEncode?: boolean;
}

export interface Confirmation extends MessageConfig {
  yesText?: string;
  noText?: string;
  /** Whether a yes takes something away for good: its button warns. */
  isLoss?: boolean;
  /** Gets "yes" or "no". */
  callback?: Handler;
  yesCallback?: Handler;
  noCallback?: Handler;
  hideCallback?: Handler;
}

type Callback = Handler | null | undefined;

const looks = {
  primary: "x-button-primary-blue",
  secondary: "x-button-secondary",
  danger: "x-button-primary-blue qv-button-danger",
};

/** The one way to show a modal message, and the end of every failure that the user is to see. */
class MessageBox extends Base {
  private shared: Box | null = null;

  /** The box that all messages share, but those with an image. */
  getBox(): Box {
    if (!this.shared || this.shared.isDestroyed) this.shared = Box.create();
    return this.shared;
  }

  show(config: MessageConfig, hideCallback?: Callback): Box {
    const { htmlEncode, ...given } = config;
    const message = htmlEncode === false ? given.message : encodeText(given.message);
    const box = this.getBox();
    onceHidden(box, hideCallback);
    return box.show({ ...given, message, showAnimation: null, hideAnimation: null });
  }

  /** Shows why something failed, with a button to report it where that helps. Of a damaged database it asks what to do. */
  showException(
    exception: Exception | Error,
    callback?: Callback,
    okConfig?: object | null,
    hideCallback?: Callback,
    htmlEncode?: boolean,
    wayOut?: WayOut | null,
  ): Box {
    const shown = exception instanceof Exception ? exception : createExceptionByError(exception);
    if (!shown.stackTrace) shown.stackTrace = stackTrace.getStackTrace();
    const isFull = isDeviceFull(shown);
    const isReportable = !isFull && !checkExceptionConfigProperty(shown, "showReportButton", false);
    this.logDebugEvent(shown, isReportable);
    if (isDatabaseDamaged(shown)) return this.offerNewDatabase(callback, okConfig, hideCallback);
    const buttons: Made<Button>[] = [this.getOkButtonConfig(okConfig)];
    if (wayOut) buttons.push(makeButton("wayout", wayOut.text, "secondary"));
    if (isReportable) {
      const handler = (button?: Button) => this.sendReport(shown, button);
      buttons.push({ ...this.getSendReportButtonConfig(), handler });
    }
    return this.show(
      {
        title: text(isReportable ? "Sys.ExceptionErrors.label" : "Sys.MessageBox.Message"),
        message: isFull ? text("Sys.Exception.FileSystem.QuotaExceeded") : shown.getMessage(),
        buttons,
        fn: (itemId: string) => {
          if (itemId === "wayout") wayOut?.work();
          else callback?.call(this);
        },
        scope: this,
        ...(htmlEncode === undefined ? {} : { htmlEncode }),
      },
      hideCallback,
    );
  }

  /** To go on with what there is closes the box as any other. */
  private offerNewDatabase(callback: Callback, okConfig?: object | null, hideCallback?: Callback): Box {
    const yes = makeButton("yes", text("Sys.MessageBox.Confirmation.Yes"), "danger", "70px");
    const no = makeButton("no", text("Sys.MessageBox.Confirmation.No"), "secondary", "70px");
    let isAgreed = false;
    return this.show(
      {
        title: text("Sys.MessageBox.Message"),
        message: text("Sys.MessageBox.Confirmation.DamagedDatabase"),
        buttons: [yes, fillUp(no, okConfig)],
        fn: (itemId: string) => {
          isAgreed = itemId === "yes";
          if (isAgreed) void damagedDatabase.beginAnew();
          else callback?.call(this);
        },
        scope: this,
      },
      (...box: unknown[]) => isAgreed || hideCallback?.apply(this, box),
    );
  }

  /** The box may show another message by the time the report is on its way: that one stays. */
  private sendReport(exception: Exception, button?: Button): void {
    const body = exceptionFormatter.getFormattedException(exception);
    const close = () => {
      if (!button?.isDestroyed) this.getBox().closeBy("sendreport");
    };
    bugReportSenderService().send(body, close, this);
  }

  logDebugEvent(exception: Exception, logInAnalytics: boolean): void {
    const message = exceptionFormatter.getFormattedException(exception, SpecialSymbolTypes.Text);
    // biome-ignore lint/suspicious/noConsole: every error that a user saw can be read in the console
    console.error(message);
    if (!logInAnalytics) return;
    Analytics.trackEvent({
      eventName: AnalyticsManagerEventNames.Debug,
      properties: { message, isVisibleForUser: true },
    });
  }

  /** The caller may add options that the button doesn't set itself. */
  getOkButtonConfig(okConfig?: object | null): Made<Button> {
    return fillUp(makeButton("ok", text("Sys.Exception.Message.OkButton"), "primary"), okConfig);
  }

  getSendReportButtonConfig(): Made<Button> {
    return makeButton("sendreport", text("Sys.Exception.Message.ReportButton"), "secondary");
  }

  /** Asks a question that is answered by yes or no. */
  showConfirmation(...args: [Confirmation] | [message: string, callback?: Callback, hideCallback?: Callback]): Box {
    const [first, callback, hideCallback] = args;
    const config: Confirmation =
      args.length === 1 && typeof first === "object" && first !== null
        ? { ...first }
        : ({ message: first, callback, hideCallback } as Confirmation);
    const { yesText, noText, isLoss, callback: both, yesCallback, noCallback, hideCallback: onHide, ...shown } = config;
    fillUp(shown, {
      title: text("Sys.MessageBox.Information"),
      buttons: [
        makeButton("yes", yesText || text("Sys.MessageBox.Confirmation.Yes"), isLoss ? "danger" : "primary", "70px"),
        makeButton("no", noText || text("Sys.MessageBox.Confirmation.No"), "secondary", "70px"),
      ],
      scope: this,
      fn(this: unknown, itemId: string) {
        if (typeof both === "function") both.call(this, itemId);
        else (itemId === "yes" ? yesCallback : noCallback)?.call(this);
      },
    });
    return this.show(shown, onHide);
  }

  showMessage(message: string, callback?: Callback, hideCallback?: Callback, htmlEncode?: boolean): Box {
    const buttons = [makeButton("ok", text("Sys.MessageBox.Message.Ok"), "primary", "70px")];
    const fn = () => callback?.call(this);
    return this.show({ ...this.plain(message, htmlEncode), buttons, fn, scope: this }, hideCallback);
  }

  /** Only the caller can close it. */
  showLockMessage(message: string, htmlEncode?: boolean): Box {
    return this.show({ ...this.plain(message, htmlEncode), buttons: [] });
  }

  private plain(message: string, htmlEncode: boolean | undefined): MessageConfig {
    const config: MessageConfig = { title: text("Sys.MessageBox.Message"), message };
    return htmlEncode === undefined ? config : { ...config, htmlEncode };
  }

  /** A box of its own with a picture; message and description are markup. */
  showMessageWithImage(message?: string, description?: string, imageCls?: string, hideCallback?: Callback): Box {
    const part = (html: string | undefined, name: string) =>
      html ? [{ xtype: "label", cls: `x-msgbox-text qv-message-box-with-image-${name}`, html }] : [];
    const image = { xtype: "container", cls: `qv-message-box-image-container ${imageCls}` };
    const box = Box.create({
      title: text("Sys.MessageBox.Message"),
      cls: "qv-message-box-with-image",
      items: [...(imageCls ? [image] : []), ...part(message, "message"), ...part(description, "description")],
      buttons: [makeButton("ok", text("Sys.Exception.Message.OkButton"), "primary", "70px")],
      showAnimation: null,
      hideAnimation: null,
    });
    onceHidden(box, hideCallback);
    box.on("hide", () => box.destroy(), null, { order: "after" });
    return box.show();
  }
}

/** Each callback runs on the message box itself, whatever the others answer or throw. */
function onceHidden(box: Box, callback: Callback): void {
  if (typeof callback === "function") box.on("hide", () => run(callback, messageBox, [box]), null, { single: true });
}

/** A button that closes the box with its item id. */
export function makeButton(itemId: string, caption: string, look: keyof typeof looks, minWidth?: string): Made<Button> {
  const button = { xtype: "button", itemId, text: caption, cls: looks[look], markerValue: itemId };
  return minWidth ? { ...button, minWidth } : button;
}

export const messageBox = singleton(MessageBox, "Quovane.MessageBox");
