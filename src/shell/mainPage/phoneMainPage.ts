import { isAnimationBuggy } from "#core/platform/device";
import type { Component } from "#screen/component";
import { BaseMainPage, type PageChange } from "./baseMainPage";

/** On a phone one page takes the whole card, and pages slide. */
export class PhoneMainPage extends BaseMainPage {
  override hasChildElements(): boolean {
    return this.card.getInnerItems().length > 0;
  }

  override isAnimated(): boolean {
    return !isAnimationBuggy();
  }

  override doActiveConfigurationPage(page: Component, change: PageChange | null): void {
    this.placePage(this.card, page, change);
  }
}
