import { checkConnection, isUrlReachable } from "#core/addresses/connectivity";
import { evaluateServerUrl, isValidWebUrl } from "#core/addresses/serverAddress";
import { type Exception, ServerNotReachableException } from "#core/failures/exceptions";
import { busyMaskService } from "#core/services/busyMask";
import { messageBoxService } from "#core/services/messageBox";
import { text } from "#core/texts/texts";
import { answer } from "#toolkit/answer";
import { replaceable } from "#toolkit/classes/replaceable";

interface Resolving {
  url: string;
  /** Somebody typed "https": what they write there doesn't go out unprotected. */
  isHttpsWanted?: boolean;
  /** Gets the address that answers, or null and why there is none. */
  callback: (resolvedUrl: string | null, exception?: Exception) => void;
  scope?: unknown;
}

interface Checking {
  /** As the user typed it. */
  url: string;
  callback: (isAvailable: boolean, url?: string) => void;
  scope?: unknown;
}

/** Asks a server whether it answers: with its address, or with why it doesn't. */
const ask = (url: string) =>
  new Promise<{ url: string | null; exception?: Exception }>((resolve) =>
    isUrlReachable({
      url,
      callback: (isReachable, answering, exception) =>
        resolve(isReachable ? { url: answering } : { url: null, exception: exception as Exception }),
    }),
  );

export const { validateServerUrl, resolveServerUrlScheme, checkIsServerUrlAvailable } = replaceable(
  "Quovane.util.Sync",
  {
    /** The address as the client keeps it; for one that can't be right, tells the user and answers null. */
    validateServerUrl(url: string): string | null {
      const address = evaluateServerUrl(url.replaceAll(" ", ""));
      if (isValidWebUrl(address)) return address;
      messageBoxService().showMessage(text("Sys.MobileSettingsPage.InvalidUrlMessage"), null, null, false);
      return null;
    },

    /** Finds out whether a server answers with or without encryption. */
    resolveServerUrlScheme({ url, isHttpsWanted, callback, scope }: Resolving): void {
      answer({ success: callback, scope }, async () => {
        const first = await ask(url);
        const isMissing = !first.exception || first.exception instanceof ServerNotReachableException;
        if (first.url || !isMissing || isHttpsWanted) return [first.url, first.exception];
        const other = url.includes("http://") ? url.replace("http://", "https://") : url.replace("https://", "http://");
        const second = await ask(other);
        return [second.url, second.exception];
      });
    },

    checkIsServerUrlAvailable({ url, callback, scope }: Checking): void {
      answer<[boolean, string?]>({ success: callback, scope }, async () => {
        const address = validateServerUrl(url);
        if (!address || !(await new Promise<boolean>((told) => checkConnection(told)))) return [false, url];
        busyMaskService().showImmediately({ message: text("Sys.MobileSettingsPage.DetermineServerReachability") });
        const isHttpsWanted = /^https:/i.test(url.replaceAll(" ", ""));
        const [resolved, exception] = await new Promise<Parameters<Resolving["callback"]>>((resolve) =>
          resolveServerUrlScheme({ url: address, isHttpsWanted, callback: (...found) => resolve(found) }),
        );
        busyMaskService().hide();
        if (resolved) return [true, resolved];
        messageBoxService().showException(exception ?? ServerNotReachableException.create());
        return [false];
      });
    },
  },
);
