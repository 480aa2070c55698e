import logo from "../../../src/shell/signIn/logo.svg?inline";
import type { ApplicationState, BackgroundPage, Errand } from "../protocol";
import { makePanel } from "./panel";
import styles from "./shell.css?inline";
import { use } from "./use";

/**
 * The phone around the application: its frame, the home screen, notifications, and a second frame for what runs in the
 * background. On a desk it has a phone's size, with a panel beside it; a tablet, and a phone in a small window, take all of
 * that.
 */
const main = frame("application");
const background = frame("background");
background.tabIndex = -1;
background.className = "background";
const phone = element("main", "phone");
const errands = element("div", "errands");
errands.ariaLive = "polite";
const screen = element("div", "screen", main);
const notices = element("div", "notices");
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
  screen.append(homeScreen(), notices);
  phone.append(statusBar(), screen);
  document.body.append(element("div", "place", phone, errands));
  const follow = (hear: Follower) => followers.push(hear);
  if (!isTablet) document.body.append(makePanel({ pressBack, notify, follow }));
  main.addEventListener("load", tellFollowers);
  showApplication("open");
  if (!/[?&]platform=webkit/i.test(location.search)) takeBackButton();
}

/** A text of the present moment. */
function clock(className: string, format: Intl.DateTimeFormatOptions): HTMLElement {
  const time = element("span", className);
  const tell = () => {
    time.textContent = new Date().toLocaleString("en-GB", format);
  };
  tell();
  setInterval(tell, 5000);
  return time;
}

/** What a phone shows above every application. */
function statusBar(): Element {
  const time = clock("time", { hour: "2-digit", minute: "2-digit" });
  const bar = element("div", "status-bar", time, element("span", "signal"), element("span", "battery"));
  bar.ariaHidden = "true";
  return bar;
}

const sign = () => Object.assign(document.createElement("img"), { src: logo, alt: "" });

/** What is there when no application is. */
function homeScreen(): Element {
  const icon = element("button", "icon", sign(), document.title);
  icon.addEventListener("click", () => use("application", "open"));
  const time = clock("hour", { hour: "2-digit", minute: "2-digit" });
  return element("div", "home", time, clock("day", { weekday: "long", day: "numeric", month: "long" }), icon);
}

type Follower = (state: ApplicationState) => void;

/** Hear where the user is, and of each page of the application that has come. */
const followers: Follower[] = [];

function tellFollowers(): void {
  for (const hear of followers) hear(document.body.dataset.application as ApplicationState);
}

/** Where the user is: an application that was closed begins anew when it is opened. */
export function showApplication(state: ApplicationState): void {
  document.body.dataset.application = state;
  main.inert = state !== "open";
  if (state === "closed") main.remove();
  else if (!main.isConnected) screen.prepend(main);
  tellFollowers();
}

/** Shows a notification over whatever the phone shows, until the user opens it or puts it away. */
function notify(title: string, message: string, open: () => void): void {
  const text = element("span", "", element("b", "", title), element("span", "", message));
  const opener = element("button", "opener", sign(), text);
  const closer = Object.assign(element("button", "closer", "×"), { ariaLabel: "Put away" });
  const notice = element("div", "notice", opener, closer);
  notice.setAttribute("role", "status");
  closer.addEventListener("click", () => notice.remove());
  opener.addEventListener("click", () => {
    notice.remove();
    open();
  });
  notices.prepend(notice);
}

/** Says for a while what the phone would do now. */
export function showErrand({ text, address }: Errand): void {
  const link = Object.assign(document.createElement("a"), { target: "_blank", rel: "noopener noreferrer" });
  if (address) Object.assign(link, { href: address, textContent: address });
  errands.replaceChildren(element("p", "", ...(address ? [`${text} `, link] : [text])));
}

/** So many quick presses of the browser's back button are caught; then all steps are made good. */
const steps = 3;

/** The browser's back button is the phone's, and never leaves the page. */
function takeBackButton(): void {
  if (history.state !== steps) for (let step = 1; step <= steps; step++) history.pushState(step, "");
  addEventListener("popstate", ({ state }) => {
    if (state === steps) return;
    history.go(steps - (state ?? 0));
    pressBack();
  });
}

/** On the home screen there is nowhere to go back to. */
function pressBack(): void {
  if (!main.inert) main.contentDocument?.dispatchEvent(new Event("backbutton"));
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

/** For so many milliseconds the end of what ran in the background can still be read. */
const afterglow = 1500;

let isBusy = false;

/** Begins a page in the background, tells of its progress, or ends it. */
export function showBackground(page: BackgroundPage | null): void {
  isBusy = page !== null;
  if (!page) {
    background.remove();
    setTimeout(() => isBusy || strip.remove(), afterglow);
    return;
  }
  if (page.isHere && !background.isConnected) {
    background.src = `SyncServicePage.html${location.search}`;
    document.body.append(background);
  }
  strip.textContent = [page.caption, ...page.message.split("<br>")].filter(Boolean).join(" · ");
  if (page.caption === undefined) strip.remove();
  else if (!strip.isConnected) phone.append(strip);
}
