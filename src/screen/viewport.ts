import { system } from "#core/platform/system";
import { options } from "#toolkit/classes/options";
import { singleton } from "#toolkit/classes/publish";
import { Delay } from "#toolkit/timers";
import { showCaretLine } from "./caretLine";
import { Container } from "./container";
import { keyboard } from "./keyboard";
import { type Orientation, orientationOf } from "./orientation";

const turnTime = 200;

interface TurningWindow {
  /** Degrees; only where the web view reports turns of the device. */
  orientation?: number;
}

/**
 * The root of all that is on the screen: it has one active item, and whatever floats lies over that. Hears gestures
 * anywhere on the screen; raises "resize" and "orientationchange" (viewport, orientation, width, height).
 */
class Viewport extends options(Container, { id: "viewport", baseCls: "x-viewport", layout: { type: "card" } }) {
  private orientation: Orientation = "portrait";

  override initialize(): void {
    super.initialize();
    document.body.append(this.element.dom);
    this.orientation = this.measureOrientation();
    this.on("resize", this.checkOrientation, this, { order: "before" });
    // Whoever types goes on doing so when the page has got another size.
    this.on("resize", () => keyboard.ActiveElement && showCaretLine(keyboard.ActiveElement));
    // The new size may come after this, and brings the news itself.
    const later = new Delay(() => this.checkOrientation());
    screen.orientation?.addEventListener("change", () => later.start(turnTime));
    addEventListener("orientationchange", () => later.start(turnTime));
  }

  getOrientation(): Orientation {
    return this.orientation;
  }

  getWindowWidth(): number {
    return window.innerWidth;
  }

  getWindowHeight(): number {
    return window.innerHeight;
  }

  private measureOrientation(): Orientation {
    const angle = (window as TurningWindow).orientation;
    const type = screen.orientation?.type;
    return orientationOf({ system, type, angle, width: window.innerWidth, height: window.innerHeight });
  }

  private checkOrientation(): void {
    const orientation = this.measureOrientation();
    if (orientation === this.orientation) return;
    this.orientation = orientation;
    if (system.name === "Android" && keyboard.isOpen) keyboard.close();
    this.fire("orientationchange", this, orientation, window.innerWidth, window.innerHeight);
  }
}

export const viewport = singleton(Viewport, "Quovane.Viewport");
