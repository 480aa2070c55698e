import { application } from "#core/startup/application";
import { DynamicLink } from "#device/facades/dynamicLink";
import { pushNotification } from "#device/facades/pushNotification";
import type { Summons } from "#device/facades/receivers";
import { PageLoginProvider } from "#remote/signIn/pageLoginProvider";
import { environment } from "#toolkit/environment";

const storageKey = "summons";

/** Opens a notification or a link once more. */
function repeat({ kind, data }: Summons): void {
  if (kind === "link") DynamicLink.onLinkOpen(data);
  else pushNotification.onNotificationOpen(data);
}

/**
 * The notifications and links that call the user into the application. One that comes while the user signs in waits until
 * that is done. One for which they have to sign in is opened once more, since the page is loaded anew then; so is one that
 * comes at the end of a synchronization.
 */
export class SummonsKeeper {
  /** The latest, until the user touches the page: what opens till then is opened by its script. */
  latest: Summons | null = null;
  private waiting: Summons | null = null;
  private isLeaving = false;

  /** @param owner once it is gone, nobody is called */
  constructor(owner: object) {
    application.on("summoned", (summons: Summons) => this.onSummoned(summons), owner);
    application.on("signinleft", () => this.onSignInLeft(), owner);
    application.on("restart", () => this.onRestart(), owner);
  }

  private onSummoned(summons: Summons): boolean {
    this.latest = summons;
    const end = () => {
      this.latest = null;
    };
    document.addEventListener("pointerdown", end, { capture: true, once: true });
    if (!PageLoginProvider.isPageOpen() && !this.isLeaving) return true;
    this.waiting = summons;
    this.keepForReload();
    return false;
  }

  /** The browser takes its time to leave. */
  private onRestart(): void {
    this.isLeaving = true;
    this.keepForReload();
  }

  /** Before the user signs in, or the application starts anew. */
  keepForReload(): void {
    if (this.latest) sessionStorage.setItem(storageKey, JSON.stringify(this.latest));
  }

  /** The page wasn't loaded anew: what was open is there. */
  private onSignInLeft(): void {
    const { waiting } = this;
    this.waiting = null;
    sessionStorage.removeItem(storageKey);
    // The way back from the sign-in page ends first.
    if (waiting) environment.setTimeout(() => repeat(waiting), 0);
  }

  /** After the page was loaded anew. */
  resume(): void {
    const kept = sessionStorage.getItem(storageKey);
    sessionStorage.removeItem(storageKey);
    if (kept) repeat(JSON.parse(kept) as Summons);
  }
}
