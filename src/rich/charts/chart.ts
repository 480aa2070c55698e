/*
 * Puts a chart component on the page and leaves the drawing to a provider object that is created
 * by class name. Initializing builds the provider from the options as they stand, and the first
 * "painted" event has it draw. Later calls are passed on to the provider and do nothing while
 * there is none. The component itself keeps the style classes that follow the options, and raises
 * the provider's taps again as its own events.
 */
import { logger } from "#core/log/logger";
import { Component } from "#screen/component";
import { ScreenElement } from "#screen/element";
import { node } from "#screen/nodes";
import type { Scrollable, Scroller } from "#screen/scroller";
import { options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import { createByName, find } from "#toolkit/classes/registry";
import { type BaseChartProvider, chartOptions } from "./baseChartProvider";

const usualProvider = "Quovane.CanvasChartProvider";

/**
 * One chart of a page, drawn by its provider when it first comes on the screen. Raises "chartpointtap" (chart, index of the
 * point, index of its series) and "charttap" (chart, event).
 */
@published("Quovane.controls.Chart", { also: ["Quovane.Chart"], type: "qvchart" })
export class Chart extends options(Component, { ...chartOptions, baseCls: "x-chart" }) {
  /** Names the class that draws the charts made from now on. */
  static ProviderClassName: string | null = null;
  provider: BaseChartProvider | null = null;
  private containerElement!: HTMLElement;
  private typeClasses: readonly string[] = [];

  protected override createElement(): HTMLElement {
    this.containerElement = node("div", "x-chart-container");
    return node("div", "", node("div", "x-chart-scroll-icon"), this.containerElement);
  }

  override initialize(): void {
    super.initialize();
    this.createProvider();
    // If renderChart was called before the first painting, the provider already has its chart
    // element and nothing is drawn twice.
    const draw = () => this.provider?.chartElement ?? this.renderChart();
    this.on("painted", draw, this, { single: true });
  }

  createProvider(): void {
    const { chart, colors, title, series, plotOptions, xAxis, yAxis } = this;
    const { maxBarRowsCount, maxColumnRowsCount, fontStyles, scrollable, legend } = this;
    // The type of the whole chart goes before that of the first series. The container must exist
    // by now, so createElement has to run first.
    const provider = createByName<BaseChartProvider>(this.findProviderClass(), {
      containerElement: ScreenElement.of(this.containerElement),
      type: chart?.type ?? series?.[0]?.type,
      ...{ chart, colors, title, series, plotOptions, xAxis, yAxis },
      ...{ maxBarRowsCount, maxColumnRowsCount, fontStyles, legend, scrollable: Boolean(scrollable) },
    });
    provider.on("chartpointtap", (index, datasetIndex) => this.fire("chartpointtap", this, index, datasetIndex));
    provider.on("charttap", (event) => this.fire("charttap", this, event));
    this.provider = provider;
  }

  private findProviderClass(): string {
    // Read through the constructor, so a subclass can name its own provider and otherwise inherits
    // this one.
    const name = (this.constructor as typeof Chart).ProviderClassName;
    // Null leads to the usual provider without a message; a name that the registry lacks is logged
    // first.
    if (!name || find(name)) return name ?? usualProvider;
    logger.error(`There is no class "${name}" to draw charts`);
    return usualProvider;
  }

  // Style classes

  updateChart(): void {
    this.showTypes();
  }

  updateSeries(): void {
    this.showTypes();
    this.element.toggleCls("qv-chart-multiseries", (this.series?.length ?? 0) > 1);
  }

  private showTypes(): void {
    // The former classes go first, as the options no longer tell which they were. A chart of type
    // "bar" whose first series is a "line" gets both x-chart-bar and x-chart-line.
    this.removeCls(this.typeClasses);
    const types = [this.chart?.type, this.series?.[0]?.type];
    this.typeClasses = types.filter(Boolean).map((type) => `x-chart-${type}`);
    this.addCls(this.typeClasses);
  }

  private showScrollSign(): void {
    this.element.toggleCls("x-chart-scrollable", this.getIsScrollAvailable());
  }

  /** Of a chart it says whether the finger may move one that shows only some of its categories. */
  override applyScrollable(given: Scrollable): Scroller | null {
    // The cast only satisfies the inherited signature: the option holds a plain boolean, without a
    // scroller's methods.
    return Boolean(given) as unknown as Scroller;
  }

  override updateScrollable(scrollable: unknown): void {
    this.provider?.setConfig({ scrollable: Boolean(scrollable) });
  }

  // What the provider does

  renderChart(): void {
    this.provider?.renderChart();
    // Asked after drawing, so that the sign follows the provider's answer for the chart just
    // drawn.
    this.showScrollSign();
  }

  refresh(): void {
    this.provider?.refresh();
    this.showScrollSign();
  }

  reflow(): void {
    this.provider?.reflow();
  }

  reRenderChart(): void {
    this.provider?.reRenderChart();
  }

  selectPoint(pointIndex: number, serieIndex?: number): void {
    this.provider?.selectPoint(pointIndex, serieIndex);
  }

  deselectAllPoints(): void {
    this.provider?.deselectAllPoints();
  }

  getIsScrollAvailable(): boolean {
    return this.provider?.getIsScrollAvailable() ?? false;
  }

  override destroy(): void {
    // The provider goes first, while the component that holds its container is still there.
    this.provider?.destroy();
    super.destroy();
  }
}
