/*
 * Checks charts at three stages: the configuration that a provider makes of options, the charts
 * drawn on a canvas in the gallery, and a second provider whose vector library is replaced by a
 * few recording functions. Nearly everything happens in scripts that `run` evaluates in the page,
 * and plain data comes back for comparison. Names that such a script assigns without declaring,
 * such as `told` or `chart`, stay in the page as globals, and later scripts of the same test rely
 * on them. Tests that need a different start open a phone of their own and close it themselves.
 */
import type { Page } from "playwright-core";
import { describe, expect, test } from "vitest";
import { openGalleryEach, Phone } from "./phone";
import { drag, tapAt } from "./touch";

let page: Page;
openGalleryEach("charts", (opened) => {
  page = opened;
});

/**
 * The function is async so that scripts can await frames. The default for `of` is worked out at
 * each call, so it is the page of the current test and not the undefined value from loading.
 */
const run = (script: string, of = page): Promise<any> => of.evaluate(`(async () => { ${script} })()`);
/** Waits until the charts of the gallery are drawn; all of them begin at once. */
const drawn = () => page.waitForFunction("Quovane.ComponentRegistry.get('funnel')?.provider.chartElement");

const points = (...values: (number | null)[]) => values.map((y, index) => ({ name: `Point ${index}`, y }));
/**
 * Each point has the value 4, as these tests are about types and colours. `count` matters where
 * the number of slices does.
 */
const series = (type: string, color = "#0091EA", count = 3) => ({
  type,
  name: type,
  color,
  data: points(...Array(count).fill(4)),
});

describe("the description of a chart", () => {
  /** What a provider makes of options; functions are left out. */
  const describeChart = (options: object) =>
    run(`const options = ${JSON.stringify(options)};
      const chart = new Quovane.Chart(options);
      const config = JSON.parse(JSON.stringify(chart.provider.getChartConfig()));
      chart.destroy();
      return config;`);

  test("has the type, colours and legend that its series ask for", async () => {
    // Shortens a configuration to four things: the type of the whole, whether there is a legend,
    // the padding, and type, fill and colour for each dataset.
    const brief = async (types: readonly string[], more = {}) => {
      const config = await describeChart({ series: types.map((type) => series(type)), ...more });
      const { legend, layout } = config.options;
      const datasets = config.data.datasets.map(({ type, fill, backgroundColor }: any) => [
        type,
        fill,
        backgroundColor,
      ]);
      return [config.type, legend.display, layout.padding, datasets];
    };
    // The same colour in three strengths: hexadecimal 00, 91 and EA are 0, 145 and 234. Bars get
    // 0.8, filled areas 0.5, and lines the colour as it was given.
    const [full, strong, half] = ["#0091EA", "rgba(0, 145, 234, 0.8)", "rgba(0, 145, 234, 0.5)"];
    expect(await brief(["column"])).toEqual(["bar", false, { top: 10 }, [["bar", undefined, strong]]]);
    // One horizontal series turns the whole chart, so the line beside it becomes bars too and
    // neither dataset has a type of its own.
    expect(await brief(["line", "bar"])).toEqual([
      "horizontalBar",
      true,
      { top: 0, right: 10 },
      [
        [undefined, undefined, strong],
        [undefined, undefined, strong],
      ],
    ]);
    // A pie among other types is drawn as bars, as its slices couldn't share axes with lines. Of
    // the other two only the area is filled, down to the start of its axis.
    expect(await brief(["pie", "line", "areaspline"])).toEqual([
      "bar",
      true,
      { top: 0 },
      [
        ["bar", undefined, strong],
        ["line", false, full],
        ["line", "start", half],
      ],
    ]);
    // Two colours for three slices: the list begins again, so the third is red. A pie has its
    // legend even as a single series.
    const pie = await brief(["pie"], { colors: ["red", "blue"] });
    expect(pie).toEqual(["doughnut", true, { top: 0, bottom: 5 }, [[undefined, undefined, ["red", "blue", "red"]]]]);
    expect((await brief(["funnel"])).slice(0, 3)).toEqual(["qvfunnel", false, { top: 6, bottom: 6 }]);
    expect(await describeChart({})).toMatchObject({ data: { labels: [], datasets: [] } });
  });

  test("shows a legend beside pies of few slices, and wherever it is asked for", async () => {
    // Without a wish, six slices still have a legend and seven don't. An explicit true or false
    // wins over the count in both directions.
    const legends = [
      [6, null],
      [7, null],
      [7, true],
      [2, false],
    ].map(async ([count, legend]) => {
      const config = await describeChart({ legend, series: [series("pie", "", count as number)] });
      return config.options.legend.display;
    });
    // `Promise.all` keeps the order of the pairs above, whichever description is ready first.
    expect(await Promise.all(legends)).toEqual([true, false, true, false]);
  });

  test("has the title of the values of horizontal bars below them", async () => {
    const titles = async (x?: string, y?: string) => {
      const [xAxis, yAxis] = [x, y].map((text) => ({ title: { text } }));
      // Lying bars have their values along the horizontal axis, so the title of the described
      // `yAxis` belongs to the library's `xAxes`. Without one, the title of `xAxis` is used there,
      // as the first check shows; the upright axis shows none.
      const { scales } = (await describeChart({ series: [series("bar")], xAxis, yAxis })).options;
      return [scales.xAxes[0].scaleLabel?.labelString, scales.yAxes[0].scaleLabel];
    };
    expect(await titles("Region")).toEqual(["Region", { display: false }]);
    expect(await titles("Region", "Deals")).toEqual(["Deals", { display: false }]);
  });

  test("gives a gauge its bands and its value, a number or a point", async () => {
    const gauge = async (data: unknown[]) => {
      // Three tick positions enclose two bands: 0 to 5 is red and 5 to 9 is green.
      const yAxis = { plotBands: [{ color: "red" }, { color: "green" }], tickPositions: [0, 5, 9] };
      const plotOptions = { series: { dataLabels: { style: { color: "blue" } } } };
      const config = await describeChart({ series: [{ type: "gauge", data }], yAxis, plotOptions });
      const [{ gaugeData, backgroundColor, gaugeLimits }] = config.data.datasets;
      return [config.options.events, backgroundColor, gaugeLimits, gaugeData];
    };
    const bands = [[], ["red", "green"], [0, 5, 9]];
    // Without data the value is 0. A point is handed on whole, as `{ y: 7 }`, so whatever draws
    // the gauge has to be able to read both forms.
    expect(await gauge([])).toEqual([...bands, { value: 0, valueColor: "blue" }]);
    expect(await gauge([{ y: 7 }])).toEqual([...bands, { value: { y: 7 }, valueColor: "blue" }]);
  });

  test("takes colours in every form", async () => {
    const colors = ["#0091EA", "#abc", "rgba(1, 2, 3, 0.9)", "red", "rgb(1 2 3 / 50%)", "no colour", null];
    const faded = await run(`const provider = new Quovane.CanvasChartProvider({});
      return ${JSON.stringify(colors)}.map((color) => provider.setOpacity(color, 0.2));`);
    // An opacity that a colour already has is replaced and not multiplied: 0.9 becomes 0.2. In the
    // short form each digit is doubled, so `#abc` is 170, 187 and 204. What can't be read as a
    // colour comes back unchanged.
    expect(faded).toEqual([
      "rgba(0, 145, 234, 0.2)",
      "rgba(170, 187, 204, 0.2)",
      "rgba(1, 2, 3, 0.2)",
      "rgba(255, 0, 0, 0.2)",
      "rgba(1, 2, 3, 0.2)",
      "no colour",
      null,
    ]);
  });
});

describe("a drawn chart", () => {
  // Reads the colours from the library's own chart, so the selection must have reached it and not
  // just the component.
  const colors = (id: string) =>
    run(`return Quovane.ComponentRegistry.get("${id}").provider.chartElement.config.data.datasets
      .map(({ backgroundColor, borderColor, pointBackgroundColor }) => [backgroundColor, borderColor, pointBackgroundColor]);`);
  const call = (id: string, operation: string) => run(`Quovane.ComponentRegistry.get("${id}").${operation};`);

  test("dims all but the selected point, of one series or of each", async () => {
    await drawn();
    const [blue, red] = [
      (alpha: number) => `rgba(58, 107, 214, ${alpha})`,
      (alpha: number) => `rgba(216, 85, 109, ${alpha})`,
    ];
    // The six colours expected of a series: faded to 0.2 except at index 2, where the chosen
    // colour stands.
    const others = (color: (alpha: number) => string, chosen: string) =>
      Array.from({ length: 6 }, (_, index) => (index === 2 ? chosen : color(0.2)));
    const before = await colors("mixed");
    // Without a series the point is selected in each of them. The bar keeps its usual 0.8 and the
    // line's point its full colour, while the line itself fades.
    await call("mixed", "selectPoint(2)");
    expect(await colors("mixed")).toEqual([
      [others(blue, blue(0.8)), blue(0.2), undefined],
      [others(red, "#d8556d"), red(0.2), others(red, "#d8556d")],
    ]);
    // With series 1 named, the same point of series 0 has to fade like its neighbours.
    await call("mixed", "selectPoint(2, 1)");
    expect(await colors("mixed")).toEqual([
      [others(blue, blue(0.2)), blue(0.2), undefined],
      [others(red, "#d8556d"), red(0.2), others(red, "#d8556d")],
    ]);
    await call("mixed", "deselectAllPoints()");
    expect(await colors("mixed")).toEqual(before);

    await call("area", "selectPoint(1)");
    // An area has one colour for its surface and one for its line, and both fade whole. Only its
    // points have a list, in which index 1 keeps the full colour.
    const [[area, line, [first, second]]] = await colors("area");
    const violet = "rgba(125, 98, 204, 0.2)";
    expect([area, line, first, second]).toEqual([violet, violet, violet, "#7d62cc"]);
  });

  test("tells which point was touched, or that none was", async () => {
    await drawn();
    // Both events write to one list, so it also shows that a tap on a point isn't told a second
    // time as a tap on the chart. Only the first two places are kept, the point and then its
    // series.
    await run(`told = [];
      for (const id of ["mixed", "gauge", "funnel"]) {
        const chart = Quovane.ComponentRegistry.get(id);
        chart.on("chartpointtap", (chart, ...places) => told.push([chart.id, ...places.slice(0, 2)]));
        chart.on("charttap", (chart, event) => told.push([chart.id, event.type]));
        chart.provider.chartElement.reflow();
      }`);
    const tap = async (id: string, dataset: number, index: number) => {
      await page.locator(`#${id}`).scrollIntoViewIfNeeded();
      // The centre of a point is measured from the corner of the canvas, and the canvas from the
      // corner of the window, so their sum is where to tap. It has to be worked out after the
      // scrolling, which moves the canvas.
      const place = await run(`const { chartElement } = Quovane.ComponentRegistry.get("${id}").provider;
        const [{ left, top }, { x, y }] = [
          chartElement.canvas.getBoundingClientRect(),
          chartElement.getDatasetMeta(${dataset}).data[${index}].getCenterPoint(),
        ];
        return [left + x, top + y];`);
      await tapAt(page, ...(place as [number, number]));
    };
    // The page scrolls on only when the chart has heard of a tap.
    const heard = (count: number) => page.waitForFunction(`told.length === ${count}`);
    await tap("mixed", 0, 4);
    await tap("mixed", 1, 3);
    await heard(2);
    await tap("funnel", 0, 2);
    await heard(3);
    // This place lies beside the bars, so the chart is told of but no point.
    await page.locator("#mixed canvas").tap({ position: { x: 2, y: 120 } });
    await heard(4);
    await page.locator("#gauge canvas").tap();
    // Its legend only hides a series.
    await page.locator("#mixed canvas").tap({ position: { x: 160, y: 12 } });
    // Neither the gauge, whose configuration has an empty list of events, nor the legend adds an
    // entry. The numbers are in the opposite order to those given to `tap`: series 0 and point 4
    // are told as 4, 0.
    expect(await run("return told;")).toEqual([
      ["mixed", 4, 0],
      ["mixed", 3, 1],
      ["funnel", 2, 0],
      ["mixed", "click"],
    ]);
  });

  test("says nothing of the point at which a finger takes hold of the page", async () => {
    await drawn();
    const { x = 0, y = 0 } = (await page.locator("#columns canvas").boundingBox()) ?? {};
    const look = (what: string) =>
      run(`return Quovane.ComponentRegistry.get("columns").provider.chartElement.${what};`);
    const point = await look("getDatasetMeta(0).data[1].getCenterPoint()");
    // A greater `way` is higher up, so the finger takes hold exactly on the second bar and then
    // pushes the page 90 pixels upwards.
    const place = (way: number) => [x + point.x, y + point.y - way] as const;
    await drag(page, place(0), place(30), place(60), place(90));
    expect(await look("tooltip.getActiveElements().length")).toBe(0);
  });

  test("follows changed values, and says them to those who can't see it", async () => {
    await drawn();
    const text = page.locator("#columns .x-chart-text");
    expect(await text.textContent()).toBe("Columns. Won: Jan 12, Feb 19, Mar 8, Apr 15, May 22, Jun 17");
    // The data is exchanged inside the existing series, which the chart can't notice by itself,
    // hence the call of `refresh`.
    await run(`const chart = Quovane.ComponentRegistry.get("columns");
      chart.series[0].data = [{ name: "Jul", y: 1234.5 }];
      chart.refresh();`);
    expect(await text.textContent()).toBe("Columns. Won: Jul 1,234.5");
    // The text might be right while the drawing is still old, so the labels of the library's axis
    // are asked as well.
    expect(
      await run("return Quovane.ComponentRegistry.get('columns').provider.chartElement.scales.x.getLabels();"),
    ).toEqual(["Jul"]);
  });

  test("takes the new size of its place, also when it is refreshed with the same values just then", async () => {
    await drawn();
    // Three frames let the first reflow pass, so that it can't be what takes the new width. The
    // refresh that follows finds the same values as before, and the chart must still not keep its
    // old size.
    await run(`chart = Quovane.ComponentRegistry.get("columns");
      chart.reflow();
      for (let frame = 0; frame < 3; frame++) await new Promise(requestAnimationFrame);
      chart.element.dom.style.width = "200px";
      chart.refresh();`);
    await page.waitForFunction("chart.provider.chartElement.width === 200");
  });

  test("writes each value of a pipeline as it is, inside the chart", async () => {
    await drawn();
    // For a while `fillText` also notes whether each text lies within the 340 pixels of the place.
    // The left edge depends on the alignment: a centred text 60 wide at 20 would begin at -10 and
    // count as outside. An alignment not listed gives no number and so counts as outside too. The
    // real function is put back at the end.
    const texts = await run(`const place = document.querySelector(".gallery-chart");
      Object.assign(place.style, { position: "relative", width: "340px", height: "200px" });
      const { fillText } = CanvasRenderingContext2D.prototype;
      const written = {};
      CanvasRenderingContext2D.prototype.fillText = function (text, x, y) {
        const { width } = this.measureText(text);
        const left = x - { left: 0, center: width / 2, right: width }[this.textAlign];
        written[text] = left >= 0 && left + width <= 340;
        fillText.call(this, text, x, y);
      };
      const data = [22_000_000, 8_765_432, 8_765_431, -5].map((y, index) => ({ name: "Stage of a deal " + index, y }));
      const chart = new Quovane.Chart({ series: [{ type: "funnel", data }] }).renderTo(place);
      chart.renderChart();
      chart.reflow();
      await new Promise(requestAnimationFrame);
      await new Promise(requestAnimationFrame);
      CanvasRenderingContext2D.prototype.fillText = fillText;
      return written;`);
    // The two values that differ by one would look alike if they were shortened or rounded. Other
    // texts, such as the names of the stages, are noted too but not compared.
    expect(texts).toMatchObject({ "22,000,000": true, "8,765,432": true, "8,765,431": true, "-5": true });
  });

  test("has the style classes of its types", async () => {
    const classes =
      await run(`const chart = new Quovane.Chart({ chart: { type: "pie" }, series: [{ type: "line" }, { type: "line" }] });
      const seen = [chart.element.dom.className];
      chart.setSeries([{ type: "column" }]);
      chart.setChart(null);
      return [...seen, chart.element.dom.className];`);
    // The type of the chart and those of its series each give a class, and two lines give theirs
    // once. After the changes no class of the old types may be left, nor the one for several
    // series.
    expect(classes).toEqual(["x-chart x-chart-pie x-chart-line qv-chart-multiseries", "x-chart x-chart-column"]);
  });
});

test("what a page asks of a chart before its library has come is done then", async () => {
  const phone = new Phone();
  const other = await phone.open("gallery.html#empty");
  // A promise runs its function at once, so `release` is already the real one when the route below
  // is set up.
  let release = () => {};
  const held = new Promise<void>((done) => {
    release = done;
  });
  await other.route("**/library-*.js", async (route) => {
    await held;
    await route.continue();
  });
  // All of this happens while the library is held: two charts are asked to draw, one of them gets
  // a selection and a third value, and the other is destroyed.
  await run(
    `document.body.style.height = "200px";
    const make = () => new Quovane.Chart({ series: [{ type: "column", color: "#000", data: [{ y: 1 }, { y: 2 }] }] }).renderTo(document.body);
    [chart, left] = [make(), make()];
    for (const one of [chart, left]) one.renderChart();
    chart.selectPoint(0);
    chart.series[0].data.push({ y: 3 });
    left.destroy();`,
    other,
  );
  release();
  await other.waitForFunction("chart.provider.chartElement");
  const colors =
    "return [chart.provider.chartElement.data.datasets[0].backgroundColor, document.querySelectorAll('canvas').length];";
  // Three colours show that the value added late was drawn, and the first of them that the
  // selection was kept. The single canvas shows that the destroyed chart didn't come back with the
  // library.
  expect(await run(colors, other)).toEqual([["rgba(0, 0, 0, 0.8)", "rgba(0, 0, 0, 0.2)", "rgba(0, 0, 0, 0.2)"], 1]);
  expect(phone.errors).toEqual([]);
  await phone.close();
});

describe("a chart of the vector library", () => {
  /** A library of a few lines, which notes what it is told. */
  const bring = () =>
    run(`told = [];
      const { createLibraryChart } = Quovane.VectorChartProvider.prototype;
      restore = () => {
        Quovane.VectorChartProvider.prototype.createLibraryChart = createLibraryChart;
        Quovane.Chart.ProviderClassName = null;
      };
      Quovane.Chart.ProviderClassName = "Quovane.VectorChartProvider";
      Quovane.VectorChartProvider.prototype.createLibraryChart = (options) => ({
        options,
        update: (config) => told.push(["update", config]),
        reflow: () => told.push(["reflow"]),
        destroy: () => told.push(["destroy"]),
      });
      make = (config) => {
        const chart = new Quovane.Chart(config).renderTo(document.querySelector(".gallery"));
        chart.renderChart();
        return chart;
      };`);

  // However many categories there are, the values are -2, 0 and 7, so the limits of the value axis
  // can be foretold.
  const columns = (count: number) => ({
    xAxis: { categories: points(...Array(count).fill(0)).map(({ name }) => name), title: { text: "Months" } },
    series: [{ type: "column", data: points(-2, 0, 7) }],
  });

  test("shows as many categories as are allowed, and can be moved along them", async () => {
    await bring();
    // The formatter is called by hand with a point as `this`, as the library would do. It writes 0
    // and a missing value as "0" and gives null for 7.
    const look = (count: number, scrollable: boolean) =>
      run(`const chart = make({ ...${JSON.stringify(columns(count))}, scrollable: ${scrollable} });
        const { chart: { panning, renderTo }, xAxis, yAxis, plotOptions } = chart.provider.chartElement.options;
        const { formatter } = plotOptions.column.dataLabels;
        const labels = [0, null, 7].map((y) => formatter.call({ y }));
        const isIn = document.getElementById(renderTo) === chart.element.dom.lastChild;
        const seen = [chart.element.hasCls("x-chart-scrollable"), panning, xAxis.max, yAxis.min, yAxis.max, labels, isIn];
        chart.destroy();
        return seen;`);
    const rest = [["0", "0", null], true];
    // A maximum of 4 counts from 0, so five of the eight categories are in view. The value axis is
    // then fixed to the whole data, -2 to 7, and so doesn't change as the categories move.
    expect(await look(8, false)).toEqual([true, false, 4, -2, 7, ...rest]);
    expect(await look(8, true)).toEqual([true, true, 4, -2, 7, ...rest]);
    // Five categories fit, so nothing is limited even though scrolling was asked for.
    expect(await look(5, true)).toEqual([false, undefined, undefined, undefined, undefined, ...rest]);
    await run("restore();");
  });

  test("merges what its types want, the first one before all, over one font", async () => {
    await bring();
    const config = await run(`const series = [{ type: "pie", data: [] }, { type: "column", data: [] }];
      const chart = make({ series, fontStyles: { color: "red" }, yAxis: { title: { style: { color: "blue" } } } });
      const { legend, yAxis, plotOptions } = chart.provider.chartElement.options;
      restore();
      return { legend, yAxis, pie: plotOptions.pie, column: plotOptions.column.dataLabels.enabled };`);
    // The font is the base of all texts. The red of `fontStyles` lies over it, and the blue of the
    // one title over that, without losing the family or size.
    const font = { fontFamily: "Open Sans", fontSize: 12, fontWeight: "normal" };
    expect(config).toMatchObject({
      legend: { enabled: true, margin: 0, itemStyle: { ...font, color: "red" } },
      yAxis: { title: { align: "low", style: { ...font, color: "blue" } }, labels: { style: { color: "red" } } },
      pie: { innerSize: "40%", dataLabels: { enabled: false } },
      column: true,
    });
  });

  test("fits a gauge to its size, once for each", async () => {
    await bring();
    // The chart is handed to the render event twice with the same size of 200, but only one update
    // may be noted. An update can lead to another render, so without this limit the two could call
    // each other without end.
    const sizes =
      await run(`const chart = make({ series: [{ type: "gauge", data: [{ y: 75 }] }], yAxis: { plotBands: [{ thickness: 3 }] } });
      const { chart: { events }, yAxis } = chart.provider.chartElement.options;
      const drawn = { yAxis: [{ center: [0, 0, 200] }], series: [{ data: [{ y: 75 }] }], update: (config) => told.push(config) };
      for (let time = 0; time < 2; time++) events.render.call(drawn);
      restore();
      return [told, yAxis.plotBands];`);
    // About 86.6 pixels for a size of 200. The label is raised by that and 5 more, to about -91.6.
    const fontSize = (200 * 132) / 305;
    expect(sizes).toEqual([
      [
        {
          chart: { spacingBottom: -100 },
          plotOptions: {
            gauge: { dial: { baseWidth: 8 } },
            series: { dataLabels: { y: -fontSize - 5, style: { fontSize: `${fontSize}px` } } },
          },
          yAxis: { offset: -200 / 14.2, labels: { distance: 29 } },
        },
      ],
      [{ outerRadius: "105%", thickness: 3 }],
    ]);
  });

  test("feels a finger as a mouse that presses and drags", async () => {
    await bring();
    // The touches carry their place in `changedTouches`, the list that still names a finger when
    // it is lifted.
    const told = await run(`const chart = make({ series: [{ type: "line", data: [] }] });
      const target = chart.element.dom.lastChild;
      for (const name of ["mousedown", "mousemove", "mouseup"])
        target.addEventListener(name, ({ type, buttons, clientX }) => told.push([type, buttons, clientX]));
      const touch = (type, clientX) =>
        target.dispatchEvent(new TouchEvent(type, { changedTouches: [new Touch({ identifier: 1, target, clientX, clientY: 5 })] }));
      touch("touchstart", 10);
      touch("touchmove", 30);
      touch("touchend", 30);
      chart.reflow();
      restore();
      return told;`);
    // The button counts as pressed while the finger is down and moving, and as free once it is
    // lifted. Here the reflow reaches the library at once, unlike on iOS.
    expect(told).toEqual([["mousedown", 1, 10], ["mousemove", 1, 30], ["mouseup", 0, 30], ["reflow"]]);
  });

  test("takes its new size later on iOS, where the page has its own only then", async () => {
    const phone = new Phone();
    const other = await phone.open("gallery.html#empty");
    // Such a script runs from the next load on, so the page has to be loaded again before it takes
    // itself for an iPhone.
    await other.addInitScript(() => Object.defineProperty(navigator, "userAgent", { value: "iPhone" }));
    await other.reload();
    // No chart is needed: an object that counts stands in the provider. The count is compared in
    // the same script as the call, so a reflow that came at once would be noticed.
    const isLate = await run(
      `reflows = 0;
      const provider = new Quovane.VectorChartProvider();
      provider.chartElement = { reflow: () => reflows++ };
      provider.reflow();
      return reflows === 0;`,
      other,
    );
    expect(isLate).toBe(true);
    await other.waitForFunction("reflows === 1");
    await phone.close();
  });

  test("leaves the place empty without a library; a class that isn't there leaves charts to the usual one", async () => {
    // An entry may be a text or an error that carries a `methodName`, and either is noted as a
    // string. The real logger and the usual provider are put back before the script ends.
    const errors = await run(`const errors = [];
      const { error } = Quovane.Logger;
      Quovane.Logger.error = (message) => errors.push(String(message.methodName ?? message));
      const names = ["Quovane.VectorChartProvider", "Quovane.NoSuchProvider"].map((name) => {
        Quovane.Chart.ProviderClassName = name;
        const chart = new Quovane.Chart({ series: [{ type: "pie", data: [] }] });
        if (name.includes("Vector")) for (const operation of ["renderChart", "refresh", "reflow", "selectPoint"]) chart[operation]();
        return chart.provider instanceof Quovane.CanvasChartProvider;
      });
      Quovane.Chart.ProviderClassName = null;
      Quovane.Logger.error = error;
      return [names, errors];`);
    // Drawing, refreshing and reflowing together report the absent library a single time, while
    // `selectPoint` reports under its own name. For the unknown class the chart falls back to the
    // canvas provider, hence the true.
    expect(errors).toEqual([
      [false, true],
      [
        "There is no library for vector charts",
        "selectPoint",
        'There is no class "Quovane.NoSuchProvider" to draw charts',
      ],
    ]);
  });
});
