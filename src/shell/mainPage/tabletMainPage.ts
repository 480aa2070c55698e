import { getOrientation } from "#core/platform/device";
import { text } from "#core/texts/texts";
import { PagePosition, PageTypes, type ViewMode, ViewModes } from "#core/vocabulary/pages";
import { router } from "#device/router/router";
import type { ShownPage } from "#pages/navigation/moves";
import type { Component } from "#screen/component";
import { Container } from "#screen/container";
import { Label } from "#screen/label";
import { applicationConfig } from "#structure/applicationConfig";
import { BaseMainPage, type PageChange } from "./baseMainPage";

/**
 * On a tablet the card has two panes: one for lists, one for the records opened from them. Both are seen side by side, or the
 * second covers the first. Raises "modechange" with the mode.
 */
export class TabletMainPage extends BaseMainPage {
  private emptyCard: Container | null = null;

  override initialize(): void {
    super.initialize();
    this.updateMode();
  }

  override updateCard(card: Container): void {
    super.updateCard(card);
    const pane = (itemId: string, cls: string, flex: number, hidden: boolean) =>
      Container.create({ itemId, cls, flex, hidden, layout: { type: "card" } });
    const secondary = pane("secondaryContainer", "qv-secondary-container", 3, true);
    secondary.on("remove", () => {
      if (secondary.getInnerItems().length === 0) secondary.hide();
    });
    const items = [pane("primaryContainer", "qv-primary-container", 2, false), secondary];
    card.add(Container.create({ itemId: "configurationContainer", hidden: true, layout: { type: "hbox" }, items }));
  }

  getConfigurationContainer(): Container {
    return this.card.getItem("configurationContainer") as Container;
  }

  getPrimaryContainer(): Container {
    return this.getConfigurationContainer().getItem("primaryContainer") as Container;
  }

  getSecondaryContainer(): Container {
    return this.getConfigurationContainer().getItem("secondaryContainer") as Container;
  }

  getGridContainer(): Container {
    return this.getPrimaryContainer();
  }

  getRecordContainer(): Container {
    return this.getSecondaryContainer();
  }

  // The mode

  /** What the server has configured, or else what the way in which the tablet is held suggests. */
  getViewMode(): ViewMode {
    const configured = applicationConfig.manifest && applicationConfig.getTabletViewMode();
    if (configured) return configured as ViewMode;
    return getOrientation() === "landscape" ? ViewModes.DualPage : ViewModes.SinglePage;
  }

  updateMode(): void {
    this.mode = this.getViewMode();
    const isSingle = this.mode === ViewModes.SinglePage;
    this.setConfig({ isPageActiveOnMenuShow: !isSingle });
    this.emptyCard?.setConfig({ hidden: isSingle });
    this.fire("modechange", this.mode);
  }

  updateIsPageActiveOnMenuShow(isActive: boolean | null): void {
    if (!this.isMenuClosed) this.setCardMasked(!isActive);
  }

  override onOrientationChange(): void {
    this.updateMode();
    // The page beside the open menu stays dimmed: a touch there closes the menu, as before.
    if (!this.isMenuClosed) this.setCardMasked(true);
    const isCovered = this.mode === ViewModes.SinglePage && !this.getSecondaryContainer().hidden;
    if (isCovered) this.closePopupOfList();
    this.getPrimaryContainer().setConfig({ hidden: isCovered || !this.hasPrimaryContainerItems() });
  }

  /** Unseen together with its list, it would go on keeping fingers from the record. */
  private closePopupOfList(): void {
    const popup = router.Manager?.history.getCurrentState()?.scope;
    const { dom } = this.getPrimaryContainer().element;
    if (popup instanceof Container && dom.contains(popup.element.dom)) popup.hide(false);
  }

  // Pages

  getDefaultPagePosition(pageType: unknown): PagePosition {
    return pageType === PageTypes.Grid ? PagePosition.Primary : PagePosition.Secondary;
  }

  hasPrimaryContainerItems(): boolean {
    return this.getPrimaryContainer().getInnerItems().length > 0;
  }

  override hasChildElements(): boolean {
    // A notification's record may be the only page.
    return this.hasPrimaryContainerItems() || this.getSecondaryContainer().getInnerItems().length > 0;
  }

  override doActiveConfigurationPage(page: Component, change: PageChange | null, options: ShownPage): void {
    const { pageType } = page as { pageType?: unknown };
    const position = options.pagePosition ?? this.getDefaultPagePosition(pageType);
    const [primary, secondary] = [this.getPrimaryContainer(), this.getSecondaryContainer()];
    if (position === PagePosition.Primary) {
      primary.show();
      if (options.navigateForward || !options.hasSplitPage) secondary.hide();
      this.placePage(primary, page, change);
    } else {
      if (this.mode === ViewModes.SinglePage || !this.hasPrimaryContainerItems()) primary.hide();
      secondary.show();
      this.placePage(secondary, page, change);
    }
    // After the first page, and after a base page.
    this.card.setActiveItem(this.getConfigurationContainer());
  }

  // Before there is a page

  updateCardIsEmpty(isEmpty: boolean | null): void {
    if (isEmpty) {
      const label = Label.create({ cls: "x-empty-card-label", text: text("Sys.MainPageView.EmptyCard.SelectSection") });
      this.emptyCard ??= Container.create({
        cls: "x-empty-card-container",
        layout: { type: "vbox", pack: "center", align: "center" },
        items: [label],
      });
      this.card.setActiveItem(this.emptyCard);
      this.emptyCard.setConfig({ hidden: getOrientation() !== "landscape" });
    } else {
      this.emptyCard?.destroy();
      this.emptyCard = null;
    }
    this.layoutMenu();
  }
}
