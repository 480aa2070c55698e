import type { SignInPage } from "../protocol";

/** The phone's own window with a server's sign-in pages: a layer over the page and its busy mask. */
const layer = document.createElement("div");
layer.dataset.besideModal = "";
layer.style.cssText = `position:fixed;inset:0;z-index:2147483647;display:flex;flex-direction:column;background:#fff;
  color:#222;font:16px/1.4 system-ui,sans-serif`;
const back = document.createElement("button");
back.textContent = "Back";
back.style.cssText =
  "font:inherit;color:inherit;background:none;border:0;min-height:48px;align-self:start;padding:0 16px";
back.addEventListener("click", () => tell("onAuthorizationFailed", "The sign-in was left"));

/** As long as the window is open the phone's back button is its, not the application's. */
const takeBack = (event: Event) => {
  if (!layer.isConnected) return;
  event.stopImmediatePropagation();
  if (back.isConnected) back.click();
};
document.addEventListener("backbutton", takeBack, true);

type Slot = "onAuthorized" | "onAuthorizationFailed";

function tell(slot: Slot, ...values: string[]): void {
  const { QVExternalLoginPage: face } = globalThis as unknown as Record<string, Record<Slot, (text?: string) => void>>;
  face?.[slot](...values);
}

/** Shows a page until the next call; without one, closes the window. */
export function showSignIn(signIn: SignInPage | null): void {
  layer.remove();
  if (!signIn) return;
  const frame = document.createElement("iframe");
  frame.title = "Sign-in";
  frame.style.cssText = "flex:1;border:0";
  frame.addEventListener("load", () => isSignedIn(frame, signIn) && tell("onAuthorized"));
  frame.src = signIn.url;
  layer.replaceChildren(...(signIn.backButton ? [back] : []), frame);
  document.body.append(layer);
}

/** Whether the frame shows the server's page for signed-in users. Other servers' pages can't be looked into. */
function isSignedIn(frame: HTMLIFrameElement, { url, authorizedUrl }: SignInPage): boolean {
  try {
    const { origin, pathname } = (frame.contentWindow as Window).location;
    return origin === new URL(url, location.href).origin && pathname.includes(authorizedUrl);
  } catch {
    return false;
  }
}
