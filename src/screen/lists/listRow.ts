import { type TextKey, text } from "#core/texts/texts";
import { ListSelectMode } from "#core/vocabulary/enums";
import { options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import type { RecordModel } from "#toolkit/records/record";
import { noteExchange } from "../arrivals";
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
  private title = "";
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
    if (this.record && this.record.getId() !== record.getId()) noteExchange(this.element.dom);
    this.record = record;
    this.content.write(content);
  }

  /** Where several can be chosen, each row is a choice of its own. */
  showSelected(isSelected: boolean): void {
    const { dom } = this.element;
    const role = this.list.mode === ListSelectMode.Multi ? "checkbox" : "listitem";
    if (isSelected === dom.classList.contains("x-item-selected") && role === dom.role) return;
    dom.classList.toggle("x-item-selected", isSelected);
    dom.role = role;
    setAttribute(dom, "aria-checked", role === "checkbox" ? String(isSelected) : null);
    setAttribute(dom, "aria-current", role === "listitem" && isSelected ? "true" : null);
  }

  /** Names the group that begins with this row; none for the rows within a group. Some names nobody sees or hears. */
  showGroup(name: string | null, isRead = false): void {
    if (name === null && !this.captionElement) return;
    if (!this.captionElement) {
      this.captionElement = node("div", "x-list-group-caption");
      this.bodyElement.before(this.captionElement);
    }
    this.captionElement.hidden = name === null;
    setAttribute(this.captionElement, "aria-hidden", isRead ? null : "true");
    if (name !== null && this.captionElement.textContent !== name) this.captionElement.textContent = name;
  }

  updateDisclosure(): void {
    this.showDisclosure(this.isDisclosureOffered);
  }

  /** The icon of its disclosure button, and what that is called. */
  protected get disclosureSign(): readonly [IconName, TextKey] {
    return ["ellipsis-vertical", "Sys.Actions.Title"];
  }

  /** Takes whether the list has a button for this record, and what the record is called. */
  showDisclosure(isOffered: boolean, title = this.title): void {
    this.isDisclosureOffered = isOffered;
    this.title = title;
    const isShown = isOffered && this.disclosure;
    if (!isShown && !this.disclosureElement) return;
    const [sign, name] = this.disclosureSign;
    if (!this.disclosureElement) {
      this.disclosureElement = node("button", "x-list-disclosure", icon(sign));
      this.disclosureElement.setAttribute("type", "button");
      this.bodyElement.after(this.disclosureElement);
    }
    if (this.disclosureElement.hidden === isShown) this.disclosureElement.hidden = !isShown;
    if (isShown) setAttribute(this.disclosureElement, "aria-label", title ? `${text(name)} – ${title}` : text(name));
  }
}
