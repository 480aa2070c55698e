import type { BackgroundPage } from "../protocol";

/** The phone around the application: its frame, a second one for what runs in the background, and the notification of that. */
const main = frame("application");
const background = frame("background");
background.tabIndex = -1;
background.style.cssText = "position:fixed;width:360px;height:640px;visibility:hidden;border:0";
const strip = document.createElement("div");
strip.setAttribute("role", "status");
strip.style.cssText = `padding:6px 16px;background:#1f2933;color:#fff;font:13px/18px system-ui,sans-serif;
  white-space:nowrap;overflow:hidden;text-overflow:ellipsis`;

function frame(name: string): HTMLIFrameElement {
  return Object.assign(document.createElement("iframe"), { name, title: name });
}

/** Shows the application, and what it does in the background only as far as a phone would. */
export function showShell(): void {
  document.title = "Mobile Lumera";
  document.body.style.cssText = "margin:0;height:100vh;display:flex;flex-direction:column";
  main.style.cssText = "flex:1;border:0;width:100%";
  main.src = `MobileMainPage.html${location.search}${location.hash}`;
  document.body.append(main);
}

/** Begins a page in the background, tells of its progress, or ends it. */
export function showBackground(page: BackgroundPage | null): void {
  if (!page) {
    background.remove();
    strip.remove();
    return;
  }
  if (!background.isConnected) {
    background.src = `SyncServicePage.html${location.search}`;
    document.body.append(background);
  }
  strip.textContent = [page.caption, ...page.message.split("<br>")].filter(Boolean).join(" · ");
  if (page.caption === undefined) strip.remove();
  else if (!strip.isConnected) document.body.prepend(strip);
}
