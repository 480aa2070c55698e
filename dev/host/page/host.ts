import type { ToHost, ToPage } from "../protocol";
import { drawMask } from "./mask";
import { hostObjects, readiness } from "./objects";
import { pretend } from "./pretence";
import { leaveNoSteps, showApplication, showBackground, showErrand, showReach, showShell } from "./shell";
import { showSignIn } from "./signInWindow";
import { use } from "./use";

/** The device's half that lives in the page: loaded before the client's own script, it carries calls to the host. */

type Waiting = { success?: ((value?: unknown) => void) | null; failure?: ((value: unknown) => void) | null };

const folder = location.pathname.slice(0, location.pathname.lastIndexOf("/"));
const pageName = location.pathname.slice(folder.length + 1).replace(/\.html$/, "") || "Shell";
const { build = "" } = (document.currentScript as HTMLScriptElement).dataset;
const socket = new WebSocket(`ws://${location.host}${folder}/host?${new URLSearchParams({ page: pageName, build })}`);
const waiting = new Map<number, Waiting>();
const unsent: string[] = [];
let count = 0;

function call(
  success: Waiting["success"],
  failure: Waiting["failure"],
  service: string,
  action: string,
  args: unknown[],
): void {
  if (service === "QVMask") drawMask(action, args);
  const id = ++count;
  const message: ToHost = { id, service, action, args };
  waiting.set(id, { success, failure });
  if (socket.readyState === WebSocket.OPEN) socket.send(JSON.stringify(message));
  else unsent.push(JSON.stringify(message));
}

/** Each answer and event is a task of its own: what one handler throws doesn't stop the next. */
socket.addEventListener("message", ({ data }) => receive(JSON.parse(data as string) as ToPage));

function receive(message: ToPage): void {
  if ("event" in message) document.dispatchEvent(new Event(message.event));
  else if ("reload" in message) location.reload();
  else if ("kill" in message) location.replace("about:blank");
  else if ("download" in message) offer(message.download);
  else if ("signIn" in message) showSignIn(message.signIn);
  else if ("application" in message) showApplication(message.application);
  else if ("errand" in message) showErrand(message.errand);
  else if ("background" in message) showBackground(message.background);
  else if ("slot" in message) {
    const face = (globalThis as unknown as Record<string, Record<string, unknown> | undefined>)[message.service];
    const slot = face?.[message.slot];
    if (typeof slot === "function") slot.apply(face, message.values);
  } else {
    const callbacks = waiting.get(message.id);
    if (!("more" in message && message.more)) waiting.delete(message.id);
    if ("failure" in message) callbacks?.failure?.(message.failure);
    else callbacks?.success?.(message.value);
  }
}

/** Offers a local file as a download, in place of the application that a phone would open it with. */
function offer(address: string): void {
  const link = document.createElement("a");
  link.href = address;
  link.download = "";
  link.click();
}

/** A host that was started anew knows nothing of this page: as soon as it answers, the page starts anew too. */
socket.addEventListener("close", function retry() {
  setTimeout(() => fetch(location.href).then(() => location.reload(), retry), 500);
});

const raiseReady = readiness(document);
socket.addEventListener("open", () => {
  for (const message of unsent.splice(0)) socket.send(message);
  raiseReady();
});

const isTablet = folder === "/tablet";
const isInBrowser = /[?&]platform=webkit/i.test(location.search);
if (!isInBrowser && !/Android|iPhone|iPad/.test(navigator.userAgent)) pretend(isTablet);

if (pageName === "Shell") {
  document.addEventListener("DOMContentLoaded", () => showShell(isTablet));
  const look = () => showReach(navigator.onLine && socket.readyState <= WebSocket.OPEN);
  for (const name of ["online", "offline"]) addEventListener(name, look);
  socket.addEventListener("close", look);
} else if (parent !== window && !isInBrowser) leaveNoSteps();

Object.assign(globalThis, { QVHost: { call } }, hostObjects(call, fetch.bind(globalThis)));

/**
 * Sets what whoever ships the client sets: the device's own server stands in the field for the server's address, and is the
 * one for a look around.
 */
document.addEventListener("DOMContentLoaded", async () => {
  const { Quovane } = globalThis as { Quovane?: SignInSettings };
  if (pageName !== "LoginPage" || !Quovane) return;
  // Phone and tablet belong to one company.
  const Url = new URL(isTablet ? "../phone/server/" : "server/", location.href).href;
  Object.assign(Quovane.controller.LoginPage.prototype, { defaultServerUrl: Url });
  const users = await use("demoUsers");
  for (const site of Quovane.util.Model.getClass("SysDemoSite").Store.getRange()) {
    for (const [name, value] of Object.entries({ Url, ...users[site.getId()] })) site.set(name, value);
  }
});

interface DemoSite {
  getId(): string;
  set(name: string, value: unknown): void;
}

interface SignInSettings {
  controller: { LoginPage: { prototype: object } };
  util: { Model: { getClass(name: string): { Store: { getRange(): DemoSite[] } } } };
}
