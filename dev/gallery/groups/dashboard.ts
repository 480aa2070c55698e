/*
 * Shows grid layouts with charts and with plain boxes in them. The items are made as the module
 * loads, while the layout around them is made when show runs. Rows and columns count from 0, and
 * an item's place and spans are given by hand, so moving one means checking its neighbours.
 */
import { ChartType } from "../../../src/core/vocabulary/pages";
import { Chart } from "../../../src/rich/charts/chart";
import { GridLayout } from "../../../src/rich/dashboard/gridLayout";
import { Component } from "../../../src/screen/component";
import { node } from "../../../src/screen/nodes";
import type { Group, Sample } from "../gallery";

/**
 * The cast hides a missing number, so both lists need the same length.
 */
const points = ["Jan", "Feb", "Mar", "Apr"].map((name, index) => ({ name, y: [12, 19, 8, 15][index] as number }));
const chart = (type: ChartType, name: string) =>
  Chart.create({ cls: "gallery-widget", title: { text: name }, series: [{ type, name, data: points }] });
const box = (text: string) => Component.create({ cls: "gallery-widget", text });

const sample = (title: string, id: string, items: GridLayout["$options"]["items"], rowHeight = "100px"): Sample => ({
  title,
  show() {
    const place = node("div");
    GridLayout.create({ id, rowHeight, items: items ?? [] }).renderTo(place);
    return place;
  },
});

/**
 * In the first two samples the spans side by side add up to 24: the pie takes columns 0 to 11 and
 * the area 12 to 23. Box A spans two rows and so stands beside both B and C.
 */
export const group: Group = {
  title: "Dashboard",
  samples: [
    sample("Charts", "charts", [
      { item: chart(ChartType.Column, "Won"), row: 0, column: 0, colSpan: 24, rowSpan: 2 },
      { item: chart(ChartType.Pie, "Share"), row: 2, column: 0, colSpan: 12, rowSpan: 2 },
      { item: chart(ChartType.Area, "Total"), row: 2, column: 12, colSpan: 12, rowSpan: 2 },
    ]),
    sample("One beside two", "example", [
      { item: box("A"), row: 0, column: 0, rowSpan: 2, colSpan: 12 },
      { item: box("B"), row: 0, column: 12, colSpan: 12 },
      { item: box("C"), row: 1, column: 12, colSpan: 12 },
    ]),
    sample("Room on both sides", "alone", [{ item: box("D"), row: 0, column: 6, colSpan: 6 }], "48px"),
  ],
};
