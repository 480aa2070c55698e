import { type TextKey, text } from "#core/texts/texts";
import { options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import type { RecordModel } from "#toolkit/records/record";
import { Component } from "../component";
import { type IconName, icon } from "../look/icons";
import { node, setAttribute } from "../nodes";
import { type Content, WrittenContent } from "./content";
import type { DataList } from "./dataList";

/** A row of a list. It is made once and filled for one record after the other; elements added to it stay. */
@published("Quovane.ListRow", { type: "listrow" })
export class ListRow extends options(Component, {
  baseCls: "x-list-item",
  /** Whether this row has a disclosure button, where its list gives them. */
  disclosure: true,
}) {
  list!: DataList;
  private record: RecordModel | null = null;
  private bodyElement!: HTMLElement;
  private captionElement: HTMLElement | null = null;
  private disclosureElement: HTMLElement | null = null;
  private isDisclosureOffered = false;
  private content!: WrittenContent;

  protected override createElement(): HTMLElement {
    this.bodyElement = node("div", "x-list-item-body");
    this.content = new WrittenContent(this.bodyElement);
    const element = node("div", "", this.bodyElement);
    element.role = "listitem";
    element.tabIndex = 0;
    return element;
  }

  getRecord(): RecordModel | null {
    return this.record;
  }

  getList(): DataList {
    return this.list;
  }

  /** Shows a record; only what differs from the one shown before is written. */
  showRecord(record: RecordModel, content: Content | string): void {
    this.record = record;
    this.content.write(content);
  }

  showSelected(isSelected: boolean): void {
    const { dom } = this.element;
    if (isSelected === dom.classList.contains("x-item-selected")) return;
    dom.classList.toggle("x-item-selected", isSelected);
    setAttribute(dom, "aria-current", isSelected ? "true" : null);
  }

  /** Names the group that begins with this row; none for the rows within a group. */
  showGroup(name: string | null): void {
    if (name === null && !this.captionElement) return;
    if (!this.captionElement) {
      this.captionElement = node("div", "x-list-group-caption");
      this.bodyElement.before(this.captionElement);
    }
    this.captionElement.hidden = name === null;
    if (name !== null && this.captionElement.textContent !== name) this.captionElement.textContent = name;
  }

  updateDisclosure(): void {
    this.showDisclosure(this.isDisclosureOffered);
  }

  /** The icon of its disclosure button, and what that is called. */
  protected get disclosureSign(): readonly [IconName, TextKey] {
    return ["ellipsis-vertical", "Sys.Actions.Title"];
  }

  /** Takes whether the list has a button for this record. */
  showDisclosure(isOffered: boolean): void {
    this.isDisclosureOffered = isOffered;
    const isShown = isOffered && this.disclosure;
    if (isShown && !this.disclosureElement) {
      const [sign, name] = this.disclosureSign;
      this.disclosureElement = node("button", "x-list-disclosure", icon(sign));
      this.disclosureElement.setAttribute("type", "button");
      this.disclosureElement.setAttribute("aria-label", text(name));
      this.bodyElement.after(this.disclosureElement);
    }
    if (this.disclosureElement && this.disclosureElement.hidden === isShown) this.disclosureElement.hidden = !isShown;
  }
}
