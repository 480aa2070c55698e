/*
 * Exercises the router and its managers by noting in `steps` which page handlers run and in what
 * order. Device and window events share one target, and a test clock is advanced to get past the
 * pauses between back presses. The mask and the application service are defined here, so that a
 * test can switch the busy state and count exits. Routes live in a static table, so they stay
 * known when a test hands another manager to `router.initialize`.
 */
import { afterEach, beforeEach, describe, expect, test } from "vitest";
import { define } from "#toolkit/classes/define";
import { replaceEnvironment } from "#toolkit/environment";
import { TestClock } from "../../../tests/clock";
import { router } from "./router";
import { BaseRouterManager, HybridRouterManager, WebKitRouterManager } from "./routerManager";

let steps: string[];
const clock = new TestClock();
const events = new EventTarget();
const mask = { masked: false };
let exits = 0;
define("Quovane.Mask", { singleton: true, isMasked: () => mask.masked });
define("Quovane.ApplicationUtils", { singleton: true, exitApplication: () => exits++ });

class Page {
  constructor(readonly name: string) {}
  load = (arg: unknown) => steps.push(`load ${this.name} ${JSON.stringify(arg)}`);
  reload = () => steps.push(`reload ${this.name}`);
  unload = () => steps.push(`unload ${this.name}`);
}
const [list, record, popup] = [new Page("list"), new Page("record"), new Page("popup")];
const handlers = { load: "load", reload: "reload", unload: "unload" };

let restore: () => void;
beforeEach(() => {
  steps = [];
  exits = 0;
  const clocked = clock.install();
  const device = replaceEnvironment({ deviceEvents: events, windowEvents: events, setFragment: () => {} });
  restore = () => {
    device();
    clocked();
  };
  // In the first test there is no manager yet, so the router keeps this route until `initialize`
  // passes it on; the popup's route goes straight to the manager.
  router.add("test page", { handlers });
  router.initialize(BaseRouterManager.create());
  router.add("test popup", { handlers, ignoreBackDefault: true });
});
afterEach(async () => {
  // Lets a pause of 500 ms that is still running end while the test clock is installed.
  await clock.advance(1000);
  restore();
});

/**
 * Forgets the steps of the opening, so a test sees just what its own calls cause.
 */
function open(...names: string[]) {
  const taken = { list, record, popup } as Record<string, Page>;
  for (const name of names) router.route(name === "popup" ? "test popup" : "test page", taken[name]!, [{ id: [name] }]);
  steps = [];
}

describe("taking a route", () => {
  test("an equal state is ignored: arguments by value, the scope by identity", () => {
    open("list");
    router.Manager?.route("test page", list, [{ id: ["list"] }], null);
    router.route("unknown", list, []);
    expect(steps).toEqual([]);
    router.route("test page", new Page("twin"), [{ id: ["list"] }]);
    expect(steps).toEqual(['load twin {"id":["list"]}']);
  });

  test("a popup is unloaded before the next page loads, and is no step of the way back", () => {
    open("list", "popup");
    // The popup's state ignores back, so `route` unloads and pops it before pushing the record.
    // The history is then list, record, and going back reloads the list.
    router.route("test page", record, [1]);
    router.back();
    expect(steps).toEqual(["unload popup", "load record 1", "unload record", "reload list"]);
  });

  test("offsets take states off first, and loading can be skipped", () => {
    open("list", "record");
    // Offset 2 takes off both states before the new one is pushed, which leaves a length of 1.
    router.route("test page", record, [2], { offset: 2, skipLoading: true });
    expect([steps, router.Manager?.history.getLength()]).toEqual([[], 1]);
    open("list", "record");
    // The older flag `true` becomes offset -1, which clears all three states present by then.
    router.route("test page", record, [3], true);
    expect([steps, router.Manager?.history.getLength()]).toEqual([["load record 3"], 1]);
  });
});

test("going back unloads the top and reloads what is below, but not below a popup; the last state stays", () => {
  open("list", "record", "popup");
  // Three states, four presses: the popup goes without a reload, the record goes and the list
  // reloads, and the last two find one state left and do nothing.
  for (let press = 0; press < 4; press++) router.back();
  expect(steps).toEqual(["unload popup", "unload record", "reload list"]);
});

test("back presses within 500 ms count once; one under the busy mask is dropped and starts no interval", async () => {
  const manager = HybridRouterManager.create();
  router.initialize(manager);
  events.dispatchEvent(new Event("deviceready"));
  const press = () => events.dispatchEvent(new Event("backbutton"));
  open("list", "record", "list", "record");
  mask.masked = true;
  press();
  mask.masked = false;
  // The masked press returned before starting the pause, so this one counts and takes the length
  // from 4 to 3; the next falls within its 500 ms.
  press();
  press();
  expect(manager.history.getLength()).toBe(3);
  await clock.advance(500);
  press();
  expect(manager.history.getLength()).toBe(2);

  router.lockBack(true);
  await clock.advance(500);
  // The lock stops the step back but not the pause that the press starts, hence the wait after
  // unlocking.
  press();
  router.back();
  expect(manager.history.getLength()).toBe(2);
  router.lockBack(false);
  await clock.advance(500);
  press();
  // One state is left now, so a press would end the application, but the pause of the press before
  // still holds it off.
  press();
  expect([manager.history.getLength(), exits]).toEqual([1, 0]);
  await clock.advance(500);
  press();
  expect(exits).toBe(1);
  manager.destroy();
});

test("whoever takes presses of the back button is asked first, and the second of a hasty finger reaches nobody else", async () => {
  const manager = HybridRouterManager.create();
  router.initialize(manager);
  events.dispatchEvent(new Event("deviceready"));
  const press = () => events.dispatchEvent(new Event("backbutton"));
  open("list");
  exits = 0;
  const taken: string[] = [];
  // `push` gives the new length, so both takers answer true. The one added last is asked first,
  // which is why `message` hears the press and `page` doesn't.
  const leaves = ["page", "message"].map((name) => router.takeBack(() => taken.push(name) > 0));
  // On the first page, too, where the application would end.
  press();
  press();
  await clock.advance(500);
  // With `message` gone, `leave` asks `page`, which takes it. Takers are shared by all managers,
  // so both have to be removed before the test ends.
  leaves.pop()?.();
  router.leave();
  await clock.advance(500);
  leaves.pop()?.();
  press();
  expect([taken, exits]).toEqual([["message", "page"], 1]);
  manager.destroy();
});

test("in a browser each route changes the fragment once, and the browser's back button goes back", () => {
  const manager = WebKitRouterManager.create();
  router.initialize(manager);
  const change = () => events.dispatchEvent(new Event("hashchange"));
  // Loading this page takes another route, so the inner entry is counted before the outer one.
  const opening = { load: () => router.route("test page", record, []) };
  router.route("test page", opening, []);
  const broken = { load: () => expect.fail("broken") };
  // The state is pushed before its handler throws, and the entry is added in `finally`, so the
  // failed route still counts: three states, three expected events.
  expect(() => router.route("test page", broken, [])).toThrow("broken");
  for (let event = 0; event < 3; event++) change();
  expect(manager.history.getLength()).toBe(3);
  // The three changes of the routes are used up, so this one is taken for the browser's back
  // button.
  change();
  expect(manager.history.getLength()).toBe(2);
  manager.destroy();
  expect(clock.pending).toBe(0);
});
