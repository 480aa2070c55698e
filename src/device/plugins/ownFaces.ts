import { environment } from "#toolkit/environment";

type Callback = ((...args: unknown[]) => void) | null | undefined;

/** The handler of the mask's cancel button is kept here; the native side calls `onCancel`. */
export const mask = {
  cancelHandler: null as Callback,

  show(
    text: string,
    delay: number | undefined,
    count: number,
    hasCancelButton: boolean,
    cancelCaption: string,
    onCancel: Callback,
    success: Callback,
    failure: Callback,
  ): void {
    this.cancelHandler = onCancel ?? null;
    const args = [text, delay || 0, count, hasCancelButton, cancelCaption];
    environment.callHost(success, failure, "QVMask", "show", args);
  },

  onCancel(): void {
    this.cancelHandler?.();
  },
};

/** The window in which the server's own sign-in pages are shown; one set of handlers for all who use it. */
export const externalLoginPage = {
  authorized: null as Callback,
  authorizationFailed: null as Callback,
  unauthorized: null as Callback,

  open(
    options: object,
    success: Callback,
    authorized: Callback,
    failure: Callback,
    authorizationFailed: Callback,
  ): void {
    this.authorized = authorized ?? null;
    this.authorizationFailed = authorizationFailed ?? null;
    environment.callHost(success, failure, "QVExternalLoginPage", "open", [options]);
  },

  close(success: Callback, failure: Callback): void {
    this.authorized = this.authorizationFailed = this.unauthorized = null;
    environment.callHost(success, failure, "QVExternalLoginPage", "close", []);
  },

  logout(options: object, success: Callback, unauthorized: Callback, failure: Callback): void {
    this.unauthorized = unauthorized ?? null;
    environment.callHost(success, failure, "QVExternalLoginPage", "logout", [options]);
  },

  onAuthorized(): void {
    this.authorized?.();
  },

  onAuthorizationFailed(message: string): void {
    this.authorizationFailed?.(message);
  },

  onUnauthorized(): void {
    this.unauthorized?.();
  },
};

export const fileIntent = {
  /** Has a named application open the file; `close` hears when the user is back. */
  openExplicitly(
    path: string,
    packageName: string,
    className: string,
    success: Callback,
    failure: Callback,
    close: Callback,
  ): void {
    environment.callHost(close, failure, "QVFileIntent", "setCloseCallback", []);
    environment.callHost(success, failure, "QVFileIntent", "openExplicitly", [path, packageName, className]);
  },
};

type Message = [
  subject?: string,
  body?: string,
  toRecipients?: string[],
  ccRecipients?: string[],
  bccRecipients?: string[],
  isHTML?: boolean,
  attachments?: string[],
];

export const emailComposer = {
  ComposeResultType: { Cancelled: 0, Saved: 1, Sent: 2, Failed: 3, NotSent: 4 },
  resultHandler: null as Callback,

  showEmailComposer(...message: Message): void {
    const [subject, body, toRecipients, ccRecipients, bccRecipients, isHTML, attachments] = message;
    // What isn't given is left out of the record.
    const given = { toRecipients, ccRecipients, bccRecipients, attachments, bIsHTML: isHTML || null };
    const record = Object.fromEntries(Object.entries(given).filter(([, value]) => value != null));
    environment.callHost(null, null, "QVEmailComposer", "showEmailComposer", [
      { ...record, subject: subject ?? "", body: body ?? "" },
    ]);
  },

  showEmailComposerWithCallback(callback: Callback, ...message: Message): void {
    this.resultHandler = callback;
    this.showEmailComposer(...message);
  },

  _didFinishWithResult(result: number): void {
    this.resultHandler?.(result);
  },
};

/** Tells the window of every change of the keyboard: "S" and its height in pixels, or "H". */
export const softKeyBoard = {
  onMessage(message: unknown): void {
    const text = String(message);
    if (text.startsWith("S")) raise("native.keyboardshow", { keyboardHeight: Number(text.slice(1)) });
    else if (text.startsWith("H")) raise("native.keyboardhide", {});
  },
};

function raise(name: string, data: object): void {
  environment.windowEvents.dispatchEvent(Object.assign(new Event(name), data));
}
