/*
 * Uses the schedule of activities as a user does, with real touches, and compares what it shows
 * with the stored records. Small helpers evaluate source text on the page: `slot` turns an hour
 * into a point to touch, and `look` reads the number of days and the times of the test's own
 * activity. Because pages slide and the schedule loads late, the tests let things come to rest
 * before they touch and poll for whatever follows. Each test opens a phone of its own, which is
 * closed after it.
 */
import type { Page } from "playwright-core";
import { afterEach, expect, test } from "vitest";
import { Phone } from "./phone";
import { openSignedIn } from "./signedIn";
import { drag, tapAt } from "./touch";
import { arrive, button, choose, control, rest } from "./user";

let phone: Phone;
afterEach(() => phone.close());

const title = "Made with a finger";
/**
 * Source text, not a value: it is put into the expressions for the page, so the schedule is looked
 * up anew each time.
 */
const schedule = 'Quovane.ComponentRegistry.get("ActivityGridPage").getSchedule()';
/** Where an hour of today stands on the page. */
const slot = (page: Page, hour: number): Promise<[number, number]> =>
  page.evaluate(`(() => { const schedule = ${schedule}; const { left, top, columnWidth } = schedule.getRects();
    return [left + (schedule.getDayListIndex(new Date()) + 0.5) * columnWidth, top + ${hour} * 50 + 12]; })()`);
/** How many days are seen, and the times of the item. */
const look = (page: Page): Promise<[days: number, times: string | undefined]> =>
  page.evaluate(`(() => { const item = [...${schedule}.items.values()].find((item) => item.getTitle() === "${title}");
    return [${schedule}.getVisibleDaysCount(), item?.element.dom.getAttribute("time")]; })()`);
const isOpen = (page: Page) => page.locator('[data-item-marker="edit"]').filter({ visible: true }).waitFor();
/** What slides can't be touched in its place. */
const standStill = async (page: Page, pages = 1) => {
  // `pages` is 2 where the schedule and a preview stand side by side.
  await arrive(page, pages);
  await rest(page);
};
const goBack = async (page: Page) => {
  // Going back in the middle of a movement is avoided: the page has to be at rest first.
  await rest(page);
  await page.evaluate("Quovane.Router.back()");
  await page.locator(".x-schedule").waitFor();
  await standStill(page);
};

test.each([
  { size: "phone", mode: "offline", days: 1 },
  { size: "tablet", mode: "online", days: 7 },
] as const)(
  "a user plans on a $size that works $mode",
  async ({ size, mode, days }) => {
    phone = new Phone({ size });
    const page = await openSignedIn(phone, mode);
    // As long as the server answers, the schedule doesn't look as if there were nothing to do.
    if (mode === "online") await control(page, "rule", { match: { path: "$batch" }, do: { hold: "lookups" } });
    await choose(page, "Activity");
    await page.locator(".x-schedule").waitFor();
    await standStill(page);
    if (mode === "online") {
      const mask = page.locator(".x-mask").filter({ visible: true });
      // Only once the request is known to be held does the count of masks say something about the
      // time of waiting.
      await control(page, "held", { name: "lookups" });
      expect(await mask.count()).toBe(1);
      await control(page, "release", { name: "lookups" });
      await expect.poll(() => mask.count()).toBe(0);
    }

    await expect.poll(() => page.evaluate(`${schedule}.getStore().isLoaded()`)).toBe(true);

    // A new activity begins where the finger has rested.
    await page.evaluate(`${schedule}.scrollToDate(new Date(2027, 0, 1, 19))`);
    // Measured after the scrolling, which shifts the places. An hour is 50 pixels high and 12 more
    // lead into its first half: 21 o'clock lies 1062 pixels below the top of the schedule.
    const [x, y] = await slot(page, 21);
    const session = await page.context().newCDPSession(page);
    // The finger goes down and stays. It is lifted only when the new page has appeared, so it is
    // the resting and not a tap that creates the activity.
    await session.send("Input.dispatchTouchEvent", { type: "touchStart", touchPoints: [{ x, y }] });
    await button(page, "Save").waitFor();
    await session.send("Input.dispatchTouchEvent", { type: "touchEnd", touchPoints: [] });
    if (size === "phone") await arrive(page);
    await page.locator(".x-edit-page textarea").first().fill(title);
    await button(page, "Save").tap();
    await isOpen(page);
    await goBack(page);
    // The phone shows 1 day and the tablet 7. No time was entered: the start comes from the place
    // of the finger, and the length is half an hour.
    await expect.poll(() => look(page)).toEqual([days, "21:00-21:30"]);

    // The first tap marks it: then it can be moved.
    await tapAt(page, ...(await slot(page, 21)));
    await page.locator(".x-editable").waitFor();
    const move = async (from: number, to: number) => {
      // Of the target only the height is used. The finger keeps its x, so the activity changes its
      // hour but not its day.
      const [[x, y], [, end]] = [await slot(page, from), await slot(page, to)];
      // By way of the middle, and with the end given twice: from 21 to 20 the points lie 0, 25, 50
      // and 50 pixels above the start.
      await drag(page, [x, y], [x, (y + end) / 2], [x, end], [x, end]);
    };
    await move(21, 20);
    const readHour = () =>
      page.evaluate(async (value) => {
        // This function runs on the page and can't see the constants of the test, so the title is
        // handed over as an argument.
        const { Quovane } = globalThis as any;
        const filters = Quovane.Filter.create({ property: "Title", value });
        // Loaded afresh rather than taken from the schedule, so it shows that the move was saved
        // and not only drawn.
        const [record] = await Quovane.DataUtils.load({ modelName: "Activity", columns: ["StartDate"], filters });
        return record.get("StartDate").getHours();
      }, title);
    await expect.poll(readHour).toBe(20);

    // What belongs on the server goes back without a connection.
    if (mode === "online") {
      await phone.control("connection", "none");
      await move(20, 21);
      await button(page, "OK").tap();
      // Unseen, the veil of the message stays a moment longer.
      await expect.poll(() => page.locator(".x-veil:not([hidden])").count()).toBe(0);
      // The move to 21 could not be saved, so the activity stands at 20 again.
      expect(await look(page)).toEqual([days, "20:00-20:30"]);
      // The steps that follow need the server again.
      await phone.control("connection", "wifi");
    }

    // The next tap opens it. Beside it a tablet has room for one day.
    await tapAt(page, ...(await slot(page, 20)));
    await isOpen(page);
    // The preview takes its room from the schedule, which goes from 7 days to 1.
    if (size === "tablet") await expect.poll(() => look(page)).toEqual([1, "20:00-20:30"]);
    await goBack(page);

    // The list is one tap away, and stays.
    await button(page, "List").tap();
    await page.locator(".x-list-title").first().waitFor();
    // The start forgets what was only in memory. That the button "Schedule" is there afterwards
    // shows that the list was opened again.
    await page.reload();
    await choose(page, "Activity");
    await button(page, "Schedule").tap();
    await page.locator(".x-schedule").waitFor();

    // Of a month there is room for a part: the one with today.
    await button(page, "Later").tap();
    // "Later" has led away from today, so that today is seen again below is the work of the chosen
    // period.
    await button(page, "Period").tap();
    await page.getByRole("dialog").getByText("Current Month").tap();
    // `setHours(24)` is the midnight after the due day, so that day counts in full: due on the
    // 14th means until the 15th at 0:00.
    const isTodaySeen = `(({ start, due }) => start <= Date.now() && Date.now() < new Date(due).setHours(24))(${schedule}.getPeriod())`;
    await expect.poll(() => page.evaluate(isTodaySeen)).toBe(true);
    await rest(page);

    // What the button adds belongs to the days that are seen.
    const first = await page.evaluate(`(() => {
      const { add } = Quovane.util.Date;
      Quovane.ComponentRegistry.get("ActivityGridPage").fire("daychosen", add(new Date(), "day", 40));
      return ${schedule}.getPeriod().start.toDateString(); })()`);
    // The schedule now stands about 40 days ahead, so a start of today would be told apart from
    // one within the days seen.
    await button(page, "Add").tap();
    await button(page, "Save").waitFor();
    // The controller may have no record or start yet. Then this yields undefined, and the poll
    // goes on.
    const readStart = () =>
      page.evaluate("Quovane.PageNavigator.getLastPageController().record?.get('StartDate')?.toDateString()");
    await expect.poll(readStart).toBe(first);
    expect(phone.errors).toEqual([]);
  },
  240_000,
);

test("on a tablet a new activity is in sight beside its page, and its day also after a look at the list", async () => {
  phone = new Phone({ size: "tablet" });
  const page = await openSignedIn(phone, "offline");
  await choose(page, "Activity");
  await page.locator(".x-schedule").waitFor();
  await standStill(page);
  // Text again, evaluated at each use, so that it gives the day shown at that moment.
  const day = `${schedule}.getPeriod().start.toDateString()`;
  // Today would be shown anyway.
  const other = await page.evaluate(`(() => { const { start } = ${schedule}.getPeriod();
    const StartDate = new Date(start);
    StartDate.setHours(21);
    if (new Date().getDay() === start.getDay()) StartDate.setDate(StartDate.getDate() + 1);
    const DueDate = new Date(+StartDate + 1_800_000);
    ${schedule}.fire("createrecordwithvalues", ${schedule}, { StartDate, DueDate });
    return StartDate.toDateString(); })()`);
  await button(page, "Save").waitFor();
  // The new day was the first of the period, or the second if the first is today's weekday: with a
  // week from Monday it is Monday, but on a Monday it is Tuesday.
  await expect.poll(() => page.evaluate(day)).toBe(other);
  await page.locator(".x-edit-page textarea").first().fill(title);
  // Another one takes its place only if the user wants that.
  await page.evaluate(`(() => { const [record] = ${schedule}.getStore().getRange();
    ${schedule}.fire("itemtap", ${schedule}, null, ${schedule}.getItemByRecord(record), record, { stop() {} }); })()`);
  // With "No" the unsaved activity keeps its page, so the "Save" that follows still belongs to it.
  await button(page, "No").tap();
  await button(page, "Save").tap();
  await isOpen(page);
  await expect.poll(() => look(page)).toEqual([1, "21:00-21:30"]);
  const isSeen = async () => {
    // An item that isn't drawn has no box. It then counts as y = 0, which is out of sight.
    const { y = 0 } = (await page.locator(".x-schedule-item", { hasText: title }).boundingBox()) ?? {};
    // 21 o'clock lies 1050 pixels below the start of the day, so the item gets into this range
    // only if the schedule has scrolled to it.
    return y > 100 && y < 700;
  };
  await expect.poll(isSeen).toBe(true);
  expect(await page.evaluate(day)).toBe(other);
  await button(page, "List").tap();
  await button(page, "Schedule").tap();
  await expect.poll(isSeen).toBe(true);
  // Coming back from the list must not lead to today.
  expect(await page.evaluate(day)).toBe(other);
});

test("an activity that others have moved stands where its page says", async () => {
  phone = new Phone({ size: "tablet" });
  const page = await openSignedIn(phone, "online");
  await choose(page, "Activity");
  await page.locator(".x-schedule").waitFor();
  // Used twice, as opening a preview makes the schedule load again.
  const isRead = () => expect.poll(() => page.evaluate(`${schedule}.getStore().isLoaded()`)).toBe(true);
  await isRead();
  const open = (id: string) =>
    page.evaluate(`Quovane.util.openPreviewPage("Activity", { recordId: "${id}", isStartRecord: true })`);
  // Activities over several days are left out: the test compares a start and an end within one
  // day.
  const items = `[...${schedule}.items.values()].filter((item) => !item.getIsMultiDay())`;
  // Any activity will do here. It is opened first so that the schedule already has its narrow form
  // when the one to be moved is picked.
  await open(await page.evaluate(`${items}[0].recordId`));
  await isOpen(page);
  await standStill(page, 2);
  // The schedule has become narrower, and reads other days.
  await isRead();
  const [moved, day] = await page.evaluate<[string, string]>(
    `(({ recordId, startDate }) => [recordId, startDate.toISOString().slice(0, 10)])(${items}.at(-1))`,
  );
  // Written in UTC and expected below as 18:00-18:45 unchanged, so the page has to work in a time
  // zone that agrees with UTC on that day.
  const values = { StartDate: `${day}T18:00:00.000Z`, DueDate: `${day}T18:45:00.000Z` };
  // Changed at the server, past the client: the schedule can learn of it only from what is read
  // for the page opened next.
  await control(page, "row", { model: "Activity", id: moved, values });
  await open(moved);
  await expect
    .poll(() => page.evaluate(`${schedule}.items.get("${moved}").element.dom.getAttribute("time")`))
    .toBe("18:00-18:45");
});

test("what the device keeps of an activity and its place among those of the server follow each other", async () => {
  phone = new Phone({ size: "tablet" });
  const page = await openSignedIn(phone, "hybrid");
  await choose(page, "Activity");
  await page.locator(".x-schedule").waitFor();
  await expect.poll(() => page.evaluate(`${schedule}.getStore().isLoaded()`)).toBe(true);
  // The server's answer to the move is held back, so that the preview opens while the new time is
  // still on its way.
  await control(page, "rule", { match: { method: "MERGE" }, do: { hold: "move" } });
  // `record` and `at` are assigned without a declaration and so become globals of the page, which
  // the later expressions use. `at(10)` is the record's own day at 10:00.
  await page.evaluate(`record = ${schedule}.getStore().getRange().find((record) => record.get("StartDate") > new Date());
    at = (hour) => new Date(new Date(record.get("StartDate")).setHours(hour, 0));
    Quovane.util.openPreviewPage("Activity", { recordId: record.getId(), isStartRecord: true });
    ${schedule}.doScheduleItemDateChange(record.getId(), at(10), at(11), ${schedule}.getItemByRecord(record));`);
  // The device is about to keep what was read before the server had the new time.
  await isOpen(page);
  await standStill(page, 2);
  // Let go only when the preview stands; the order of these two steps is what the test is about.
  await control(page, "release", { name: "move" });
  const start = page.locator(".x-preview-page").getByRole("combobox", { name: "Start" });
  await expect.poll(() => start.inputValue()).toMatch(/ 10:00$/);
  // The end is set first. The activity runs from 10 to 11, and a start of 12 would for a moment
  // lie after its end.
  await page.evaluate(`for (const [column, hour] of [["DueDate", 14], ["StartDate", 12]])
    Quovane.PageNavigator.getLastPageController().getFieldByColumnName(column).setValue(at(hour));`);
  // Looked up by id each time, as the schedule may replace records and items. While there is none,
  // the value is undefined and the poll goes on.
  const time = `${schedule}.getItemByRecord(${schedule}.getStore().getById(record.getId()))?.element.dom.getAttribute("time")`;
  await expect.poll(() => page.evaluate(time)).toBe("12:00-14:00");

  // Without a connection there is only that one, and the schedule says so.
  await phone.control("connection", "none");
  await choose(page, "Activity");
  await page.locator(".qv-absence").getByRole("button", { name: "Try again" }).waitFor();
  // The one activity that was opened has been kept on the device; the others were only read from
  // the server.
  expect(await page.evaluate(`${schedule}.getStore().getCount()`)).toBe(1);
  expect(phone.errors).toEqual([]);
}, 120_000);

test("a contact that is made for an activity belongs to its account, which stays", async () => {
  phone = new Phone();
  const page = await openSignedIn(phone, "online");
  await choose(page, "Activity");
  await page.locator(".x-schedule").waitFor();
  await standStill(page);
  await button(page, "Add").tap();
  await button(page, "Save").waitFor();
  await standStill(page);
  // Pages that lie beneath can have fields with the same label, so only visible ones count.
  const field = (name: string) => page.getByLabel(name).filter({ visible: true }).first();
  // The tap goes to the element around the input, not to the input itself.
  const pick = (name: string) => field(name).locator("..").tap();
  await pick("Account");
  // Counted from 0, so this is the third account of the list.
  await page.getByRole("dialog").locator(".x-list-title").nth(2).tap();
  await expect.poll(() => field("Account").inputValue()).not.toBe("");
  // Read once the field is filled; before that it would be an empty text, and the comparisons
  // below would mean nothing.
  const account = await field("Account").inputValue();
  await pick("Contact");
  await page.getByRole("dialog").getByText("Add", { exact: true }).tap();
  await field("Full name").waitFor();
  await standStill(page);
  // The page of the new contact has taken the account over from the activity.
  expect(await field("Account").inputValue()).toBe(account);
  await field("Full name").fill("Cy New");
  await field("Email").fill("cy@example.com");
  await button(page, "Save").tap();
  await field("Subject").waitFor();
  await standStill(page);
  await expect.poll(() => field("Contact").inputValue()).toBe("Cy New");
  // The rule that connects the two asks the server for the contact.
  await expect
    .poll(() => page.evaluate("Quovane.PageNavigator.getLastPageController().businessRulesManager.executionConfig"))
    .toBe(null);
  // Compared only after the rules have finished. Earlier, the account could still look right and
  // be changed a moment later.
  expect(await field("Account").inputValue()).toBe(account);

  // So does what is planned on the contact's own page.
  await field("Subject").fill(title);
  await button(page, "Save").tap();
  // The first tap leads from the saved activity to its contact, the second opens the activities of
  // that contact.
  for (const name of ["Cy New", "Activities"]) {
    await page.locator(".x-preview-page").getByText(name, { exact: true }).filter({ visible: true }).tap();
    await standStill(page);
  }
  await button(page, "Add").tap();
  // Nobody has picked an account on this page: it has to come from the contact.
  await expect.poll(() => field("Account").inputValue()).toBe(account);
}, 120_000);
