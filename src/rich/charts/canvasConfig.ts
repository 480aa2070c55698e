import type { ChartPoint } from "./baseChartProvider";

/*
 * The form in which a chart on a canvas is described. Scripts of the server know and change it, so it stays as it is,
 * whatever the library calls things by now.
 */

type Further = Record<string, unknown>;

export interface CanvasDataset extends Further {
  type?: "bar" | "line";
  label?: string;
  data?: (number | null)[];
  backgroundColor?: string | string[];
  borderColor?: string;
  borderWidth: number;
  pointBackgroundColor?: string | string[];
  fill?: false | "start";
  lineTension?: number;
  showLine?: boolean;
  gaugeData?: { value?: ChartPoint | number; valueColor?: string };
  gaugeLimits?: readonly number[];
}

export interface CanvasScale extends Further {
  gridLines?: { display?: boolean } & Further;
  scaleLabel?: { display: boolean; labelString?: string } & Further;
  ticks?: {
    suggestedMin?: number;
    /** Writes a label: a category, or a number of a scale of values. */
    callback?: (value: string | number, index: number) => unknown;
  } & Further;
}

/** An element of the drawn chart that lies under the finger. */
export interface TouchedItem {
  readonly index: number;
  readonly datasetIndex: number;
}

export interface CanvasOptions extends Further {
  layout: { padding: Partial<Record<"top" | "right" | "bottom" | "left", number>> };
  legend: { display: boolean; labels: { generateLabels?: (chart: never) => unknown[] } & Further } & Further;
  scales: { xAxes?: CanvasScale[]; yAxes?: CanvasScale[] };
  tooltips: { enabled: boolean; callbacks?: Record<string, (...args: never[]) => unknown> } & Further;
  /** Runs on the library's chart. */
  onClick?: (this: unknown, event: Event, active: readonly TouchedItem[]) => void;
}

export interface CanvasConfig {
  type?: "doughnut" | "horizontalBar" | "bar" | "line" | "qvgauge" | "qvfunnel";
  data: { labels: string[]; datasets: CanvasDataset[] };
  options: CanvasOptions;
  /** The stage of a funnel that is selected. */
  selectedItemIndex?: number | null;
}
