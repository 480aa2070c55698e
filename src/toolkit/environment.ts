import { loadScript, reportError, runScript, type Thrown } from "./pageScripts";

/** A call of the phone's native shell: either callback may be absent; answers come later, never within the call. */
export type HostCall = (
  success: ((value?: unknown) => void) | null | undefined,
  failure: ((value: unknown) => void) | null | undefined,
  service: string,
  action: string,
  args: readonly unknown[],
) => void;

/** A window that this page has opened, and may look at. */
export interface OpenedWindow {
  /** Empty once it is closed, and while it shows a page of another origin. */
  readonly address: string;
  readonly isClosed: boolean;
  close(): void;
}

/** All that the client takes from outside. Tests replace it to own the clock, chance, the device and the network. */
export interface Environment {
  now(): number;
  setTimeout(work: () => void, milliseconds: number): unknown;
  clearTimeout(timer: unknown): void;
  requestFrame(work: (time: number) => void): unknown;
  cancelFrame(frame: unknown): void;
  /** Runs work between frames, when nothing else waits. */
  requestIdle(work: () => void): unknown;
  cancelIdle(idle: unknown): void;
  /** Fills the list with random bytes. */
  randomBytes(bytes: Uint8Array): Uint8Array;
  /** The language that the browser prefers, such as "en-GB". */
  readonly locale: string;
  /** The language in which the page's texts are written; browsers choose fonts, hyphens and voices by it. */
  pageLanguage: string;
  readonly userAgent: string;
  /** The address of the page, with its query and fragment. */
  readonly address: string;
  /** The page's cookies as far as scripts see them, in one text; what is assigned sets a single one. */
  cookies: string;
  /** Keeps texts until the application is closed, also while its pages are loaded anew. There is none outside a browser. */
  readonly sessionStorage: Pick<Storage, "getItem" | "setItem"> | undefined;
  /** Replaces the fragment of the page's address, which adds an entry to the browser's history. */
  setFragment(fragment: string): void;
  /** Leaves the page for another address, or loads it again: either ends this script context. */
  leaveFor(address: string): void;
  reload(): void;
  /** Opens an address in a window of its own, which can't reach this one. */
  openWindow(address: string): void;
  /** Opens a window under a name, or shows the address in the one that has it; without an address that stays as it is. */
  openNamedWindow(name: string, address: string): OpenedWindow;
  /** Posts an empty form whose answer is shown in the window of that name. */
  postForm(address: string, windowName: string): void;
  /** Whether the browser takes itself to be connected. */
  readonly isOnline: boolean;
  callHost: HostCall;
  /** Reads once where the device is; a refusal has the browser's `code` and `message`. */
  readPosition(options: { enableHighAccuracy: boolean; timeout: number }): Promise<GeolocationCoordinates>;
  /** Raises the device's events: "deviceready", "pause", "resume", "online", "offline", "backbutton". */
  readonly deviceEvents: EventTarget;
  /** Raises the window's events: "hashchange", "native.keyboardshow", "native.keyboardhide". */
  readonly windowEvents: EventTarget;
  fetch(address: string, request?: RequestInit): Promise<Response>;
  /**
   * Fetches a script and runs it in the page's global scope, after all that were asked for before it. Answers what it threw,
   * if it did; it is an error when there is no such script. For one that is `unordered` no other waits.
   */
  loadScript(address: string, unordered?: boolean): Promise<Thrown | undefined>;
  /** Runs a text in the page's global scope, at once; answers what it threw. */
  runScript(text: string): Thrown | undefined;
  /** Passes on an error that nobody handles, as if it had been thrown at the top. */
  reportUncaught(error: unknown): void;
}

type Globals = {
  document?: EventTarget & { cookie: string; documentElement: { lang: string } };
  navigator?: { language?: string; userAgent?: string; onLine?: boolean; geolocation?: Geolocation };
  sessionStorage?: Storage;
  location?: { href: string; hash: string; reload(): void };
  open?: (address: string, target: string, features?: string) => Window | null;
  requestAnimationFrame?: (work: (time: number) => void) => number;
  cancelAnimationFrame?: (frame: number) => void;
  /** Missing on iOS. */
  requestIdleCallback?: (work: () => void) => number;
  cancelIdleCallback?: (idle: number) => void;
  reportError?: (error: unknown) => void;
  QVHost?: { call: HostCall };
  /** Set before the client's script is loaded, it replaces parts of the environment from the start. */
  QVEnvironment?: Partial<Environment>;
};
const globals = globalThis as Globals;

const platform: Environment = {
  now: () => Date.now(),
  setTimeout: (work, milliseconds) => setTimeout(work, milliseconds),
  clearTimeout: (timer) => clearTimeout(timer as number),
  requestFrame: (work) => globals.requestAnimationFrame?.(work) ?? setTimeout(() => work(performance.now()), 16),
  cancelFrame: (frame) => (globals.cancelAnimationFrame ?? clearTimeout)(frame as number),
  requestIdle: (work) => globals.requestIdleCallback?.(work) ?? setTimeout(work),
  cancelIdle: (idle) => (globals.cancelIdleCallback ?? clearTimeout)(idle as number),
  randomBytes: (bytes) => crypto.getRandomValues(bytes as Uint8Array<ArrayBuffer>),
  get locale() {
    return globals.navigator?.language ?? "en-GB";
  },
  get pageLanguage() {
    return globals.document?.documentElement.lang ?? "";
  },
  set pageLanguage(language) {
    if (globals.document) globals.document.documentElement.lang = language;
  },
  get userAgent() {
    return globals.navigator?.userAgent ?? "";
  },
  get address() {
    return globals.location?.href ?? "http://localhost/";
  },
  get cookies() {
    return globals.document?.cookie ?? "";
  },
  set cookies(cookie) {
    if (globals.document) globals.document.cookie = cookie;
  },
  get sessionStorage() {
    return globals.sessionStorage;
  },
  setFragment: (fragment) => {
    if (globals.location) globals.location.hash = fragment;
  },
  leaveFor: (address) => {
    const { location } = globals;
    if (!location) return;
    location.href = address;
    // A page stays where it is when its new address differs in the fragment alone.
    if (location.href === new URL(address, location.href).href) location.reload();
  },
  reload: () => globals.location?.reload(),
  openWindow: (address) => {
    globals.open?.(address, "_blank", "noopener");
  },
  openNamedWindow: (name, address) => {
    // A browser may refuse to open one.
    const opened = globals.open?.(address, name);
    return {
      get address() {
        try {
          return opened?.closed === false ? opened.location.href : "";
        } catch {
          return "";
        }
      },
      get isClosed() {
        return opened?.closed !== false;
      },
      close: () => opened?.close(),
    };
  },
  postForm: (action, target) => {
    const form = Object.assign(document.createElement("form"), { method: "POST", action, target });
    document.body.append(form);
    form.submit();
    form.remove();
  },
  get isOnline() {
    return globals.navigator?.onLine ?? true;
  },
  callHost: (success, failure, service, action, args) => {
    if (globals.QVHost) globals.QVHost.call(success, failure, service, action, args);
    else if (failure) queueMicrotask(() => failure(`No device host answers ${service}.${action}`));
  },
  readPosition: (options) =>
    new Promise((resolve, reject) => {
      const geolocation = globals.navigator?.geolocation;
      if (geolocation) geolocation.getCurrentPosition(({ coords }) => resolve(coords), reject, options);
      else reject({ code: 2 });
    }),
  deviceEvents: globals.document ?? new EventTarget(),
  windowEvents: globals.document ? (globalThis as unknown as EventTarget) : new EventTarget(),
  fetch: (address, request) => fetch(address, request),
  loadScript,
  runScript,
  reportUncaught: (error) => {
    if (globals.reportError) reportError(globals.reportError, error);
    else
      setTimeout(() => {
        throw error;
      });
  },
};

/** The environment in use: read it at the moment of use, never keep one of its functions. */
export let environment: Environment = withParts(platform, globals.QVEnvironment ?? {});

function withParts(earlier: Environment, parts: Partial<Environment>): Environment {
  return Object.create(earlier, Object.getOwnPropertyDescriptors(parts)) as Environment;
}

/** Replaces parts of the environment; answers a function that puts the earlier one back. */
export function replaceEnvironment(parts: Partial<Environment>): () => void {
  const earlier = environment;
  environment = withParts(earlier, parts);
  return () => {
    environment = earlier;
  };
}
