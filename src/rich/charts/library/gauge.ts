import { type ChartArea, DatasetController, defaults, Element, type UpdateMode } from "chart.js";
import { getFormattedValue } from "#core/values/numbers";
import { within } from "#toolkit/numbers";
import type { CanvasDataset } from "../canvasConfig";

/** The ring begins at the left and ends at the right, above its centre. */
const start = Math.PI;
/** As parts of the radius. */
const ringWidth = 0.16;
const ringMiddle = 1 - ringWidth / 2;
/** Between two bands. */
const gap = 0.025;
const labelHeight = 20;
const labelGap = 7;
/** So near above the centre a limit is written over the ring, not beside it. */
const nearMiddle = 0.2;

interface DialProperties {
  /** Where the pointer stands: 0 at the first limit, 1 at the last. */
  share: number;
}

/** Half a ring of coloured bands, with a pointer at a value. */
export class Dial extends Element<DialProperties> {
  static id = "qvdial";
  static override defaults = {};
  share = 0;
  dataset: CanvasDataset | null = null;

  draw(context: CanvasRenderingContext2D, area: ChartArea): void {
    if (!this.dataset) return;
    const { backgroundColor, gaugeData } = this.dataset;
    const limits = limitsOf(this.dataset);
    const colors = Array.isArray(backgroundColor) ? backgroundColor : [];
    context.save();
    context.font = `12px ${defaults.font.family}`;
    const radius = findRadius(context, area, limits);
    const width = radius * ringWidth;
    const middle = radius * ringMiddle;

    context.translate(
      (area.left + area.right) / 2,
      area.top + labelHeight + (area.height - 2 * labelHeight + radius) / 2,
    );
    for (const [index, limit] of limits.entries()) {
      const angle = start * (1 + shareOf(limit, limits));
      context.fillStyle = String(defaults.color);
      const [x, y] = [Math.cos(angle), Math.sin(angle)];
      const isEnd = index === 0 || index === limits.length - 1;
      // The first and the last stand below the ends of the ring, the others around it.
      context.textAlign = isEnd || Math.abs(x) < nearMiddle ? "center" : x < 0 ? "right" : "left";
      if (isEnd) context.fillText(formatNumber(limit), x * middle, 16);
      else context.fillText(formatNumber(limit), x * (radius + labelGap), y * (radius + labelGap));
      const next = limits[index + 1];
      if (next === undefined) continue;
      context.beginPath();
      context.lineWidth = width;
      context.strokeStyle = colors[index] || "#dfe3ea";
      const end = start * (1 + shareOf(next, limits));
      context.arc(0, 0, middle, angle + (index ? gap / 2 : 0), end - (next === limits.at(-1) ? 0 : gap / 2));
      context.stroke();
    }

    context.textAlign = "center";
    context.fillStyle = gaugeData?.valueColor ?? "#18212f";
    context.save();
    context.rotate(start * (1 + this.share));
    context.beginPath();
    context.moveTo(radius - width - 4, 0);
    context.lineTo(radius * 0.56, -radius * 0.045);
    context.lineTo(radius * 0.56, radius * 0.045);
    context.fill();
    context.restore();
    const text = formatNumber(valueIn(this.dataset));
    context.font = `600 ${Math.round(Math.min(radius * 0.34, (radius * 1.6) / text.length))}px ${defaults.font.family}`;
    context.fillText(text, 0, -radius * 0.06);
    context.restore();
  }
}

const formatNumber = (value: number) => getFormattedValue(value, { hideZeroDecimalPlaces: true });

function valueIn({ gaugeData }: CanvasDataset): number {
  const given = gaugeData?.value;
  return Number(typeof given === "object" ? given?.y : given) || 0;
}

function limitsOf({ gaugeLimits }: CanvasDataset): readonly number[] {
  return gaugeLimits && gaugeLimits.length > 1 ? gaugeLimits : [0, 100];
}

/** As large as the place allows with all limits written around the ring. */
function findRadius(
  context: CanvasRenderingContext2D,
  { width, height }: ChartArea,
  limits: readonly number[],
): number {
  const radii = limits.map((limit, index) => {
    const label = context.measureText(formatNumber(limit)).width;
    if (index === 0 || index === limits.length - 1) return (width - label) / 2 / ringMiddle;
    const x = Math.abs(Math.cos(start * shareOf(limit, limits)));
    return x < nearMiddle ? Number.POSITIVE_INFINITY : (width / 2 - label) / x - labelGap;
  });
  return Math.max(0, Math.min(width / 2 - labelHeight, height - 2 * labelHeight, ...radii));
}

/** Which part of the way from the first to the last limit a value is. */
function shareOf(value: number, limits: readonly number[]): number {
  const [first = 0, last = 100] = [limits[0], limits.at(-1)];
  return within((value - first) / (last - first || 1), 0, 1);
}

/** Shows one value between limits. */
export class Gauge extends DatasetController {
  static id = "qvgauge";
  static defaults = {
    datasetElementType: "qvdial",
    dataElementType: "qvdial",
    animations: { numbers: { type: "number", properties: ["share"] } },
  };

  override linkScales(): void {}

  override update(mode: UpdateMode): void {
    const dial = this._cachedMeta.dataset as unknown as Dial;
    const dataset = this.getDataset() as unknown as CanvasDataset;
    dial.dataset = dataset;
    const share = mode === "reset" ? 0 : shareOf(valueIn(dataset), limitsOf(dataset));
    this.updateElement(dial as never, undefined as never, { share }, mode);
  }
}
