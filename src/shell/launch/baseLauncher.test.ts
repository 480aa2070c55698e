import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { analyticsLogger } from "#core/log/analyticsLogger";
import { applicationUtils } from "#data/application/applicationUtils";
import { DBEngine } from "#database/engine/dbEngine";
import { revisionManager } from "#structure/revision/revisionManager";
import type { Answers } from "#toolkit/answer";
import { TestClock } from "../../../tests/clock";
import { BaseLauncher, type Next } from "./baseLauncher";

let told: unknown[];
const tell = (event: unknown) => void told.push(event);

class PageLauncher extends BaseLauncher {
  static override handleException(exception: unknown): void {
    tell(exception);
  }
  static override onRevisionReverted(isSuccess: boolean): void {
    tell(["reverted", isSuccess, this === PageLauncher]);
  }
  static first(next: Next): void {
    tell(["first", this === PageLauncher]);
    // As scripts do it, which give any scope.
    next.call({});
  }
  static second(next: Next): void {
    tell(["second", this === PageLauncher]);
    if (this.goesOn) next();
  }
  static goesOn = true;
  static override launchApplication(): void {
    this.runSteps(["subscribeApplicationEvents", "first", "second", "loadSysSettings", "first"]);
  }
}

const clock = new TestClock();
let takeOff: () => void;
beforeEach(() => {
  told = [];
  takeOff = clock.install();
});
afterEach(() => {
  takeOff();
  vi.restoreAllMocks();
  revisionManager.clearListeners();
});

test("steps follow one another on the launcher; settings that can't be read are passed over, and a step may end all", () => {
  vi.spyOn(applicationUtils, "loadSysSettings").mockImplementation(({ failure }) => failure?.("unreadable"));
  PageLauncher.launchApplication();
  revisionManager.fire("revisionreverted", false);
  PageLauncher.goesOn = false;
  PageLauncher.launchApplication();
  const start = [
    ["first", true],
    ["second", true],
  ];
  expect(told).toEqual([...start, ["first", true], ["reverted", false, true], ...start]);
});

test.each([
  { opens: ["locked", "open"], outcome: ["open"] },
  { opens: ["locked", "broken"], outcome: ["analytics: broken", "broken"] },
  { opens: ["open"], outcome: ["open"] },
])("the database that is $opens", async ({ opens, outcome }) => {
  const ways = [...opens];
  vi.spyOn(analyticsLogger, "logException").mockImplementation((_level, exception) => tell(`analytics: ${exception}`));
  vi.spyOn(DBEngine, "closeDatabase").mockImplementation((config) => config?.success?.());
  vi.spyOn(DBEngine, "openDatabase").mockImplementation(({ success, failure }: Answers<[any]>) => {
    const way = ways.shift();
    if (way === "open") success?.({});
    else failure?.(way);
  });
  PageLauncher.openDatabase(() => tell("open"));
  await clock.advance(99);
  expect(ways).toEqual(opens.slice(1));
  await clock.advance(1);
  expect([ways, told]).toEqual([[], outcome]);
});
