/*
 * Shows the kinds of chart on a few small sets of figures. The points are worked out once, as the
 * module loads, and several samples use the same arrays, so a changed figure shows in more than
 * one chart. The charts themselves are made when show runs.
 */
import { ChartType } from "../../../src/core/vocabulary/pages";
import { Chart } from "../../../src/rich/charts/chart";
import type { Made } from "../../../src/screen/make";
import { node } from "../../../src/screen/nodes";
import type { Group, Sample } from "../gallery";

const months = ["Jan", "Feb", "Mar", "Apr", "May", "Jun"];
/**
 * Pairs names with values by position. A name without a value gets null, and so does a null value,
 * while 0 stays 0, as for the last of the regions; values beyond the names are dropped.
 */
const points = (names: readonly string[], ...values: readonly (number | null)[]) =>
  names.map((name, index) => ({ name, y: values[index] ?? null }));

const won = points(months, 12, 19, 8, 15, 22, 17);
const lost = points(months, 5, 7, 9, 4, 6, 3);
const stages = points(["Qualification", "Proposal", "Negotiation", "Won"], 48, 31, 17, 9);
const regions = points(
  ["Great Britain", "Germany and Austria", "The Nordic countries and Poland", "France"],
  84,
  62,
  41,
  0,
);

/**
 * The config is spread last, so a title or an id given in it would replace the ones set here. An
 * empty config leaves a chart with just these two.
 */
const sample = (title: string, id: string, config: Made<Chart>): Sample => ({
  title,
  show() {
    const place = node("div", "gallery-card gallery-chart");
    Chart.create({ id, title: { text: title }, ...config }).renderTo(place);
    return place;
  },
});

/**
 * The gauge has four tick positions and three bands, one for each interval between neighbouring
 * ticks: 0 to 50, 50 to 80 and 80 to 120. Its value 72 lies in the middle one. A new tick
 * therefore calls for a new band.
 */
export const group: Group = {
  title: "Charts",
  samples: [
    sample("Columns", "columns", {
      series: [{ type: ChartType.Column, name: "Won", color: "#3a6bd6", data: won }],
      yAxis: { title: { text: "Deals" } },
    }),
    sample("Columns and a line", "mixed", {
      series: [
        { type: ChartType.Column, name: "Won", color: "#3a6bd6", data: won },
        { type: ChartType.Line, name: "Lost", color: "#d8556d", data: lost },
      ],
    }),
    sample("Bars", "bars", {
      series: [{ type: ChartType.Bar, name: "Accounts", color: "#16a394", data: regions }],
    }),
    sample("Smoothed lines", "spline", {
      series: [
        { type: ChartType.Spline, name: "Won", color: "#3a6bd6", data: won },
        { type: ChartType.Spline, name: "Lost", color: "#f0a33c", data: lost },
      ],
    }),
    sample("Area", "area", { series: [{ type: ChartType.Area, name: "Won", color: "#7d62cc", data: won }] }),
    sample("Points", "scatter", { series: [{ type: ChartType.Scatter, name: "Won", color: "#e37b45", data: won }] }),
    sample("Pie", "pie", { series: [{ type: ChartType.Pie, name: "Deals", data: stages }] }),
    sample("Gauge", "gauge", {
      series: [{ type: ChartType.Gauge, name: "Share of the target", data: [{ name: "Ann", y: 72 }] }],
      yAxis: {
        tickPositions: [0, 50, 80, 120],
        plotBands: [{ color: "#e6848f" }, { color: "#f3c069" }, { color: "#5db88a" }],
      },
    }),
    sample("Funnel", "funnel", { series: [{ type: ChartType.Pipeline, name: "Deals", data: stages }] }),
    sample("Nothing to show", "nothing", {}),
  ],
};
