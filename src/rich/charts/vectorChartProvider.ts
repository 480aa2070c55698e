/*
 * Builds the configuration of a vector chart from the options that a provider holds, and runs the
 * chart's life on the page. Rendering and refreshing both go through getChartConfig, which copies
 * the given options, merges the settings of the series' types over them and fills in the fonts
 * last. The chart, its TouchedMouse and a waiting reflow belong together: erase ends them all,
 * before each new rendering and on destruction. Settings for gauges and pipelines carry callbacks
 * that the library runs with its own chart as this, to fit sizes and labels to what was drawn.
 */
import { logger } from "#core/log/logger";
import { system } from "#core/platform/system";
import { genGuid } from "#core/values/guid";
import { ChartType } from "#core/vocabulary/pages";
import { options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import { environment } from "#toolkit/environment";
import { deepCopy, deepMerge } from "#toolkit/objects";
import { BaseChartProvider, type ChartSeries } from "./baseChartProvider";
import { TouchedMouse } from "./touchedMouse";

type Settings = Record<string, unknown>;
// biome-ignore lint/suspicious/noExplicitAny: configurations are made and merged part by part
type Config = Record<string, any>;

/** The chart of a library that draws with vectors. */
export interface VectorChart {
  readonly options?: { readonly chart?: { readonly panning?: unknown } };
  update(config: Settings, redraw?: boolean): void;
  reflow(): void;
  destroy(): void;
}

/** What the library's chart has when it tells that it was drawn. */
interface DrawnVectorChart extends VectorChart {
  readonly plotWidth: number;
  readonly plotLeft: number;
  /**
   * The third number of center is read as the gauge's diameter.
   */
  readonly yAxis: readonly { readonly center: readonly number[] }[];
  readonly series: readonly {
    readonly data: readonly {
      readonly y?: number | null;
      readonly dataLabel?: { attr(attributes: Settings): void };
    }[];
  }[];
}

const { Area, Bar, Column, Gauge, Line, Pie, Pipeline, Scatter, Spline } = ChartType;

const defaultFontStyle = { fontFamily: "Open Sans", fontSize: 12, fontWeight: "normal", color: "#999999" };

const defaultGaugeConfig = {
  tooltip: { enabled: false },
  plotOptions: {
    gauge: {
      dial: {
        backgroundColor: "#656766",
        baseLength: "86%",
        rearLength: "-86%",
        radius: "100%",
        topWidth: 0,
        borderWidth: 0,
      },
      pivot: { radius: 0 },
    },
    series: { animation: false, dataLabels: { borderWidth: 0 }, overshoot: 5 },
  },
  // Half a circle.
  pane: { startAngle: -90, endAngle: 90, background: [] },
  yAxis: {
    lineColor: "#d3d3d3",
    tickLength: 0,
    minorTickLength: 0,
    minorTickWidth: 0,
    lineWidth: 1,
    labels: { step: 0, rotation: 0 },
  },
};

/** On iOS the page has its new size only then. */
const lateReflow = 300;

/** Hands the options of a chart to a vector library, which a module brings by replacing `createLibraryChart`. */
@published("Quovane.controls.charts.VectorChartProvider", { also: ["Quovane.VectorChartProvider"] })
export class VectorChartProvider extends options(BaseChartProvider, { fontStyles: defaultFontStyle }) {
  /**
   * Only narrows the type; a field defined anew here could overwrite what the base class has set.
   */
  declare chartElement: VectorChart | null;
  private mouse: TouchedMouse | null = null;
  private reflowTimer: unknown = null;

  /** Makes the library's chart, which draws into the element that `chart.renderTo` names. */
  createLibraryChart(_config: Settings): VectorChart | null {
    logger.error("There is no library for vector charts");
    return null;
  }

  // Drawing

  override getIsScrollAvailable(): boolean {
    // Asks for the kind and not the value: getLimitConfig writes scrollable here, so false still
    // marks a chart that holds more categories than it shows.
    return typeof this.chartElement?.options?.chart?.panning === "boolean";
  }

  override renderChart(): void {
    const target = this.containerElement?.dom;
    if (!target) return;
    // The old chart has to go first, as the new one draws into the same element.
    this.erase();
    target.id ||= `chart-${genGuid()}`;
    const config = this.getChartConfig();
    // Set last, so that a renderTo among the given options can't lead the chart elsewhere. An id
    // that the element already has is kept.
    config["chart"] = { ...config["chart"], renderTo: target.id };
    this.chartElement = this.createLibraryChart(config);
    if (this.chartElement) this.mouse = new TouchedMouse(target);
  }

  override refresh(): void {
    // Without a chart the configuration isn't even built.
    this.chartElement?.update(this.getChartConfig());
  }

  override reflow(): void {
    if (!this.chartElement) return;
    // Several calls in a row on iOS leave one reflow waiting, counted from the last call.
    environment.clearTimeout(this.reflowTimer);
    if (system.name !== "iOS") this.chartElement.reflow();
    else this.reflowTimer = environment.setTimeout(() => this.chartElement?.reflow(), lateReflow);
  }

  override reRenderChart(): void {
    this.renderChart();
  }

  /**
   * May run with nothing drawn, or twice in a row. The timer is cleared too, since its callback
   * looks up chartElement when it fires and would otherwise reach the next chart.
   */
  private erase(): void {
    environment.clearTimeout(this.reflowTimer);
    this.mouse?.destroy();
    this.mouse = null;
    this.chartElement?.destroy();
    this.chartElement = null;
  }

  override destroy(): void {
    this.erase();
    super.destroy();
  }

  // Configuration

  getChartConfig(): Config {
    // The given options are copied because the merges below write into config; the provider's own
    // must stay as they were for the next call.
    const { chart, title, series, xAxis, yAxis, colors, plotOptions } = this;
    const config: Config = {
      ...deepCopy({ chart: chart ?? {}, title, series, xAxis: xAxis ?? {}, yAxis: yAxis ?? {}, colors }),
      legend: { enabled: false, navigation: { activeColor: "#0091EA" } },
      exporting: { enabled: false },
      credits: { enabled: false },
      ...(plotOptions && { plotOptions: deepCopy(plotOptions) }),
    };
    const ofTypes: Config = {};
    // Runs from the last series to the first, so the first one's type wins where two disagree.
    // With 12 categories and limits of 6 columns and 10 bars, a column series before a bar series
    // ends with an xAxis.max of 5, not 9. The spread makes a copy, as reverse works in place.
    for (const { type } of [...(series ?? [])].reverse()) {
      deepMerge(ofTypes, this.getConfigByType((type ?? chart?.type) as ChartType));
    }
    // What a type needs wins over what was given: the value range from getLimitConfig replaces a
    // min and max of yAxis.
    deepMerge(config, ofTypes);
    this.setAllFontStyles(config);
    return config;
  }

  getConfigByType(type: ChartType | undefined): Config {
    const low = { title: { align: "low" } };
    // Handed over unbound: formatDataLabel reads y from the this that it is called with, not from
    // the provider.
    const dataLabels = { enabled: true, formatter: this.formatDataLabel };
    switch (type) {
      case Pipeline:
        return this.getPipelineConfig();
      case Bar: {
        const xAxis = { labels: { style: { textOverflow: "ellipsis" } }, ...low };
        // Both parts may style the labels of the x axis; merged, the ellipsis stays beside the
        // greatest width that the limit brings.
        return deepMerge({ plotOptions: { bar: { dataLabels } }, xAxis }, this.getLimitConfig(this.maxBarRowsCount));
      }
      case Column:
        return deepMerge(
          { plotOptions: { column: { dataLabels } }, yAxis: low },
          this.getLimitConfig(this.maxColumnRowsCount),
        );
      case Spline:
        return { plotOptions: { spline: { marker: { enabled: false } } }, yAxis: low };
      case Line:
      case Area:
      case Scatter:
        return { yAxis: low };
      case Pie:
        return {
          plotOptions: { pie: { innerSize: "40%", dataLabels: { enabled: false }, showInLegend: true } },
          legend: { enabled: true, margin: 0, padding: 0 },
        };
      case Gauge:
        return this.getGaugeConfig();
      default:
        return {};
    }
  }

  private getPipelineConfig(): Config {
    /** Every label stands in the middle of the funnel. */
    function centerLabels(this: DrawnVectorChart) {
      const x = (this.plotWidth - this.plotLeft) / 2;
      for (const { data } of this.series) {
        for (const { dataLabel } of data) dataLabel?.attr({ x, "text-anchor": "middle" });
      }
    }
    return {
      chart: { events: { load: centerLabels, redraw: centerLabels } },
      plotOptions: {
        series: { neckWidth: "55%", neckHeight: "0%" },
        funnel: { dataLabels: { distance: 0, color: "#FFFFFF", style: { textOutline: false } } },
      },
    };
  }

  /** A bar of no length has its value written beside it. */
  formatDataLabel(this: { readonly y?: number | null }): string | null {
    // A missing y counts as no length too; other values get null instead of a text.
    return this.y ? null : "0";
  }

  /** Shows so many categories at once, between the same values wherever the chart has been moved. */
  getLimitConfig(limit: number): Config {
    if (limit >= (this.xAxis?.categories?.length ?? 0)) return {};
    const { scrollable } = this;
    // The max is an index counted from 0: with a limit of 6 and 10 categories it is 5. Exactly 6
    // categories would have needed no limit.
    return {
      xAxis: { max: limit - 1, labels: { style: { "max-width": "100px" }, useHTML: true } },
      yAxis: this.getSeriesLimitValues(),
      chart: { panning: scrollable },
      plotOptions: { series: { tooltip: { followTouchMove: scrollable } } },
    };
  }

  /**
   * Zero always takes part, so the range includes the base line and is 0 to 0 without values. The
   * values 4 and 9 give 0 to 9, -2 and 7 give -2 to 7. An empty point counts as 0.
   */
  getSeriesLimitValues(): { min: number; max: number } {
    const values = (this.series ?? []).flatMap(({ data }: ChartSeries) =>
      (data ?? []).map((point) => (typeof point === "number" ? point : (point?.y ?? 0))),
    );
    return { min: Math.min(0, ...values), max: Math.max(0, ...values) };
  }

  private getGaugeConfig(): Config {
    const provider = this;
    // Belongs to this one configuration; a newly built one starts from 0 again and so has its
    // sizes set anew.
    let known = 0;
    // The band is spread last, so its own radius and thickness win.
    const plotBands = this.yAxis?.plotBands?.map((band) => ({ outerRadius: "105%", thickness: "9%", ...band }));
    // The defaults are shared by all gauges, and deepMerge writes into its first argument, hence
    // the copy.
    return deepMerge(deepCopy(defaultGaugeConfig) as Config, {
      ...(plotBands && { yAxis: { plotBands } }),
      chart: {
        events: {
          render(this: DrawnVectorChart) {
            const diameter = this.yAxis[0]?.center[2] ?? 0;
            if (diameter === known) return;
            // Must be noted before the update: that draws again and calls render once more, which
            // ends at the comparison above instead of going round forever.
            known = diameter;
            this.update(provider.getGaugeSizes(diameter, this.series[0]?.data[0]?.y), true);
          },
        },
      },
    });
  }

  /** All that depends on how large the gauge has become. */
  private getGaugeSizes(diameter: number, value: number | null | undefined): Config {
    const fontSize = this.getGaugeFontSize(diameter, value);
    // For a diameter of 200 the bottom spacing is -100, which lets the empty lower half of the
    // circle reach below the chart; the dial's base is 8 wide and the labels' distance is 29.
    return {
      chart: { spacingBottom: -diameter / 2 },
      plotOptions: {
        gauge: { dial: { baseWidth: (diameter * 4) / 100 } },
        series: { dataLabels: { y: -fontSize - 5, style: { fontSize: `${fontSize}px` } } },
      },
      yAxis: { offset: -diameter / 14.2, labels: { distance: diameter * 0.12 + 5 } },
    };
  }

  /** The more digits there are, the smaller they are. */
  getGaugeFontSize(diameter: number, value: number | null | undefined): number {
    // Counts characters, so a sign or a decimal point makes the text smaller too: -12.5 has five.
    // No value is measured as 0.
    const length = String(value ?? 0).length;
    const rows = Math.ceil(length / 3);
    // At a diameter of 305 the divisor cancels out: 42 gives 126 - 22 + 28 = 132, and 1234, with
    // two rows, 126 - 44 + 7 = 89.
    return (diameter * (126 - 11 * length + 28 / rows ** 2)) / 305;
  }

  /** Lays the chart's font under all that writes; what is said there already wins. */
  setAllFontStyles(config: Config): void {
    const style = this.fontStyles;
    // Taken before the merge, which overwrites config with the font and then lays this copy on
    // top. A label given only a red colour thus stays red and gains the family, size and weight.
    const given = deepCopy(config);
    const axis = { labels: { style }, title: { style } };
    const ofType = { dataLabels: { style } };
    const plotOptions = Object.fromEntries(["series", ...Object.values(ChartType)].map((type) => [type, ofType]));
    deepMerge(config, { xAxis: axis, yAxis: axis, plotOptions, legend: { itemStyle: style } }, given);
  }
}
