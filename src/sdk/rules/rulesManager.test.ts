/*
 * Checks how the rules manager queues requests, follows up the changes that rules make, and gets
 * over rules that fail, hang or are stopped. `start` sets up a fresh manager for Order and notes
 * events and answers in one array, so one comparison covers their order too. Rules report at once
 * through `succeed`, or leave their `success` in a variable that the test calls when the run shall
 * end.
 */
import { expect, test, vi } from "vitest";
import { logger } from "#core/log/logger";
import { currentUserInfo } from "#core/user/currentUserInfo";
import { ColumnTypes } from "#core/vocabulary/enums";
import type { BaseModel } from "#data/models/baseModel";
import { findHold } from "#data/models/holds";
import { defineModel } from "#data/models/modelFactory";
import { endSilently } from "#toolkit/answer";
import { settled, TestClock } from "../../../tests/clock";
import type { RuleAnswers } from "./baseRule";
import { CustomRule } from "./customRule";
import { BusinessRulesManager } from "./rulesManager";
import { type BusinessRuleEvent, BusinessRuleEvents } from "./vocabulary";

const { Save, ValueChanged } = BusinessRuleEvents;
const columns = ["Id", "Name", "Price", "Amount", "Total"].map((name) => ({ name, columnType: ColumnTypes.string }));
const Order = defineModel({ name: "Order", primaryDisplayColumnName: "Name", columns });
const Line = defineModel({ name: "Line", primaryDisplayColumnName: "Name", columns });
const order = (Name: string) => Order.create({ Name }) as BaseModel;

type Work = (record: BaseModel, answers: RuleAnswers) => unknown;
/**
 * Reports no result, which the manager passes on as `true`; only an explicit `false` makes a
 * request invalid.
 */
const succeed: Work = (_, { success, scope }) => success?.call(scope);

/**
 * The trigger columns count only where a request names a column, so a Save request without one
 * takes the rule whatever they are.
 */
function rule(name: string, executeFn: Work, triggeredByColumns = ["Name"], events: BusinessRuleEvent[] = [Save]) {
  const work = (record: BaseModel, _rule: unknown, _column: unknown, _data: object, answers: RuleAnswers) =>
    executeFn(record, answers);
  return CustomRule.create({ name, triggeredByColumns, events, executeFn: work });
}

/** A manager whose events, and answers to `ask`, are noted in one list. */
function start(...rules: CustomRule[]) {
  const heard: unknown[] = [];
  const manager = BusinessRulesManager.create();
  manager.add(Order, rules);
  manager.on("ruleexecuted", (record, { name }, result) => void heard.push([record.get("Name"), name, result]));
  manager.on("columnvaluechanged", (_, column, from, to) => void heard.push([column, from, to]));
  manager.on("failure", (_, { name }, exception) => void heard.push([name, "failed", exception.getMessage()]));
  const ask = (name: string, records: BaseModel[], event: BusinessRuleEvent = Save, columnName?: string) =>
    manager.executeRules({
      ...{ records, event, columnName: columnName ?? null },
      success: (isValid) => heard.push([name, isValid]),
      cancelled: () => heard.push([name, "dropped"]),
    });
  // `splice` empties the array in place, so listeners and callbacks go on writing to the same one.
  return { manager, ask, heard, take: () => heard.splice(0) };
}

test("the rules of each record run in their order, one request after the other", async () => {
  let report = () => {};
  const slow = rule("slow", (_, { success, scope }) => {
    // Set anew at each run: the first call below ends the run for a, the second the run for b.
    report = () => success?.call(scope);
  });
  const strict = rule("strict", (record, { success, scope }) => success?.call(scope, record.get("Name") !== "bad"));
  const { manager, ask, take } = start(
    slow,
    rule("skipped", succeed),
    rule("other", succeed, ["Price"], [ValueChanged]),
  );
  // A vetoed rule counts as done, but no `ruleexecuted` is told for it.
  manager.on("beforeruleexecute", (_, { name }) => name !== "skipped");
  manager.add(Line, [strict]);
  const line = (Name: string) => Line.create({ Name }) as BaseModel;
  ask("first", [order("a"), line("bad"), line("good")]);
  ask("second", [order("b")]);
  ask("nothing", []);
  // "other" is triggered by Price, not Name, so nothing has to run and the answer is true.
  ask("untriggered", [order("c")], ValueChanged, "Name");
  expect(take()).toEqual([]);
  report();
  expect(take()).toEqual([
    ["a", "slow", true],
    ["bad", "strict", false],
    ["good", "strict", true],
    ["first", false],
  ]);
  report();
  expect(take()).toEqual([
    ["b", "slow", true],
    ["second", true],
    ["nothing", true],
    ["untriggered", true],
  ]);
});

test("what a rule changes is settled before the answer", () => {
  const set =
    (column: string, value: string, options = {}): Work =>
    (record, answers) => {
      record.set(column, value, options);
      succeed(record, answers);
    };
  // Keeps the running rule out of the runs that its own change causes. Without it "total" would be
  // queued again by Total, as "amount" is by Amount.
  const itself = { stopSubsequentInvocationsOfThisRule: true };
  const { ask, take } = start(
    rule("price", set("Price", "5"), ["Name"], [ValueChanged]),
    rule("last", succeed, ["Name"], [ValueChanged]),
    rule("amount", set("Amount", "7"), ["Price", "Amount"], [ValueChanged]),
    rule("total", set("Total", "7", itself), ["Price", "Total"], [ValueChanged]),
  );
  ask("request", [order("a")], ValueChanged, "Name");
  const executed = (name: string) => ["a", name, true];
  // The request begins with price and last. Price = 5 appends amount and total behind them, and
  // Amount = 7 appends amount once more, which makes five runs. The fifth sets 7 over 7, which
  // raises no change, so the list ends.
  expect(take()).toEqual([
    ...[["Price", undefined, "5"], executed("price"), executed("last")],
    ...[["Amount", undefined, "7"], executed("amount"), ["Total", undefined, "7"], executed("total")],
    ...[executed("amount"), ["request", true]],
  ]);
});

test("rules that undo each other's changes come to an end", () => {
  const warn = vi.spyOn(logger, "warn").mockReturnValue(undefined);
  const turn: Work = (record, answers) => {
    record.set("Price", record.get("Price") === "1" ? "2" : "1", {});
    succeed(record, answers);
  };
  const { ask, heard } = start(rule("turn", turn, ["Price"], [ValueChanged]));
  ask("request", [order("a")], ValueChanged, "Price");
  // Each run changes Price and queues one more, until the list holds 1000. The change made by run
  // 1000 is refused with the one warning, and the request still ends as valid.
  expect(heard.at(-1)).toEqual(["request", true]);
  expect(warn).toHaveBeenCalledOnce();
  warn.mockRestore();
});

/**
 * The boolean says whether the manager tells `failure`; a cancelled or silent end drops the
 * request without that event.
 */
const ends: [string, Work, boolean][] = [
  ["fails", (_, { failure, scope }) => failure?.call(scope, { getMessage: () => "no" }), true],
  [
    "throws",
    () => {
      throw new Error("no");
    },
    true,
  ],
  [
    "throws later",
    async () => {
      await settled();
      throw new Error("no");
    },
    true,
  ],
  ["is cancelled", (_, { cancelled, scope }) => cancelled?.call(scope), false],
  [
    "ends silently",
    async () => {
      await settled();
      endSilently();
    },
    false,
  ],
];

test.each(ends)(
  "after a rule that %s the queue goes on, and a stop that waits is carried out",
  async (_, end, isFailure) => {
    const { manager, ask, heard, take } = start(
      rule("rule", (record, answers) => (record.get("Name") === "good" ? succeed : end)(record, answers)),
    );
    // The good record behind the bad one gets no turn, since the end of the rule drops the rest of
    // its request. The second request isn't touched.
    ask("first", [order("bad"), order("good")]);
    ask("second", [order("good")]);
    await expect.poll(() => heard.at(-1)).toEqual(["second", true]);
    const failure = isFailure ? [["rule", "failed", "no"]] : [];
    expect(take()).toEqual([["first", "dropped"], ...failure, ["good", "rule", true], ["second", true]]);

    ask("third", [order("bad")]);
    take();
    for (const name of ["one", "other"]) manager.stopExecutingRules({ callback: () => heard.push(name) });
    // After a rule that ended at once the manager is idle and carries out both stops immediately;
    // otherwise they wait for the report and are called in order. Only two entries are compared,
    // as the drop of "third" may follow them.
    await expect.poll(() => heard.slice(0, 2)).toEqual(["one", "other"]);
    take();
    ask("fourth", [order("good")]);
    expect(take()).toEqual([
      ["good", "rule", true],
      ["fourth", true],
    ]);
  },
);

test("a stop waits for the rule that runs, undoes what rules did and drops all requests", () => {
  let report = () => {};
  const slow = rule("slow", (_, { success, scope }) => {
    report = () => success?.call(scope);
  });
  const undone = vi.spyOn(slow, "destroy");
  const { manager, ask, take, heard } = start(slow);
  ask("first", [order("a")]);
  ask("second", [order("b")]);
  manager.stopExecutingRules({ callback: () => heard.push("stopped") });
  expect([take(), manager.stopExecuting, manager.rulesToExecute]).toEqual([[], true, 1]);
  report();
  // A run can report once; this second call changes nothing.
  report();
  expect(take()).toEqual(["stopped", ["first", "dropped"], ["second", "dropped"]]);
  // Has to be checked before the next stop, which calls `destroy` again.
  expect(undone).toHaveBeenCalledOnce();
  manager.stopExecutingRules({ callback: () => heard.push("stopped at once") });
  expect(take()).toEqual(["stopped at once"]);
});

test("who ends a rule that doesn't report ends what waits for it, and the next request is served", () => {
  let report: Work = () => {};
  const { ask, take } = start(rule("slow", (record, answers) => report(record, answers)));
  const record = order("a");
  ask("first", [record]);
  ask("second", [order("b")]);
  // Ending the hold empties the queue before it cancels the run, so "second" is dropped too and
  // isn't started with the rule that hangs.
  findHold(record)?.end();
  report = succeed;
  ask("third", [record]);
  expect([take(), findHold(record)]).toEqual([
    [
      ["first", "dropped"],
      ["second", "dropped"],
      ["a", "slow", true],
      ["third", true],
    ],
    undefined,
  ]);
});

test("developers hear of a rule that doesn't report", async () => {
  const clock = new TestClock();
  const restore = clock.install();
  const warn = vi.spyOn(logger, "warn").mockReturnValue(undefined);
  currentUserInfo.isDevMode = true;
  start(
    rule("quick", succeed),
    rule("mute", () => {}),
  ).ask("request", [order("a")]);
  await clock.advance(4999);
  expect(warn).not.toHaveBeenCalled();
  // Makes 14,999 ms in all: "mute" is told of at 5000 and not again, while the report of "quick"
  // cancelled its timer.
  await clock.advance(10_000);
  expect(warn.mock.calls).toEqual([
    ["Business rule 'mute' has been executing more than 5 sec. Check if callback function has been called."],
  ]);
  currentUserInfo.isDevMode = false;
  warn.mockRestore();
  restore();
});
