import type { BackgroundPage } from "../protocol";
import { makePanel } from "./panel";
import styles from "./shell.css?inline";

/**
 * The phone around the application: its frame, a second one for what runs in the background, and the notification of that. On
 * a desk it has a phone's size, with a panel beside it; a tablet, and a phone in a small window, take all of that.
 */
const main = frame("application");
const background = frame("background");
background.tabIndex = -1;
background.className = "background";
const phone = element("main", "phone");
const strip = element("div", "strip");
strip.setAttribute("role", "status");

function frame(name: string): HTMLIFrameElement {
  return Object.assign(document.createElement("iframe"), { name, title: name });
}

function element(tag: string, className: string, ...content: (Node | string)[]): HTMLElement {
  const made = Object.assign(document.createElement(tag), { className });
  made.append(...content);
  return made;
}

export function showShell(isTablet: boolean): void {
  document.title = "Mobile Lumera";
  document.head.append(element("style", "", styles));
  document.body.classList.toggle("tablet", isTablet);
  main.src = `MobileMainPage.html${location.search}${location.hash}`;
  phone.append(statusBar(), main);
  document.body.append(phone);
  if (!isTablet) document.body.append(makePanel());
  if (!/[?&]platform=webkit/i.test(location.search)) takeBackButton();
}

/** What a phone shows above every application. */
function statusBar(): Element {
  const time = element("span", "time");
  const tell = () => {
    time.textContent = new Date().toLocaleTimeString("en-GB", { hour: "2-digit", minute: "2-digit" });
  };
  tell();
  setInterval(tell, 5000);
  const bar = element("div", "status-bar", time, element("span", "signal"), element("span", "battery"));
  bar.ariaHidden = "true";
  return bar;
}

/** So many quick presses of the browser's back button are caught; then all steps are made good. */
const steps = 3;

/** The browser's back button is the phone's, and never leaves the page. */
function takeBackButton(): void {
  if (history.state !== steps) for (let step = 1; step <= steps; step++) history.pushState(step, "");
  addEventListener("popstate", ({ state }) => {
    if (state === steps) return;
    history.go(steps - (state ?? 0));
    main.contentDocument?.dispatchEvent(new Event("backbutton"));
  });
}

/** In the phone's frame: a page that takes the place of another is no step of the browser's back button. */
export function leaveNoSteps(): void {
  const { navigation } = globalThis as { navigation?: EventTarget };
  navigation?.addEventListener("navigate", (event) => {
    const { navigationType, destination, cancelable } = event as NavigateEvent;
    if (navigationType !== "push" || !cancelable) return;
    event.preventDefault();
    location.replace(destination.url);
  });
}

const note = element(
  "div",
  "note",
  element("h2", "", "The phone is out of reach"),
  element(
    "p",
    "",
    "The program that plays it doesn't answer: it has ended (npm start begins anew), or the browser is offline.",
  ),
  element("p", "on-desk", "To work without a connection, use the switch beside the phone."),
);
note.setAttribute("role", "alert");

/** Covers the phone while the host doesn't answer: without it a phone has not even what it has on board. */
export function showReach(isInReach: boolean): void {
  if (!isInReach) return phone.append(note);
  // A page that was to be loaded meanwhile has failed.
  if (note.isConnected && !main.contentDocument) location.reload();
  note.remove();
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
  else if (!strip.isConnected) main.before(strip);
}
