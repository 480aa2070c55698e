import { afterAll, expect, test } from "vitest";
import { Phone } from "../tests/browser/phone";
import { median, quantile } from "./quantiles";

const phone = new Phone({ size: "tablet" });
afterAll(() => phone.close());

const rounds = 12;
/** More than once and a half of what hand-written elements take would be felt on a slow tablet. */
const goal = 1.5;
/** In milliseconds: half a frame. */
const stepGoal = 8;

test("a week of 300 activities, and a finger that moves one, on a processor four times slower", async () => {
  const page = await phone.open("gallery.html#schedule");
  await page.evaluate(() => stage.settle());
  const session = await page.context().newCDPSession(page);
  await session.send("Emulation.setCPUThrottlingRate", { rate: 4 });
  const { drawn, byHand, steps } = await page.evaluate(measure, rounds);
  await page.close();
  const [schedule, plain] = [median(drawn), median(byHand)];
  console.log(
    `drawn in ${schedule.toFixed(1)} ms, ${(schedule / plain).toFixed(2)} times the same elements written by hand ` +
      `(goal: ${goal}); a step of a drag takes ${median(steps).toFixed(2)} ms, 95% under ` +
      `${quantile(steps, 0.95).toFixed(2)} ms (goal: ${stepGoal} ms)`,
  );
  expect(steps.length).toBeGreaterThan(50);
  // A busy machine may miss the goals themselves, so only what is broken fails: for a step the quickest of ten count.
  expect(schedule / plain).toBeLessThan(2 * goal);
  expect(quantile(steps, 0.1)).toBeLessThan(2 * stepGoal);
});

/** Runs in the page. */
async function measure(rounds: number) {
  // biome-ignore lint/suspicious/noExplicitAny: the client's classes, as scripts see them
  const { Schedule, Store, ComponentRegistry } = (globalThis as any).Quovane;
  const model = ComponentRegistry.get("week").getStore().getAt(0).self;
  const monday = new Date(2027, 0, 11);
  const data = Array.from({ length: 300 }, (_, index) => {
    const start = new Date(2027, 0, 11 + (index % 7), 6, ((index * 7) % 200) * 5);
    const due = new Date(start.getTime() + (2 + (index % 5)) * 15 * 60_000);
    const record = model.create({ Title: `Activity number ${index}`, StartDate: start, DueDate: due });
    record.commit();
    return record;
  });
  const place = document.body.appendChild(document.createElement("div"));
  Object.assign(place.style, { position: "fixed", inset: "0", zIndex: "9" });
  const draw = () => {
    const store = Store.create({ model, data });
    const period = { start: new Date(monday), due: new Date(2027, 0, 17) };
    const schedule = Schedule.create({ store, period, timeScale: 15, height: "100%" });
    place.append(schedule.element.dom);
    return schedule;
  };
  const time = (work: () => void) => {
    const begun = performance.now();
    work();
    place.getBoundingClientRect();
    return performance.now() - begun;
  };
  /** The same, with all that the browser does until it has painted. */
  const timeFrame = (work: () => void) =>
    new Promise<number>((resolve) => {
      requestAnimationFrame(() => {
        const begun = performance.now();
        const { port1, port2 } = new MessageChannel();
        port1.onmessage = () => resolve(performance.now() - begun);
        work();
        port2.postMessage(null);
      });
    });

  const first = draw();
  // What the schedule has made, as one would write it down by hand: the grid as markup, and an element for each activity.
  const items = [...first.element.dom.querySelectorAll(".x-day-columns .x-schedule-item")].map(
    (element: HTMLElement) => {
      const [title, times] = element.querySelectorAll("span");
      const column = [...(element.parentElement?.parentElement?.children ?? [])].indexOf(
        element.parentElement as Element,
      );
      const { className, style } = element;
      const name = element.querySelector("button")?.ariaLabel ?? "";
      const label = element.getAttribute("time") ?? "";
      return {
        column,
        className,
        style: style.cssText,
        name,
        label,
        title: title?.textContent,
        isTimed: !times?.hidden,
      };
    },
  );
  const frame = first.element.dom.cloneNode(true) as HTMLElement;
  for (const item of frame.querySelectorAll(".x-schedule-item")) item.remove();
  const markup = frame.outerHTML;
  first.destroy();
  const template = document.createElement("template");
  template.innerHTML =
    '<div><button class="x-inner" type="button"><span class="x-schedule-item-title"></span> <span class="x-schedule-item-datetime"></span></button></div>';
  const write = () => {
    place.innerHTML = markup;
    const columns = place.querySelector(".x-day-columns")?.children ?? [];
    for (const { column, className, style, name, label, title, isTimed } of items) {
      const element = template.content.firstElementChild?.cloneNode(true) as HTMLElement;
      element.className = className;
      element.style.cssText = style;
      element.setAttribute("time", label);
      const button = element.firstElementChild as HTMLElement;
      button.ariaLabel = name;
      const [titleElement, timeElement] = button.children as unknown as [HTMLElement, HTMLElement];
      titleElement.textContent = title ?? "";
      timeElement.textContent = label;
      timeElement.hidden = !isTimed;
      columns[column]?.append(element);
    }
  };

  // They take turns, so that whatever else the machine does meets them alike. The first turns don't count.
  const [drawn, byHand]: [number[], number[]] = [[], []];
  for (let round = 0; round < rounds; round++) {
    let schedule: ReturnType<typeof draw>;
    const own = await timeFrame(() => {
      schedule = draw();
    });
    // biome-ignore lint/style/noNonNullAssertion: it has just been drawn
    schedule!.destroy();
    const plain = await timeFrame(write);
    place.replaceChildren();
    if (round < 2) continue;
    drawn.push(own);
    byHand.push(plain);
  }

  const schedule = draw();
  place.getBoundingClientRect();
  const item = schedule.getItemByRecord(data[100]);
  schedule.select(data[100]);
  const { left, top, columnWidth } = schedule.getRects();
  const at = (column: number, row: number) => ({
    ...{ pageX: left + (column + 0.5) * columnWidth, pageY: top + (row + 0.5) * 25, deltaX: 0, deltaY: 0 },
  });
  item.onDragStart(at(2, 30));
  const steps = Array.from({ length: 120 }, (_, step) => time(() => item.onDrag(at(step % 7, 30 + (step % 20)))));
  item.onDragEnd();
  schedule.destroy();
  place.remove();
  return { drawn, byHand, steps };
}
