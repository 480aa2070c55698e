import { option, options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import { Container } from "./container";
import { type Title, type TitleSetting, titleFrom } from "./title";

/** A bar with a title and buttons; items docked "left" and "right" stand at its ends. */
@published("Quovane.Toolbar", { type: "toolbar" })
export class Toolbar extends options(Container, {
  baseCls: "x-toolbar",
  defaultType: "button",
  layout: { type: "hbox", align: "center" },
  titleClassName: "Quovane.Title",
  title: option<Title | null, TitleSetting>(null),
}) {
  applyTitle(given: TitleSetting, old?: Title | null): Title | null {
    return titleFrom(given, old, {}, this.titleClassName);
  }

  updateTitle(title: Title | null, old?: Title | null): void {
    old?.destroy();
    if (title) this.insert(0, title);
  }
}
