/*
 * Turns the neutral chart options into a configuration for the canvas library, draws it and
 * handles touches and selection. getChartConfig builds the configuration in three steps: defaults,
 * then the datasets of the series, then what the main type of the chart needs, with two tables at
 * the end naming the method for each type. The library is loaded on demand, so renderChart may
 * finish later; selections asked for in the meantime wait in a queue. Selecting a point fades the
 * colours of the others in the drawn datasets, and deselecting works them out again from the
 * series.
 */
import { logger } from "#core/log/logger";
import { truncateSymbols } from "#core/texts/truncate";
import { getFormattedValue } from "#core/values/numbers";
import { ChartType } from "#core/vocabulary/pages";
import { node } from "#screen/nodes";
import { published } from "#toolkit/classes/publish";
import { formatText } from "#toolkit/text/format";
import { BaseChartProvider, type ChartPoint, type ChartSeries } from "./baseChartProvider";
import type { CanvasConfig, CanvasDataset, CanvasScale, TouchedItem } from "./canvasConfig";
import { chartText } from "./chartText";
import { colorAt, palette, withOpacity } from "./colors";
import type { DrawnChart } from "./library";

/**
 * Only a type, so it loads nothing; the import in drawLater does that. The loaded module is then
 * shared by all providers.
 */
type Library = typeof import("./library");
/** Comes with the first chart. */
let library: Library | null = null;

const { Area, Bar, Column, Gauge, Line, Pie, Pipeline, Scatter, Spline } = ChartType;

const ellipsis = "...";
/** The first label of a scale that runs from left to right has less room: it may reach beyond the chart's edge. */
const firstLabelCut = 5;
const dimmed = 0.2;
/** As many names as a legend can hold beside a pie. */
const pieLegendLimit = 6;

const pointsOf = (series: ChartSeries | undefined): readonly (ChartPoint | number)[] => series?.data ?? [];
/**
 * A point without a value gives null and keeps its place, so the values after it still match their
 * labels.
 */
const valueIn = (point: ChartPoint | number): number | null => (typeof point === "number" ? point : (point?.y ?? null));
const nameIn = (point: ChartPoint | number): string => (typeof point === "number" ? "" : (point?.name ?? ""));
const formatNumber = (value: unknown) =>
  getFormattedValue(value, { decimalPrecision: 10, hideZeroDecimalPlaces: true }) || String(value ?? "");

/** Draws on a canvas. What a page asks of a chart whose library is still on its way is done once it is drawn. */
@published("Quovane.controls.charts.CanvasChartProvider", { also: ["Quovane.CanvasChartProvider"] })
export class CanvasChartProvider extends BaseChartProvider {
  /** The longest label of a scale that is shown whole. */
  captionMaxLength = 20;
  selectedPoint: { index: number; serieIndex: number | undefined } | null = null;
  /**
   * Only narrows the inherited type. A plain field here would be set again after the base
   * constructor has run.
   */
  declare chartElement: DrawnChart | null;
  /** What was asked since the drawing was; none while none is under way. */
  private asked: (() => void)[] | null = null;
  private textElement: HTMLElement | null = null;

  override construct(config: Record<string, unknown>): void {
    super.construct(config);
    // Has to wait for the base class, which takes in the series and the type from the settings.
    this.normalizeSeries();
  }

  /** Not all types go together in one chart: one of bars makes all bars, and what has no scales becomes columns. */
  private normalizeSeries(): void {
    const series = this.getSeriesList();
    if (series.length < 2) return;
    const hasBars = series.some(({ type }) => type === Bar);
    // With bars nothing may mix, so the list is empty and each series becomes a bar.
    const mixable: readonly unknown[] = hasBars ? [] : [Column, Line, Spline, Area, Scatter];
    for (const [index, one] of series.entries()) {
      if (mixable.includes(one.type)) continue;
      // Changes the given series objects themselves. Pie and Line together become Column and Line,
      // and the chart takes Column as its type because the first series changed. Line and Pie
      // become Line and Column, and the type of the chart stays.
      one.type = hasBars ? Bar : Column;
      if (hasBars || index === 0) this.type = one.type;
    }
  }

  private getSeriesList(): readonly ChartSeries[] {
    return Array.isArray(this.series) ? this.series : [];
  }

  // Configuration

  getChartConfig(): CanvasConfig {
    const config = this.getDefaultConfig();
    // Comes before the step for the type, which reads the labels and the first dataset made here.
    this.applyChartData(config);
    this.applyPropertiesByChartType(config);
    return config;
  }

  getDefaultConfig(): CanvasConfig {
    // In onClick, this is the chart and not the provider, so the provider is kept under a name of
    // its own.
    const provider = this;
    // Unless it is forced, a legend appears only from two series on.
    const display = typeof this.legend === "boolean" ? this.legend : this.getSeriesList().length > 1;
    return {
      data: { labels: [], datasets: [] },
      options: {
        layout: { padding: { top: display ? 0 : 10 } },
        maintainAspectRatio: false,
        legend: { display, position: "top", labels: { boxWidth: 12 } },
        scales: { xAxes: [this.getScale(this.xAxis?.title?.text)], yAxes: [this.getScale(this.yAxis?.title?.text)] },
        tooltips: { enabled: true, mode: "nearest" },
        onClick(event, active) {
          provider.onChartClick(this as DrawnChart, event, active);
        },
      },
    };
  }

  private getScale(title?: string): CanvasScale {
    return {
      gridLines: { display: false },
      ticks: { autoSkip: false, suggestedMin: 0 },
      ...(title && { scaleLabel: { display: true, labelString: title } }),
    };
  }

  applyChartData({ data }: CanvasConfig): void {
    const series = this.getSeriesList();
    // The names come from the first series alone; points of the others belong to them by their
    // place.
    data.labels = pointsOf(series[0]).map(nameIn);
    data.datasets = series.map((one) => this.getDataset(one));
  }

  private getDataset(series: ChartSeries): CanvasDataset {
    const dataset: CanvasDataset = { label: series.name ?? "", borderWidth: 0 };
    // A gauge gets no list of values; applyGaugeChartConfig puts its single value into gaugeData.
    if (series.type !== Gauge) Object.assign(dataset, { data: pointsOf(series).map(valueIn), pointHoverRadius: 5 });
    // Bar, Pie and Pipeline have no step here, so their datasets carry no type of their own.
    const step = datasetSteps[series.type as string];
    if (step) this[step](dataset, series);
    this.applyDatasetColorsByType(dataset, series);
    return dataset;
  }

  applyColumnDatasetConfig(dataset: CanvasDataset, _series: ChartSeries): void {
    dataset.type = "bar";
  }

  applyLineDatasetConfig(dataset: CanvasDataset, _series: ChartSeries): void {
    // A tension of 0 makes straight lines. The spline leaves it out and so gets the library's own
    // curve.
    Object.assign(dataset, { type: "line", fill: false, lineTension: 0 });
    this.applyPointConfig(dataset);
  }

  applySplineDatasetConfig(dataset: CanvasDataset, _series: ChartSeries): void {
    Object.assign(dataset, { type: "line", fill: false });
    this.applyPointConfig(dataset);
  }

  applyAreaDatasetConfig(dataset: CanvasDataset, _series: ChartSeries): void {
    // dimOthers also looks at fill, to tell an area from lines and points.
    Object.assign(dataset, { type: "line", fill: "start" });
    this.applyPointConfig(dataset);
  }

  applyScatterDatasetConfig(dataset: CanvasDataset, _series: ChartSeries): void {
    // A line chart without its line, so the points share the labels and scales of the other line
    // types.
    Object.assign(dataset, { type: "line", fill: false, showLine: false });
    this.applyPointConfig(dataset);
  }

  applyGaugeDatasetConfig(dataset: CanvasDataset, _series: ChartSeries): void {
    dataset.gaugeData = {};
  }

  applyPointConfig(dataset: CanvasDataset): void {
    // Wider than the point itself, so a finger needn't hit it exactly.
    dataset.pointHitRadius = 10;
  }

  /**
   * Runs when a dataset is made and again to undo the fading of a selection. It therefore has to
   * set each colour that dimOthers changes.
   */
  applyDatasetColorsByType(dataset: CanvasDataset, series: ChartSeries): void {
    // Without a colour of its own a series is coloured by its place in the list, so it has to be
    // one of the objects from that list.
    const color = series.color ?? colorAt(palette, this.getSeriesList().indexOf(series));
    dataset.borderColor = color;
    dataset.backgroundColor = color;
    if (series.type === Gauge) {
      dataset.backgroundColor = (this.yAxis?.plotBands ?? []).map((band) => band.color ?? "");
      dataset.gaugeData ??= {};
      const valueColor = this.plotOptions?.series?.dataLabels?.style?.color;
      if (valueColor) dataset.gaugeData.valueColor = valueColor;
    } else if (series.type === Pie || series.type === Pipeline) {
      // One colour for each slice, where the other types have one for the whole series.
      dataset.backgroundColor = this.getColorsList(pointsOf(series).length);
    } else if (series.type === Bar || series.type === Column) {
      dataset.backgroundColor = this.setOpacity(color, 0.8);
    } else {
      if (series.type === Area) dataset.backgroundColor = this.setOpacity(color, 0.5);
      dataset.pointBackgroundColor = color;
    }
  }

  /** A colour for each of so many points. */
  getColorsList(count: number): string[] {
    // An empty list of colours counts as none.
    const colors = this.colors?.length ? this.colors : palette;
    return Array.from({ length: count }, (_, index) => colorAt(colors, index));
  }

  setOpacity<C extends string | null | undefined>(color: C, alpha: number): C | string {
    return color ? withOpacity(color, alpha) : color;
  }

  applyPropertiesByChartType(config: CanvasConfig): void {
    const step = mainSteps[this.type as string];
    if (step) this[step](config);
  }

  applyDoughnutChartConfig(config: CanvasConfig): void {
    const { legend, layout } = config.options;
    config.type = "doughnut";
    // If not forced, the legend is left out from the seventh name on.
    legend.display = typeof this.legend === "boolean" ? this.legend : config.data.labels.length <= pieLegendLimit;
    legend.labels.generateLabels = (chart: DrawnChart) => this.generateLabelsWithValue(chart);
    Object.assign(layout.padding, { bottom: 5, top: legend.display ? 0 : 5 });
    config.options.scales = {};
  }

  /** The legend of a pie tells values, too. */
  generateLabelsWithValue(chart: DrawnChart): object[] {
    const [dataset] = chart.datasets;
    const labels = dataset ? (chart.data.labels ?? []) : [];
    return labels.map((label, index) => {
      const value = dataset?.data?.[index];
      const { isHidden, ...style } = chart.getSliceStyle(index);
      // A slice without a usable number is listed as hidden. With a value of 3, the label "A"
      // reads "A (3)".
      const hidden = isHidden || typeof value !== "number" || Number.isNaN(value);
      return { text: formatText("{0} ({1})", label, formatNumber(value)), ...style, hidden, index };
    });
  }

  applyBarChartConfig(config: CanvasConfig): void {
    const { layout, scales } = config.options;
    const title = this.yAxis?.title?.text;
    config.type = "horizontalBar";
    layout.padding.right = 10;
    // Bars lie on their side, so the scales change roles: the title of the value axis moves to the
    // horizontal scale, and the vertical one with the categories shows none.
    for (const scale of scales.yAxes ?? []) scale.scaleLabel = { display: false };
    // The values run from left to right here.
    for (const scale of scales.xAxes ?? []) if (title) scale.scaleLabel = { display: true, labelString: title };
    this.applyLabelsConfigForTruncate(config);
  }

  applyColumnChartConfig(config: CanvasConfig): void {
    config.type = "bar";
    this.applyLabelsConfigForTruncate(config);
  }

  applyLineChartConfig(config: CanvasConfig): void {
    config.type = "line";
    this.applyLabelsConfigForTruncate(config);
  }

  applySplineChartConfig(config: CanvasConfig): void {
    this.applyLineChartConfig(config);
  }

  applyAreaChartConfig(config: CanvasConfig): void {
    this.applyLineChartConfig(config);
  }

  applyScatterChartConfig(config: CanvasConfig): void {
    this.applyLineChartConfig(config);
  }

  applyGaugeChartConfig(config: CanvasConfig): void {
    config.type = "qvgauge";
    config.options.tooltips.enabled = false;
    config.options.legend.display = false;
    config.options["events"] = [];
    config.options.scales = {};
    const [dataset] = config.data.datasets;
    if (!dataset) return;
    // Only the first point of the first series counts, and 0 stands in when there is none.
    dataset.gaugeData = { ...dataset.gaugeData, value: pointsOf(this.getSeriesList()[0])[0] ?? 0 };
    dataset.gaugeLimits = this.yAxis?.tickPositions;
  }

  applyPipelineChartConfig(config: CanvasConfig): void {
    config.type = "qvfunnel";
    Object.assign(config.options.layout.padding, { top: 6, bottom: 6 });
  }

  /** Cuts long labels of the scales; who touches a point reads the whole one. */
  applyLabelsConfigForTruncate({ data, options }: CanvasConfig): void {
    const cut = (value: string | number, limit: number) =>
      typeof value === "string" ? truncateSymbols(value, limit, ellipsis) : formatNumber(value);
    const { captionMaxLength: limit } = this;
    for (const { ticks } of options.scales.xAxes ?? []) {
      // With a captionMaxLength of 20 the first label is cut at 15 and the others at 20. Numbers
      // are formatted, not cut.
      if (ticks) ticks.callback = (value, index) => cut(value, index === 0 ? limit - firstLabelCut : limit);
    }
    for (const { ticks } of options.scales.yAxes ?? []) if (ticks) ticks.callback = (value) => cut(value, limit);
    options.tooltips.callbacks = {
      ...options.tooltips.callbacks,
      // Reads the label from the data, which the callbacks above leave uncut.
      title: ([item]: readonly TouchedItem[]) => (item ? data.labels[item.index] : ""),
    };
  }

  // Touches

  onChartClick(chart: DrawnChart, event: Event, active: readonly TouchedItem[]): void {
    // An item found under the touch comes first, as it also tells its series. Failing that, the
    // first active item is reported with series 0, and a touch on neither is a tap on the chart.
    const touched = chart.findTouched(event);
    if (touched) this.fire("chartpointtap", touched.index, touched.datasetIndex, event);
    else if (active[0]) this.fire("chartpointtap", active[0].index, 0, event);
    else this.fire("charttap", event);
  }

  override selectPoint(pointIndex: number, serieIndex?: number): void {
    this.whenDrawn((chart) => {
      chart.config.selectedItemIndex = pointIndex;
      this.selectedPoint = { index: pointIndex, serieIndex };
      // A pipeline gets only the index in its configuration; its colours stay.
      if (this.type !== Pipeline) this.dimOthers(chart, pointIndex, serieIndex);
      this.reflow();
    });
  }

  private dimOthers({ datasets }: DrawnChart, pointIndex: number, serieIndex?: number): void {
    for (const [index, series] of this.getSeriesList().entries()) {
      const dataset = datasets[index];
      if (!dataset) continue;
      // Starts again from the full colours. Otherwise a second selection would build on the lists
      // and faded colours left by the first.
      this.applyDatasetColorsByType(dataset, series);
      const { backgroundColor = "", pointBackgroundColor } = dataset;
      // A single colour is spread into a list, one entry for each value, so that one point can
      // differ from the rest.
      const colors = Array.isArray(backgroundColor) ? backgroundColor : (dataset.data ?? []).map(() => backgroundColor);
      // Without a series index the point stays bright in each series; with one, the other series
      // fade as a whole.
      const isMeant = typeof serieIndex !== "number" || serieIndex === index;
      const stays = (at: number) => isMeant && at === pointIndex;
      // For three values and pointIndex 1 the first and third colours fade, and the second stays.
      const points = colors.map((color, at) => (stays(at) ? color : this.setOpacity(color, dimmed)));
      const faded = this.setOpacity(dataset.borderColor ?? "", dimmed);
      // An area is filled in one piece, so it fades as a whole, and only its points can show which
      // one is chosen.
      dataset.backgroundColor = dataset.fill ? faded : points;
      dataset.borderColor = faded;
      if (pointBackgroundColor) {
        dataset.pointBackgroundColor = points.map((color, at) => (stays(at) ? String(pointBackgroundColor) : color));
      }
    }
  }

  override deselectAllPoints(): void {
    this.whenDrawn((chart) => {
      // With nothing selected the colours are already full, and another drawing is spared.
      if (!this.selectedPoint) return;
      chart.config.selectedItemIndex = null;
      this.selectedPoint = null;
      for (const [index, series] of this.getSeriesList().entries()) {
        const dataset = chart.datasets[index];
        if (dataset) this.applyDatasetColorsByType(dataset, series);
      }
      this.reflow();
    });
  }

  // Drawing

  private whenDrawn(work: (chart: DrawnChart) => void): void {
    // Runs at once when a chart is there and is queued while the library loads. If neither holds,
    // as before the first renderChart, the request is dropped.
    if (this.chartElement) work(this.chartElement);
    else this.asked?.push(() => this.chartElement && work(this.chartElement));
  }

  override renderChart(): void {
    // Draws at once if any provider has loaded the library before. A second call while this one is
    // loading does nothing, as the drawing to come serves both.
    if (library) this.draw(library);
    else if (!this.asked) this.drawLater();
  }

  private async drawLater(): Promise<void> {
    this.asked = [];
    try {
      library ??= await import("./library");
    } catch (error) {
      // Drops what was asked and lets a later renderChart try again.
      this.asked = null;
      return logger.error(`The library for charts can't be loaded: ${error}`);
    }
    // The provider may have been destroyed while the library was loading.
    if (this.isDestroyed) return;
    // The configuration is built only now, so changes made during the loading are in it, although
    // refresh did nothing then.
    this.draw(library);
    const asked = this.asked;
    this.asked = null;
    // The chart exists by now, so each request runs directly, in the order in which it was made.
    for (const work of asked) work();
  }

  private draw({ DrawnChart }: Library): void {
    // Drawing again would otherwise leave the earlier canvas and text in the container.
    this.erase();
    const canvas = node("canvas", "x-chart-canvas");
    Object.assign(canvas.style, { width: "100%", height: "100%" });
    // A screen reader can't read the drawing; it gets the paragraph beside it instead.
    canvas.ariaHidden = "true";
    this.textElement = node("p", "x-chart-text");
    this.containerElement?.append(this.textElement).append(canvas);
    this.chartElement = new DrawnChart(canvas, this.getChartConfig());
    this.tellValues();
  }

  private erase(): void {
    // The canvas is reached through the chart, so it is removed before the reference is given up.
    // With nothing drawn, all this does nothing.
    this.chartElement?.canvas.remove();
    this.chartElement?.destroy();
    this.chartElement = null;
    this.textElement?.remove();
    this.textElement = null;
  }

  /** Those who can't see the chart hear it. */
  private tellValues(): void {
    if (this.textElement) this.textElement.textContent = chartText(this.title, this.getSeriesList());
  }

  override refresh(): void {
    if (!this.chartElement) return;
    // Builds the whole configuration anew and hands it to the existing chart, so the canvas stays.
    // Before the first drawing there is nothing to do, as draw reads the options itself.
    this.chartElement.change(this.getChartConfig());
    this.tellValues();
  }

  override reflow(): void {
    this.chartElement?.reflow();
  }

  override reRenderChart(): void {
    this.erase();
    this.renderChart();
  }

  override destroy(): void {
    // Must come first: the base class sets chartElement to null, after which neither the chart nor
    // its canvas could be reached.
    this.erase();
    super.destroy();
  }
}

/**
 * Matches methods by the pattern of their names, so a table entry that names no such method fails
 * to compile. A renamed method has to keep the pattern.
 */
type DatasetStep = Extract<keyof CanvasChartProvider, `apply${string}DatasetConfig`>;
type MainStep = Extract<keyof CanvasChartProvider, `apply${string}ChartConfig`>;

/**
 * These tables stand below the class but are read only when a configuration is built, by which
 * time they are set.
 */
const datasetSteps: Readonly<Record<string, DatasetStep>> = {
  [Column]: "applyColumnDatasetConfig",
  [Line]: "applyLineDatasetConfig",
  [Spline]: "applySplineDatasetConfig",
  [Area]: "applyAreaDatasetConfig",
  [Scatter]: "applyScatterDatasetConfig",
  [Gauge]: "applyGaugeDatasetConfig",
};

/**
 * Chosen by the type of the chart, while the table above goes by the type of each series. In a
 * mixed chart the two may differ.
 */
const mainSteps: Readonly<Record<string, MainStep>> = {
  [Pie]: "applyDoughnutChartConfig",
  [Bar]: "applyBarChartConfig",
  [Column]: "applyColumnChartConfig",
  [Line]: "applyLineChartConfig",
  [Spline]: "applySplineChartConfig",
  [Area]: "applyAreaChartConfig",
  [Scatter]: "applyScatterChartConfig",
  [Gauge]: "applyGaugeChartConfig",
  [Pipeline]: "applyPipelineChartConfig",
};
