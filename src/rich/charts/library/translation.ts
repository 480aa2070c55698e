import type { ChartConfiguration, ChartEvent, Plugin, TooltipItem } from "chart.js";
import { isPlainObject } from "#toolkit/objects";
import type { CanvasConfig, CanvasDataset, CanvasOptions, CanvasScale } from "../canvasConfig";

type Settings = Record<string, unknown>;

/** What the library calls otherwise by now. */
const names: Readonly<Record<string, string>> = {
  gridLines: "grid",
  scaleLabel: "title",
  labelString: "text",
  fontColor: "color",
  cutoutPercentage: "cutout",
  lineTension: "tension",
};
const fonts: Readonly<Record<string, string>> = { fontSize: "size", fontFamily: "family", fontStyle: "weight" };
/** These belong to the scale now, no longer to its labels. */
const ranges = ["min", "max", "suggestedMin", "suggestedMax", "beginAtZero"];

/** Turns the form in which scripts know a chart into that of the library. */
export function translate({ type = "bar", data, options }: CanvasConfig): ChartConfiguration {
  const { scales, legend, tooltips, onClick, ...further } = options;
  const isTurned = document.dir === "rtl";
  const direction = { rtl: isTurned, textDirection: isTurned ? "rtl" : "ltr" };
  const isRound = !["bar", "horizontalBar", "line"].includes(type);
  const [x, y] = isRound ? [] : [scales.xAxes?.[0], scales.yAxes?.[0]];
  return {
    type: type === "horizontalBar" ? "bar" : type,
    data: { labels: data.labels, datasets: data.datasets.map((dataset) => translateDataset(dataset, type)) },
    options: {
      ...(rename(further) as Settings),
      // The last name of a line that runs to the left reaches beyond it.
      ...(isTurned && !isRound && { layout: { padding: { left: 12, ...options.layout.padding } } }),
      locale: document.documentElement.lang || undefined,
      indexAxis: type === "horizontalBar" ? "y" : "x",
      scales: {
        ...(x && { x: { ...translateScale(x, data), reverse: isTurned } }),
        ...(y && { y: { ...translateScale(y, data), position: isTurned ? "right" : "left" } }),
      },
      plugins: {
        legend: { ...(rename(legend) as Settings), ...direction },
        tooltip: { ...(rename(tooltips) as Settings), ...direction, callbacks: translateCallbacks(tooltips, data) },
      },
    },
    plugins: onClick ? [tellTaps(onClick)] : [],
  } as unknown as ChartConfiguration;
}

function rename(given: unknown): unknown {
  if (!isPlainObject(given)) return given;
  const renamed: Settings = {};
  for (const [name, value] of Object.entries(given)) {
    const font = fonts[name];
    if (font) renamed["font"] = { ...(renamed["font"] as Settings), [font]: value };
    else renamed[names[name] ?? name] = rename(value);
  }
  return renamed;
}

function translateDataset(dataset: CanvasDataset, chartType: CanvasConfig["type"]) {
  const translated = rename(dataset) as Settings;
  if ((dataset.type ?? chartType) !== "line") return translated;
  const isSmooth = dataset.lineTension === undefined;
  return {
    // Over the columns.
    order: -1,
    pointBorderWidth: 0,
    pointRadius: dataset.showLine === false ? 5 : 3,
    ...(isSmooth && { cubicInterpolationMode: "monotone" }),
    ...translated,
    // A line without a width isn't drawn any more.
    borderWidth: dataset.borderWidth || 2,
  };
}

function translateScale({ ticks = {}, ...scale }: CanvasScale, data: CanvasConfig["data"]): Settings {
  const { callback, ...labels } = ticks;
  const isRange = (name: string) => ranges.includes(name);
  const names = Object.keys(labels);
  const pick = (picked: readonly string[]) => Object.fromEntries(picked.map((name) => [name, labels[name]]));
  const isLined = scale.gridLines?.display !== false;
  return {
    // Without anything to show there is nothing to measure.
    display: data.datasets.length > 0,
    border: { display: isLined },
    ...(rename(scale) as Settings),
    ...pick(names.filter(isRange)),
    ticks: {
      ...(rename(pick(names.filter((name) => !isRange(name)))) as Settings),
      ...(callback && {
        callback(this: { type: string; getLabelForValue(value: number): string }, value: number, index: number) {
          const label = callback(this.type === "category" ? this.getLabelForValue(value) : value, index);
          // A text runs as its own letters do, whatever the page's language is.
          return typeof label === "string" && document.dir === "rtl" ? `\u2068${label}\u2069` : label;
        },
      }),
    },
  };
}

/** What writes the texts of a tooltip gets the touched items as it knows them, and the data. */
function translateCallbacks({ callbacks = {} }: CanvasOptions["tooltips"], data: CanvasConfig["data"]): Settings {
  const known = (item: TooltipItem<"bar">) => ({ ...item, index: item.dataIndex, value: item.formattedValue });
  return Object.fromEntries(
    Object.entries(callbacks).map(([name, callback]) => [
      name,
      (items: TooltipItem<"bar"> | TooltipItem<"bar">[]) =>
        callback(...([Array.isArray(items) ? items.map(known) : known(items), data] as never[])),
    ]),
  );
}

/** The library itself tells no taps on names and margins. */
function tellTaps(onClick: NonNullable<CanvasOptions["onClick"]>): Plugin {
  return {
    id: "taps",
    afterEvent(chart, { event, replay }) {
      const { type, native } = event;
      if (type !== "click" || replay || !native || isOnLegend(chart.legend, event)) return;
      onClick.call(chart, native, chart.getActiveElements());
    },
  };
}

interface Box {
  readonly left: number;
  readonly right: number;
  readonly top: number;
  readonly bottom: number;
}

function isOnLegend(legend: Box | undefined, { x, y }: ChartEvent): boolean {
  if (!legend || x === null || y === null) return false;
  return x >= legend.left && x <= legend.right && y >= legend.top && y <= legend.bottom;
}
