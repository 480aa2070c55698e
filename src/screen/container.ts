import { router } from "#device/router/router";
import { options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import { MaskedContainer } from "./containers/maskedContainer";

/**
 * The container that everything is built on. As a popup it shows and hides through the router, so that the device's back
 * button closes it: `show` takes the route "container", which runs `baseShow`; `hide` goes back, which runs `baseHide`.
 */
@published("Quovane.Container", { type: "container" })
export class Container extends options(MaskedContainer, {
  /** True, or whether its route is transient (see the router's `ignoreBack`), as popups' routes are by default. */
  popup: false as boolean | { ignoreBack?: boolean } | null,
}) {
  private isRouted = false;
  /** `baseHide` came during an animation: the hide that follows it has left the router already. */
  private isHidePending = false;
  private hideArguments: unknown[] = [];
  private isCovered = false;

  override show(...args: unknown[]): this {
    if (!this.popup) return super.show(...args);
    // What it belongs to may stand beside the page that covers it: it is wanted above that.
    if (this.isCovered) this.leaveRouter();
    if (this.isRouted || this.isDestroyed) return this;
    this.isRouted = true;
    // Shown again before the hide took effect, it isn't to be hidden any more.
    this.isHidePending = false;
    const ignoreBack = this.popup === true || (this.popup.ignoreBack ?? true);
    router.route("container", this, args, { ignoreBack });
    return this;
  }

  /** Shows it really: the popup's route was taken, or is the present one again. */
  baseShow(...args: unknown[]): void {
    this.isCovered = false;
    super.show(...args);
  }

  override hide(...args: unknown[]): this {
    if (!this.popup) return super.hide(...args);
    if (this.isAnimating() || this.isHidePending || !this.isRouted) {
      if (!this.isAnimating()) this.isHidePending = false;
      return super.hide(...args);
    }
    this.hideArguments = args;
    router.back();
    if (this.isRouted) this.leaveRouter();
    return this;
  }

  /** Closes it where going back didn't: nothing lies beneath it, or back is locked. */
  private leaveRouter(): void {
    router.Manager?.history.removeStatesOf(this);
    this.baseHide();
  }

  /** Hides it really: its route was left. */
  baseHide(): void {
    this.isHidePending = this.isAnimating();
    this.isRouted = this.isCovered = false;
    const args = this.hideArguments;
    this.hideArguments = [];
    super.hide(...args);
  }

  /** Hides it while a page lies over it; when that is left, the router shows it again. */
  cover(): void {
    this.isCovered = true;
    this.activeAnimation?.stop();
    super.hide(false);
  }

  override destroy(): void {
    if (this.isRouted) this.leaveRouter();
    super.destroy();
  }
}
