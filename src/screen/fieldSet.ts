import { option, options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import { isPlainObject } from "#toolkit/objects";
import { Container } from "./container";
import { Title, type TitleSetting } from "./title";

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
    if (!given) return null;
    const config = typeof given === "string" ? { text: given } : given;
    if (!isPlainObject(config)) return config as Title;
    return old ? old.setConfig(config) : Title.create({ docked: "top", cls: "x-form-fieldset-title", ...config });
  }

  updateTitle(title: Title | null, old?: Title | null): void {
    old?.destroy();
    if (title) this.insert(0, title);
    this.element.setAttribute("aria-label", title?.text ?? null);
  }
}
