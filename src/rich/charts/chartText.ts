/*
 * Joins the title and one part per series, skipping empty ones: "Sales" with a series "North" of 3
 * and 5 gives "Sales. North: 3, 5".
 */
import { getFormattedValue } from "#core/values/numbers";
import type { ChartSeries, chartOptions } from "./baseChartProvider";

/** The chart's name and values, to be read out. */
export function chartText(title: typeof chartOptions.title, series: readonly ChartSeries[]): string {
  const lines = series.map(({ name, data }) => {
    const values = (data ?? []).map((point) => {
      // Spreading a null point gives an empty object, so it does not throw here.
      const { name = "", y } = typeof point === "number" ? { y: point } : { ...point };
      return `${name} ${getFormattedValue(y, { hideZeroDecimalPlaces: true })}`.trim();
    });
    return [name, values.join(", ")].filter(Boolean).join(": ");
  });
  return [title?.text, ...lines].filter(Boolean).join(". ");
}
