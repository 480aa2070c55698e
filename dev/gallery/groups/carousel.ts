/*
 * Shows one carousel at four sizes, from no pages to eight. Each sample holds just its settings;
 * the indicator, the slides and the carousel are made when show runs. The indicator is made first
 * because the carousel takes it as an option.
 */
import { Carousel } from "../../../src/rich/carousel/carousel";
import { CarouselIndicator } from "../../../src/rich/carousel/carouselIndicator";
import { Component } from "../../../src/screen/component";
import { node } from "../../../src/screen/nodes";
import type { Group, Sample } from "../gallery";

const names = ["Monday", "Tuesday", "Wednesday", "Thursday", "Friday", "Saturday", "Sunday", "Some day"];

const sample = (title: string, id: string, count: number, titles?: readonly string[]): Sample => ({
  title,
  // Without titles the indicator gets null, which differs from the empty list of the sample
  // without pages. The titled sample gives two titles for three pages.
  show() {
    const place = node("div", "gallery-card gallery-carousel");
    const indicator = CarouselIndicator.create({ docked: "top", titles: titles ?? null });
    const items = names.slice(0, count).map((text) => Component.create({ cls: "gallery-slide", text }));
    Carousel.create({ id, items, indicator, height: "100%" }).renderTo(place);
    return place;
  },
});

export const group: Group = {
  title: "Carousel",
  samples: [
    sample("A dot for each page", "few", 4),
    sample("More pages than dots", "many", 8),
    sample("With a title for each page", "titled", 3, [
      "The first day",
      "The second day, which has a title of some length",
    ]),
    sample("Without pages", "none", 0, []),
  ],
};
