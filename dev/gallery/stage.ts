import { Component } from "../../src/screen/component";
import { viewport } from "../../src/screen/viewport";
import { Base } from "../../src/toolkit/classes/base";
import { classNameOf } from "../../src/toolkit/classes/registry";
import { environment, replaceEnvironment } from "../../src/toolkit/environment";
import { Evented } from "../../src/toolkit/events";
import { showGallery } from "./gallery";

/** All components that are still to be destroyed. */
const made = new Set<Component>();
const { construct, destroy } = Component.prototype;
Component.prototype.construct = function (config) {
  made.add(this);
  construct.call(this, config);
};
Component.prototype.destroy = function () {
  made.delete(this);
  destroy.call(this);
};

/** Each kind counts for itself. */
type Awaited = "timer" | "frame" | "idle";
/** What the client waits for, by kind and number, each with the place in its code that asked for it. */
const awaited = new Map<string, string>();

/** In milliseconds: who waits so long follows the time, or has patience with others. */
const longWait = 15_000;

function noting<A extends unknown[]>(
  kind: Awaited,
  start: (work: (...args: A) => void, milliseconds: number) => unknown,
) {
  return (work: (...args: A) => void, milliseconds = 0) => {
    if (milliseconds >= longWait) return start(work, milliseconds);
    const number = start((...args) => {
      awaited.delete(`${kind} ${number}`);
      work(...args);
    }, milliseconds);
    awaited.set(`${kind} ${number}`, new Error("awaited").stack ?? "");
    return number;
  };
}

function forgetting(kind: Awaited, end: (number: unknown) => void) {
  return (number: unknown) => {
    awaited.delete(`${kind} ${number}`);
    end(number);
  };
}

const real = environment;
replaceEnvironment({
  setTimeout: noting("timer", real.setTimeout),
  clearTimeout: forgetting("timer", real.clearTimeout),
  requestFrame: noting<[time: number]>("frame", real.requestFrame),
  cancelFrame: forgetting("frame", real.cancelFrame),
  requestIdle: noting("idle", real.requestIdle),
  cancelIdle: forgetting("idle", real.cancelIdle),
});

/** How things stood before a test. */
let before = new Map<string, unknown>();
let heard = new Map<string, number>();

/** What goes on by itself and will end: timers, frames, animations. */
function findUnderWay(): string[] {
  const animations = document.getAnimations().filter(({ effect }) => effect?.getComputedTiming().endTime !== Infinity);
  return [...awaited.values(), ...animations.map(({ playState }) => `animation ${playState}`)];
}

/** Resolves when what was laid out has been told and nothing goes on any more. */
async function settle(): Promise<void> {
  do await new Promise((done) => requestAnimationFrame(() => setTimeout(done)));
  while (findUnderWay().length > 0);
}

/** What is published, by name: classes and objects, with their operations and settings, which scripts can replace. */
function readGlobals(): Map<string, unknown> {
  const found = new Map<string, unknown>();
  const seen = new Set<object>();
  const read = (holder: object, path: string) => {
    if (seen.has(holder)) return;
    seen.add(holder);
    for (const [key, { value, get }] of Object.entries(Object.getOwnPropertyDescriptors(holder))) {
      if (/^[_$]|^constructor$/.test(key)) continue;
      const name = `${path}.${key}`;
      found.set(name, value ?? get);
      if (value?.prototype instanceof Base) read(value.prototype, `${name}.prototype`);
      if (value?.prototype instanceof Base || value instanceof Base || value?.constructor === Object) read(value, name);
    }
  };
  for (const [name, value] of Object.entries(globalThis)) if (/^(Quovane|QV)/.test(name)) read(value, name);
  read(navigator, "navigator");
  return found;
}

/** How many listeners the published objects have, by object and event; those of destroyed objects go by themselves. */
function countListeners(): Map<string, number> {
  const counts = new Map<string, number>();
  for (const [name, value] of readGlobals()) {
    if (!(value instanceof Evented)) continue;
    const { $listeners } = value as unknown as { $listeners: Map<string, { scope: Base | null }[]> | null };
    for (const [event, listeners] of $listeners ?? [])
      counts.set(`${name} raises ${event}`, listeners.filter(({ scope }) => !scope?.isDestroyed).length);
  }
  return counts;
}

/** Destroys what no other component holds, and answers what its owners forgot of all that was on the page. */
function empty(): string[] {
  viewport.setMasked(false);
  const holders = new Set([...made, viewport].map(({ element }) => element.dom));
  const isHeld = ({ parent, element }: Component) => {
    if (parent) return parent !== viewport;
    for (let at = element.dom.parentElement; at; at = at.parentElement) if (holders.has(at)) return true;
    return false;
  };
  for (const component of made) if (!isHeld(component)) component.destroy();

  const left = [...made].map((component) => classNameOf(component));
  for (const [name, count] of countListeners()) if (count > (heard.get(name) ?? 0)) left.push(name);
  const own: Element[] = [viewport.element.dom, viewport.innerElement.dom];
  for (const element of document.querySelectorAll(".x-viewport *, body > [class^=x-], [inert]"))
    if (!own.includes(element)) left.push(element.outerHTML);
  made.clear();
  document.body.replaceChildren();
  for (const { name } of [...document.body.attributes]) document.body.removeAttribute(name);
  return left;
}

/** Lets one page serve many tests. */
const stage = {
  show: showGallery,
  empty,
  findUnderWay,
  settle,
  noteGlobals(): void {
    before = readGlobals();
    heard = countListeners();
  },
  /** Whether something was replaced for good since `noteGlobals`. */
  hasChanged(): boolean {
    return [...readGlobals()].some(([name, value]) => typeof value !== "object" && !Object.is(value, before.get(name)));
  },
};
export type Stage = typeof stage;
Object.assign(globalThis, { stage });
