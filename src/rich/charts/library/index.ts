import {
  ArcElement,
  BarController,
  BarElement,
  CategoryScale,
  Chart,
  DoughnutController,
  defaults,
  Filler,
  Legend,
  type LegendItem,
  LinearScale,
  LineController,
  LineElement,
  PointElement,
  Tooltip,
} from "chart.js";
import { prefersStillness } from "#screen/animations";
import type { CanvasConfig, CanvasDataset, TouchedItem } from "../canvasConfig";
import { Funnel, FunnelStage } from "./funnel";
import { Dial, Gauge } from "./gauge";
import { translate } from "./translation";

Chart.register(BarController, BarElement, LineController, LineElement, PointElement, DoughnutController, ArcElement);
Chart.register(CategoryScale, LinearScale, Filler, Legend, Tooltip);
Chart.register(Gauge, Dial, Funnel, FunnelStage);
Chart.register({ id: "size", afterRender: (chart) => (chart as DrawnChart).takeSize() });

defaults.color = "#999999";
// What is touched keeps its colour: its tooltip says which it is.
defaults.hoverBackgroundColor = (_context, options) => options["backgroundColor"] as string;
// Where the device lacks the first one, its own stands in.
Object.assign(defaults.font, { family: `"Open Sans", ${readStyle("--font")}`, size: 12 });
Object.assign(defaults.scales.linear, { ticks: { ...defaults.scales.linear.ticks, maxTicksLimit: 6 } });
Object.assign(defaults.elements.bar, { borderRadius: 4 });
defaults.datasets.bar.maxBarThickness = 40;
Object.assign(defaults.datasets.doughnut, { cutout: "64%", spacing: 2 });
Object.assign(defaults.plugins.legend.labels, {
  boxHeight: 8,
  padding: 12,
  usePointStyle: true,
  sort: (one: LegendItem, other: LegendItem) => (one.datasetIndex ?? 0) - (other.datasetIndex ?? 0),
});
Object.assign(defaults.plugins.tooltip, {
  backgroundColor: readStyle("--ink"),
  padding: 10,
  cornerRadius: 8,
  boxPadding: 4,
  usePointStyle: true,
});
// A finger that moves the page over a chart asks nothing of it; a tap comes as a mouse, too.
defaults.events = ["mousemove", "mouseout", "click"];
if (prefersStillness()) defaults.animation = false;
else Object.assign(defaults.animation, { duration: 600 });

function readStyle(name: string): string {
  return getComputedStyle(document.documentElement).getPropertyValue(name);
}

/** The library's chart, which follows configurations in our form. */
export class DrawnChart extends Chart {
  declare readonly config: Chart["config"] & Pick<CanvasConfig, "selectedItemIndex">;
  /** While something moves, a new size waits for the next drawing. */
  private isSizeAwaited = false;

  constructor(canvas: HTMLCanvasElement, config: CanvasConfig) {
    super(canvas.getContext("2d") as CanvasRenderingContext2D, translate(config));
  }

  override resize(width?: number, height?: number): void {
    this.isSizeAwaited = true;
    super.resize(width, height);
  }

  override draw(): void {
    this.isSizeAwaited = false;
    super.draw();
  }

  /** The last movement has ended, perhaps without a further drawing. */
  takeSize(): void {
    if (this.isSizeAwaited) this.draw();
  }

  /** What is drawn of each series. */
  get datasets(): CanvasDataset[] {
    return this.data.datasets as unknown as CanvasDataset[];
  }

  /** As the legend of a pie shows one of its slices. */
  getSliceStyle(index: number) {
    const { backgroundColor, borderColor, borderWidth } = this.getDatasetMeta(0).controller.getStyle(index, false);
    const isHidden = !this.getDataVisibility(index);
    const fontColor = defaults.color;
    return { fillStyle: backgroundColor, strokeStyle: borderColor, lineWidth: borderWidth, fontColor, isHidden };
  }

  /** Turns into what another configuration describes. */
  change(given: CanvasConfig): void {
    const { type, data, options } = translate(given);
    // Only from datasets that it knows does the chart move on to the new values.
    data.datasets = data.datasets.map((dataset, index) => {
      const known = this.data.datasets[index] as Record<string, unknown> | undefined;
      if (!known) return dataset;
      for (const name of Object.keys(known)) if (!(name in dataset)) delete known[name];
      return Object.assign(known, dataset);
    });
    Object.assign(this.config, { type, data, selectedItemIndex: null });
    this.options = options ?? {};
    this.update();
  }

  /** Draws anew at the present size, at once: what still moves would go on to its former place. */
  reflow(): void {
    this.stop();
    this.resize();
    this.update("none");
  }

  findTouched(event: Event): TouchedItem | undefined {
    return this.getElementsAtEventForMode(event, "nearest", { intersect: true }, true)[0];
  }
}
