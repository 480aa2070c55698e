import type { ChartType } from "#core/vocabulary/pages";
import type { ScreenElement } from "#screen/element";
import { abstractCall } from "#toolkit/classes/define";
import { options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import { Evented } from "#toolkit/events";

export interface ChartPoint {
  readonly name?: string;
  readonly y?: number | null;
}

export interface ChartSeries {
  type?: ChartType;
  name?: string;
  color?: string;
  /** A gauge has one value, which may be a plain number. */
  data?: readonly (ChartPoint | number)[];
}

interface ChartAxis {
  title?: { text?: string } | null;
  categories?: readonly string[];
  /** Of a gauge, with the limits between which they lie. */
  plotBands?: readonly { color?: string; [further: string]: unknown }[];
  tickPositions?: readonly number[];
  [further: string]: unknown;
}

/** What a chart shows and how, in a form that no drawing library decides: its component hands this to its provider. */
export const chartOptions = {
  chart: null as { type?: ChartType; [further: string]: unknown } | null,
  series: null as ChartSeries[] | null,
  xAxis: null as ChartAxis | null,
  yAxis: null as ChartAxis | null,
  plotOptions: null as { series?: { dataLabels?: { style?: { color?: string } } }; [further: string]: unknown } | null,
  colors: null as readonly string[] | null,
  title: null as { text?: string } | null,
  /** Forced on or off, or left to the provider. */
  legend: null as boolean | null,
  /** So many categories are seen at once. */
  maxBarRowsCount: 5,
  maxColumnRowsCount: 5,
  fontStyles: {} as Record<string, unknown>,
  scrollable: false,
};

/**
 * Draws a chart into an element with the library that it knows. Raises "chartpointtap" (index of the point, index of its
 * series, event) and "charttap" (event).
 */
@published("Quovane.controls.charts.BaseChartProvider")
export class BaseChartProvider extends options(Evented, {
  containerElement: null as ScreenElement | null,
  type: undefined as ChartType | undefined,
  ...chartOptions,
}) {
  /** The library's chart, once one is drawn. */
  chartElement: unknown = null;

  getIsScrollAvailable(): boolean {
    return false;
  }

  refresh(): void {
    abstractCall(this, "refresh");
  }

  reflow(): void {
    abstractCall(this, "reflow");
  }

  renderChart(): void {
    abstractCall(this, "renderChart");
  }

  reRenderChart(): void {
    abstractCall(this, "reRenderChart");
  }

  selectPoint(_pointIndex: number, _serieIndex?: number): void {
    abstractCall(this, "selectPoint");
  }

  deselectAllPoints(): void {
    abstractCall(this, "deselectAllPoints");
  }

  override destroy(): void {
    this.chartElement = null;
    super.destroy();
  }
}
