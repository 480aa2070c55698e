import { nameOf } from "#core/vocabulary/enums";
import { PullRefreshState } from "#core/vocabulary/pages";
import { Component } from "#screen/component";
import { LoadMask } from "#screen/masks/loadMask";
import { node, nodeFromMarkup } from "#screen/nodes";
import type { Scroller } from "#screen/scroller";
import { option, options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";

const radius = 40;
const round = 2 * Math.PI * radius;
/** How much further than the spinner's height the content has to be pulled. */
const surplus = 10;

/**
 * The spinner above a list, which fills up as the content is pulled down. Let go when it is full, it raises "startrefresh",
 * and turns until it is told to stop.
 */
@published("Quovane.controls.PullRefresh", { also: ["Quovane.PullRefresh"] })
export class PullRefresh extends options(Component, {
  /** What is pulled; it belongs to the list. */
  scrollable: option<Scroller | null>(null),
  overpullSnapBackDuration: 300,
  /** It moves with what is pulled. */
  translatable: true,
}) {
  private state: PullRefreshState = PullRefreshState.Pull;
  private readonly inner = node("div", "qv-pullrefresh");
  private arc: Element | null = null;
  /** The list is to be read as soon as the content has come to rest. */
  private isStarting = false;

  protected override createElement(): HTMLElement {
    this.inner.append(nodeFromMarkup(LoadMask.SpinnerHtml));
    return node("div", `x-unsized qv-pullrefresh-wrap ${classOf(this.state)}`, this.inner);
  }

  // What is pulled

  override applyScrollable(scroller: Scroller | null): Scroller | null {
    return scroller;
  }

  override updateScrollable(scroller: Scroller | null, old?: Scroller | null): void {
    old?.un("scroll", "onScroll", this).un("pullend", "onPullEnd", this).un("scrollend", "onScrollEnd", this);
    scroller?.setConfig({ pullable: true });
    scroller?.on("scroll", "onScroll", this).on("pullend", "onPullEnd", this).on("scrollend", "onScrollEnd", this);
  }

  onScroll(_scroller: Scroller, _x: number, y: number): void {
    if (y > 0 || this.state === PullRefreshState.Loading) return;
    const ratio = -y / (this.getPullHeight() + surplus);
    this.setSpinnerRatio(ratio);
    const state = ratio >= 1 ? PullRefreshState.Release : PullRefreshState.Pull;
    if (state !== this.state) this.setState(state);
  }

  /** The content comes to rest with the spinner in view. */
  onPullEnd(): void {
    if (this.state !== PullRefreshState.Release) return;
    this.isStarting = true;
    this.setState(PullRefreshState.Loading);
    this.scrollable?.restAt(this.getPullHeight(), this.overpullSnapBackDuration);
  }

  onScrollEnd(): void {
    if (this.isStarting) this.startRefresh();
    this.isStarting = false;
  }

  startRefresh(): void {
    this.fire("startrefresh");
  }

  stop(): void {
    this.scrollable?.restAt(0);
    this.scrollable?.scrollTo(undefined, 0);
    this.setState(PullRefreshState.Pull);
  }

  // Look

  getState(): PullRefreshState {
    return this.state;
  }

  setState(state: PullRefreshState): void {
    this.element.replaceCls(classOf(this.state), classOf(state));
    this.state = state;
  }

  getPullHeight(): number {
    return this.inner.offsetHeight;
  }

  /** Draws the part of the circle that has been pulled, beginning at its top. */
  setSpinnerRatio(ratio: number): void {
    if (ratio < 0) return;
    if (!this.arc) {
      this.arc = this.inner.querySelector(".qv-loading-spinner-c2");
      this.arc?.setAttribute("stroke-dashoffset", String(round / 4));
    }
    const dash = Math.max(0, round * Math.min(ratio, 1) - 1);
    this.arc?.setAttribute("stroke-dasharray", `${dash} ${round - dash}`);
  }

  override destroy(): void {
    if (this.isDestroyed) return;
    this.setConfig({ scrollable: null });
    super.destroy();
  }
}

const classOf = (state: PullRefreshState) => `qv-pullrefresh-${nameOf(PullRefreshState, state)?.toLowerCase()}`;
