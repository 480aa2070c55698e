/*
 * Adds a title on top of a container's items and gives the same text to screen readers as the
 * group's name.
 */
import { option, options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import { Container } from "./container";
import { type Title, type TitleSetting, titleFrom } from "./title";

/** A titled group of fields. */
@published("Quovane.FieldSet", { type: "fieldset" })
export class FieldSet extends options(Container, {
  baseCls: "x-form-fieldset",
  title: option<Title | null, TitleSetting>(null),
}) {
  override initialize(): void {
    super.initialize();
    this.element.dom.role = "group";
  }

  applyTitle(given: TitleSetting, old?: Title | null): Title | null {
    // An empty or undefined title counts as none, which also clears the `aria-label` below.
    const title = titleFrom(given || null, old, { docked: "top", cls: "x-form-fieldset-title" });
    this.element.setAttribute("aria-label", title?.text ?? null);
    return title;
  }

  updateTitle(title: Title | null, old?: Title | null): void {
    // The old title goes first; index 0 keeps the new one ahead of the fields.
    old?.destroy();
    if (title) this.insert(0, title);
  }
}
