import { RecordPanel } from "#controls/record/recordPanel";
import type { Exception } from "#core/failures/exception";
import { BaseModelPageView } from "#pages/base/baseModelPageView";
import { Container } from "#screen/container";
import type { ScreenElement } from "#screen/element";
import { type Made, make } from "#screen/make";
import type { Scroller } from "#screen/scroller";
import { option, options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import { isPlainObject } from "#toolkit/objects";
import { Delay } from "#toolkit/timers";

/** What folds out or up below a tapped button has found its place by then. */
const scrollDelay = 500;
/** So long what has just come near the view may need to be laid out. */
const settleTime = 100;
/** The floating button for actions covers so much of what lies at the lower edge. */
const actionsHeight = 90;

/** A page that shows one record in a panel, which its controller fills and shows. */
@published("Quovane.view.BaseRecordPage")
export class BaseRecordPageView extends options(BaseModelPageView, {
  fullscreen: true,
  layout: "hbox",
  panelsContainer: option<Container | null, Container | Made<Container>>({
    flex: 1,
    scrollable: "vertical",
    cls: "x-record-container",
  }),
  panel: option<RecordPanel | null, RecordPanel | (Made<RecordPanel> & { isMain?: boolean })>({
    isMain: true,
    hidden: true,
  }),
}) {
  private goal: ScreenElement | null = null;
  private readonly scrolling = new Delay(() => {
    if (this.goal && !this.goal.isDestroyed && !this.isDestroyed) this.doScrollToElement(this.goal);
  });

  override initialize(): void {
    super.initialize();
    this.addCls("x-record-page");
    this.own(() => this.scrolling.cancel());
  }

  applyPanelsContainer(given: Container | Made<Container>): Container {
    return this.add(make<Container>(given, Container));
  }

  applyPanel(given: RecordPanel | Made<RecordPanel>): RecordPanel {
    const config = isPlainObject(given) ? { ...given, ...this.getDefaultPanelConfig() } : given;
    const panel = make<RecordPanel>(config as Made<RecordPanel>, RecordPanel);
    panel.on("fielderror", "onFieldError", this);
    return this.panelsContainer?.add(panel) ?? panel;
  }

  /** What pages say of their panel, its component type above all. */
  getDefaultPanelConfig(): Made<RecordPanel> {
    return {};
  }

  onFieldError(exception: Exception): void {
    this.fire("error", exception);
  }

  // Scrolling

  override getScroller(): Scroller | null {
    return this.panelsContainer?.scrollable ?? null;
  }

  /** Brings an element into view, a little later. */
  scrollToElement(element?: ScreenElement | null): void {
    this.goal = element ?? null;
    if (element) this.scrolling.start(scrollDelay);
    else this.scrolling.cancel();
  }

  doScrollToElement(element: ScreenElement): void {
    const scroller = this.getScroller();
    if (!scroller) return;
    const top = this.getElementPosition(element);
    const bottom = top + element.getHeight();
    const [shownTop, height] = [scroller.getPosition().y, scroller.getContainerSize().y];
    // The user has gone on to another page.
    if (height === 0) return;
    const end = shownTop + height - (this.actionsButton ? actionsHeight : 0);
    if (top >= shownTop && bottom <= end) return;
    const place = bottom > end ? bottom - height + actionsHeight : top;
    const isFar = Math.abs(place - shownTop) > 3 * height;
    scroller.scrollTo(0, place, !isFar);
    // What was far from the view finds its height only now, and may move the element.
    if (isFar) this.scrolling.start(settleTime);
  }

  /** How far below the beginning of what is scrolled an element stands. */
  getElementPosition(element: ScreenElement): number {
    const scroller = this.getScroller();
    if (!scroller) return 0;
    const distance = element.dom.getBoundingClientRect().top - scroller.element.dom.getBoundingClientRect().top;
    return Math.max(0, Math.floor(distance + scroller.getPosition().y));
  }
}
