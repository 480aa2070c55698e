import type { Orientation } from "#core/platform/device";
import { service } from "#toolkit/classes/service";

/** The root of all that is on the screen. */
export interface ViewportService {
  readonly element?: { readonly dom: HTMLElement };
  getOrientation(): Orientation;
  /** Shows what is made of the configuration. */
  setActiveItem(item: { xclass: string; [option: string]: unknown }): void;
  /** The page that is shown. */
  readonly activeItem: object | null;
  /** Has a page follow the one that is shown; it is made of the configuration, or there already. */
  animateActiveItem(
    item: object,
    animation: { type: "slide" | "fade"; direction?: "left" | "right" },
    done?: () => void,
  ): void;
  addCls(name: string): void;
}

declare module "#toolkit/classes/service" {
  interface Services {
    "Quovane.Viewport": ViewportService;
  }
}

export const viewportService = service("Quovane.Viewport", {
  getOrientation: () => "portrait",
  setActiveItem: () => {},
  activeItem: null,
  animateActiveItem: (_item, _animation, done) => done?.(),
  addCls: () => {},
});
