import { DoughnutController, defaults, Element, type UpdateMode } from "chart.js";
import { truncateSymbols } from "#core/texts/truncate";
import { getFormattedValue } from "#core/values/numbers";
import type { DrawnChart } from ".";

const space = 3;
/** Stages without a value can be seen and touched, too. */
const leastWidth = 6;
const padding = 8;
/** The names take no more than this part of the width. */
const nameShare = 0.42;

const nameFont = () => `12px ${defaults.font.family}`;
const valueFont = () => `600 13px ${defaults.font.family}`;

interface Place {
  /** The middle of the upper edge, and how long this and the lower edge are. */
  x: number;
  y: number;
  width: number;
  nextWidth: number;
  height: number;
}

interface Look {
  backgroundColor: string;
}

/** How long the upper edge of a stage is; the last one is as wide below as above. */
const edgeOf = (shares: readonly number[], index: number, width: number) =>
  Math.max(leastWidth, (shares[Math.min(index, shares.length - 1)] ?? 0) * (width - padding));

/** The room for a value in a stage, and where it begins beside it, from the middle. */
const roomIn = (width: number, nextWidth: number) => Math.min(width, nextWidth) - 2 * padding;
const besideOf = (width: number, nextWidth: number) => (width + nextWidth) / 4 + padding;

function measure(context: CanvasRenderingContext2D, font: string, texts: readonly string[]): number[] {
  context.font = font;
  return texts.map((text) => context.measureText(text).width);
}

/** How wide a funnel is in its column: where a value fits neither into its stage nor beside it, all leave room for the longest. */
function findWidth(column: number, shares: readonly number[][], lengths: readonly number[][]): number {
  const hasRoom = (own: readonly number[], index: number, length: number) => {
    const edges = [edgeOf(own, index, column), edgeOf(own, index + 1, column)] as const;
    return length <= Math.max(roomIn(...edges), column / 2 - besideOf(...edges));
  };
  const isWide = shares.every((own, funnel) =>
    own.every((_, index) => hasRoom(own, index, lengths[funnel]?.[index] ?? 0)),
  );
  return isWide ? column : Math.max(0, column - Math.max(...lengths.flat()) - 2 * padding);
}

interface Names {
  name: string;
  value: string;
  nameX: number;
  isFaded: boolean;
}

/** One stage: as wide as it has much, and on the way to the next one. */
export class FunnelStage extends Element<Place, Look> {
  static id = "qvfunnelstage";
  static override defaults = { backgroundColor: "", borderWidth: 0 };
  width = 0;
  nextWidth = 0;
  height = 0;
  names: Names | null = null;

  draw(context: CanvasRenderingContext2D): void {
    const { x, y, width, nextWidth, height, names } = this;
    if (!names) return;
    context.save();
    context.globalAlpha = names.isFaded ? 0.3 : 1;
    context.beginPath();
    context.moveTo(x - width / 2, y);
    context.lineTo(x + width / 2, y);
    context.lineTo(x + nextWidth / 2, y + height);
    context.lineTo(x - nextWidth / 2, y + height);
    context.closePath();
    context.fillStyle = this.options.backgroundColor;
    context.fill();

    const middle = y + height / 2;
    const isTurned = names.nameX > x;
    context.textBaseline = "middle";
    context.font = nameFont();
    context.fillStyle = String(defaults.color);
    context.textAlign = isTurned ? "right" : "left";
    context.fillText(names.name, names.nameX, middle);
    context.font = valueFont();
    const isInside = context.measureText(names.value).width <= roomIn(width, nextWidth);
    if (isInside) context.textAlign = "center";
    context.fillStyle = isInside ? "#ffffff" : "#4d5868";
    const edge = besideOf(width, nextWidth);
    context.fillText(names.value, isInside ? x : x + (isTurned ? -edge : edge), middle);
    context.restore();
  }

  inRange(x: number, y: number): boolean {
    return Math.abs(x - this.x) <= Math.max(this.width, this.nextWidth) / 2 && y >= this.y && y < this.y + this.height;
  }

  getCenterPoint(): { x: number; y: number } {
    return { x: this.x, y: this.y + this.height / 2 };
  }

  override tooltipPosition(): { x: number; y: number } {
    return this.getCenterPoint();
  }
}

/** Stages below each other, from the widest to what is left of it. Reads its values as a pie does. */
export class Funnel extends DoughnutController {
  static override id = "qvfunnel";
  static override defaults = {
    datasetElementType: false,
    dataElementType: "qvfunnelstage",
    animations: { numbers: { type: "number", properties: ["x", "y", "width", "nextWidth", "height"] } },
  };
  declare chart: DrawnChart;

  override update(mode: UpdateMode): void {
    const stages = this.getMeta().data;
    this.updateElements(stages, 0, stages.length, mode);
  }

  /** Several funnels stand side by side. */
  override updateElements(stages: Element[], start: number, count: number, mode: UpdateMode): void {
    const { chart } = this;
    const { left, top, width: all, height: whole } = chart.chartArea;
    const isTurned = document.dir === "rtl";
    const values = chart.data.datasets.map(({ data }) => (data as number[]).map((value) => Number(value) || 0));
    const texts = values.map((own) => own.map((value) => getFormattedValue(value, { hideZeroDecimalPlaces: true })));
    const labels = (chart.data.labels ?? []).map((label) => truncateSymbols(String(label ?? ""), 24, "..."));
    const longest = Math.max(0, ...measure(chart.ctx, nameFont(), labels));
    const forNames = Math.min(longest + 2 * padding, all * nameShare);
    const column = (all - forNames) / values.length;
    const greatest = Math.max(1e-9, ...values.flat().map(Math.abs));
    const shares = values.map((own) => own.map((value) => Math.abs(value) / greatest));
    const lengths = texts.map((own) => measure(chart.ctx, valueFont(), own));
    const width = findWidth(column, shares, lengths);
    const middle = forNames + column * this.index + width / 2;
    const x = left + (isTurned ? all - middle : middle);
    const own = shares[this.index] ?? [];
    const height = whole / Math.max(1, own.length);
    const selected = chart.config.selectedItemIndex;
    for (let index = start; index < start + count; index++) {
      const stage = stages[index] as FunnelStage;
      stage.names = {
        name: this.index === 0 ? (labels[index] ?? "") : "",
        value: texts[this.index]?.[index] ?? "",
        nameX: isTurned ? left + all : left,
        isFaded: typeof selected === "number" && selected !== index,
      };
      const place: Place = {
        x,
        y: top + index * height,
        width: mode === "reset" ? leastWidth : edgeOf(own, index, width),
        nextWidth: mode === "reset" ? leastWidth : edgeOf(own, index + 1, width),
        height: height - space,
      };
      const options = this.resolveDataElementOptions(index, stage.active ? "active" : mode);
      this.updateElement(stage, index, { ...place, options }, mode);
    }
  }
}
