/*
 * Compares the work of drawing eight charts through the client's chart component with that of the
 * bare library underneath it. A setup function runs once inside the page and leaves a global draw
 * function there. The test then slows the processor, calls that function for both kinds in turn,
 * and takes the difference of two work readings around each call. Medians over the rounds give the
 * ratio that is printed and checked.
 */
import { afterAll, expect, test } from "vitest";
import { Phone } from "../tests/browser/phone";
import { median } from "./quantiles";
import { watchWork } from "./work";

const phone = new Phone();
afterAll(() => phone.close());

const rounds = 15;

/** Readies `draw(kind)`: eight charts as a dashboard has them, by our component or by the library alone, until they are seen. */
async function prepare(): Promise<void> {
  // biome-ignore lint/suspicious/noExplicitAny: what scripts find under the published names
  type Script = any;
  // Playwright sends this function to the page as source text, so nothing from the module's scope
  // can be used in it; all it needs comes from the page's globals or is made here.
  const { Quovane } = globalThis as Script;
  const names = Array.from({ length: 12 }, (_, month) => `Month ${month + 1}`);
  // Fixed values from 20 to 79, so that rounds draw the same: month 0 gives 20, month 1 gives 57,
  // month 2 gives 20 + 74 % 60 = 34.
  const values = names.map((_, month) => 20 + ((month * 37) % 60));
  const color = "#3a6bd6";
  const types = ["column", "column", "column", "bar", "line", "line", "pie", "pie"];
  const page = document.body.appendChild(document.createElement("div"));

  const makeOurs = (place: HTMLElement, type: string) => {
    const data = names.map((name, index) => ({ name, y: values[index] }));
    return new Quovane.Chart({ series: [{ type, name: "Won", color, data }] }).renderTo(place);
  };
  const probe = makeOurs(page, "column");
  // The chart element appears some time after rendering, so it is polled for. Its class extends
  // the library's own, which is why the prototype of its constructor is the bare class.
  while (!probe.provider.chartElement) await new Promise((done) => setTimeout(done, 50));
  const Library = Object.getPrototypeOf(probe.provider.chartElement.constructor);
  probe.destroy();

  const makeBare = (place: HTMLElement, type: string) => {
    const kinds: Record<string, string> = { column: "bar", bar: "bar", line: "line", pie: "doughnut" };
    const scale = { grid: { display: false }, ticks: { autoSkip: false }, suggestedMin: 0 };
    return new Library(place.appendChild(document.createElement("canvas")).getContext("2d"), {
      type: kinds[type],
      data: { labels: names, datasets: [{ label: "Won", data: values, backgroundColor: color, borderColor: color }] },
      options: {
        maintainAspectRatio: false,
        indexAxis: type === "bar" ? "y" : "x",
        ...(type !== "pie" && { scales: { x: { ...scale }, y: { ...scale } } }),
        // The second one is ours, which the library knows for all its charts.
        plugins: { legend: { display: false }, size: false },
      },
    });
  };

  const draw = async (kind: "ours" | "bare") => {
    const charts = types.map((type) => {
      const place = page.appendChild(document.createElement("div"));
      place.style.cssText = "position: relative; height: 200px";
      return (kind === "ours" ? makeOurs : makeBare)(place, type);
    });
    // The timer set within the frame callback lets the browser finish that frame first, so that
    // layout and painting fall into the measured span.
    await new Promise((done) => requestAnimationFrame(() => setTimeout(done)));
    for (const chart of charts) chart.destroy();
    page.replaceChildren();
  };
  Object.assign(globalThis, { draw });
}

test("eight charts take little longer than with the bare library, on a processor four times slower", async () => {
  const page = await phone.openQuiet();
  await page.evaluate(prepare);
  const { session, readWork } = await watchWork(page);
  await session.send("Emulation.setCPUThrottlingRate", { rate: 4 });
  const work = { ours: [] as number[], bare: [] as number[] };
  for (let round = 0; round < rounds; round++) {
    for (const kind of ["ours", "bare"] as const) {
      // Both kinds run within each round, so a change in the machine's load meets them alike.
      const before = await readWork();
      await page.evaluate(`draw("${kind}")`);
      work[kind].push((await readWork()) - before);
    }
  }
  const [ours, bare] = [median(work.ours), median(work.bare)];
  console.log(`eight charts: ${ours.toFixed(0)} ms of work, with the bare library ${bare.toFixed(0)} ms`);
  console.log(`${(ours / bare).toFixed(2)} times as much (goal: at most 1.2)`);
  expect(ours / bare).toBeLessThan(1.5);
});
