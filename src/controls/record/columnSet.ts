import type { Component } from "#screen/component";
import { FieldSet } from "#screen/fieldSet";
import type { Title, TitleSetting } from "#screen/title";
import { option, options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import { isPlainObject } from "#toolkit/objects";
import { encodeHtml } from "#toolkit/text/html";
import { fieldIn } from "./fields";
import { letPress } from "./pressing";

/** A text, or a record with the text as its `title`. */
type ColumnSetTitle = string | { readonly title?: string | null } | null;

/** A titled group of fields on a record page. A tap on the title folds a collapsible one up or out. */
@published("Quovane.controls.ColumnSet", { also: ["Quovane.ColumnSet"], type: "qvcolumnset" })
export class ColumnSet extends options(FieldSet, {
  title: option<Title | null, ColumnSetTitle>(null),
  isCollapsed: false,
  collapsible: null as boolean | null,
  collapsedCls: "qv-collapsed",
  titledCls: "x-titled",
}) {
  override applyTitle(given: TitleSetting | ColumnSetTitle, old?: Title | null): Title | null {
    const title = isPlainObject(given) ? (given as { title?: unknown }).title : given;
    const text = typeof title === "string" ? title : null;
    const made = super.applyTitle(text === null ? null : { html: this.wrapTitle(text) }, old);
    this.element.setAttribute("aria-label", text || null);
    if (text !== null) this.setMarkerValue(text);
    return made;
  }

  /** The markup that shows the title. */
  wrapTitle(title: string): string {
    return `<span>${encodeHtml(title)}</span>`;
  }

  override updateTitle(title: Title | null, old?: Title | null): void {
    super.updateTitle(title, old);
    this.element.toggleCls(this.titledCls, title !== null);
    if (!title) return;
    title.on("tap", "onTitleTap", this);
    this.describeTitle();
    this.toggleColumnSet(this.isCollapsed);
  }

  updateCollapsible(collapsible: boolean | null): void {
    this.element.toggleCls("qv-collapsible", collapsible === true);
    this.describeTitle();
  }

  /** A title that folds the set is a button, whatever presses it. */
  private describeTitle(): void {
    const title = this.title?.element;
    if (!title) return;
    const folds = this.collapsible === true;
    letPress(title, folds, "heading");
    title.setAttribute("aria-level", folds ? null : "2");
    title.setAttribute("aria-expanded", folds ? String(!this.isCollapsed) : null);
  }

  onTitleTap(): void {
    if (this.collapsible) this.setConfig({ isCollapsed: !this.isCollapsed });
  }

  /** The first value takes effect with the title. */
  updateIsCollapsed(isCollapsed: boolean): void {
    if (this.isConfiguring) return;
    this.toggleColumnSet(isCollapsed);
    this.describeTitle();
  }

  /** Hides what stands below the title, or shows it. */
  toggleColumnSet(isCollapsed: boolean): void {
    if (!this.title) return;
    this.innerElement.dom.hidden = isCollapsed;
    this.element.toggleCls(this.collapsedCls, isCollapsed);
  }

  /** A field is about to be hidden or shown: the set goes with its last field and comes with its first. */
  setItemHidden(item: Component, isHidden: boolean): void {
    if (this.hidden === isHidden) return;
    const isLast = !this.itemList.some((other) => other !== item && fieldIn(other) && !other.hidden);
    if (!isHidden || isLast) this.setConfig({ hidden: isHidden });
  }
}
