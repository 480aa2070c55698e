import { system } from "#core/platform/system";
import { type AnimationConfig, ScreenAnimation } from "../animations";
import type { Direction } from "../gestures";

/** How a container places its items. */
export interface Layout {
  /** "auto" is plain flow, "fit" gives all the room to each item, "card" shows one at a time. */
  type: "auto" | "fit" | "card" | "hbox" | "vbox";
  /** Along the box: the items together at its start, middle or end. */
  pack?: "start" | "center" | "end" | "justify";
  /** Across the box. */
  align?: "start" | "center" | "end" | "stretch";
  /** Of a card layout: how one item follows another. */
  animation?: (AnimationConfig & { reverse?: boolean }) | AnimationConfig["type"] | null;
}

export type LayoutSetting = Layout | Layout["type"] | null;

export function layoutOf(setting: LayoutSetting): Layout {
  return typeof setting === "string" ? { type: setting } : { ...(setting ?? { type: "auto" as const }) };
}

/** The style classes that lay out the inner element. */
export function layoutClasses({ type, pack, align }: Layout): string[] {
  const classes = [`x-layout-${type}`];
  if (pack) classes.push(`x-pack-${pack}`);
  if (align) classes.push(`x-align-${align}`);
  return classes;
}

const opposite: Record<Direction, Direction> = { left: "right", right: "left", up: "down", down: "up" };

/** One card following another, both moving the same way. */
export class CardChange {
  private readonly parts: ScreenAnimation[] = [];
  private left = 0;

  constructor(private readonly done: () => void) {}

  run(incoming: HTMLElement, outgoing: HTMLElement | null, settings: object): void {
    const { direction = "left", reverse, ...rest } = settings as { direction?: Direction; reverse?: boolean };
    const way = reverse ? opposite[direction] : direction;
    const easing = system.name === "iOS" ? { easing: "cubic-bezier(1,0,0,0)" } : {};
    const moving: [HTMLElement, boolean][] = [[incoming, false]];
    if (outgoing) moving.push([outgoing, true]);
    this.left = moving.length;
    for (const [element, out] of moving) {
      const part = ScreenAnimation.create({ ...easing, ...rest, direction: way, out });
      this.parts.push(part);
      part.run(element, () => this.finishPart());
    }
  }

  /** The browser's part in it; none where nothing moves. */
  get slide(): Animation | null {
    return this.parts[0]?.motion ?? null;
  }

  private finishPart(): void {
    if (--this.left === 0) this.done();
  }

  /** Jumps to the end. */
  stop(): void {
    for (const part of this.parts) part.stop();
  }

  destroy(): void {
    this.stop();
  }
}
