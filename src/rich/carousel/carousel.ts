/*
 * Extends the base carousel by one thing: the page indicator is made from the class named in
 * indicatorClassName, so a subclass or a setting can put another one in its place.
 */
import { Carousel as BaseCarousel, type PageIndicator } from "#screen/containers/carousel";
import { type Made, make } from "#screen/make";
import { options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";

/** Pages to swipe through, with a dot for each above them. */
@published("Quovane.controls.Carousel", { also: ["Quovane.Carousel"], type: "qvcarousel" })
export class Carousel extends options(BaseCarousel, { indicatorClassName: "Quovane.CarouselIndicator" }) {
  override createIndicator(config: Made<PageIndicator>): PageIndicator {
    return make<PageIndicator>(config, this.indicatorClassName);
  }
}
