/*
 * Shows records in a scrolling list with a small pool of row elements, which are filled with other
 * records as one scrolls. `showByHand` builds the scroller, makes the pool and fills it once, then
 * again at each scroll event. A row looks up its elements when it is made, so showing a record
 * only writes into them. Both the first record to show and the place of each row are worked out
 * from one fixed height.
 */
import { getDateFormat } from "../../src/core/dates/formats";
import { icon } from "../../src/screen/look/icons";
import type { RecordModel } from "../../src/toolkit/records/record";
import { formatDate } from "../../src/toolkit/text/dates";

/** The height of a row with these styles, which plain lists have to know beforehand. */
const rowHeight = 69;

interface Columns {
  readonly Name: string;
  readonly JobTitle: string;
  readonly Account: RecordModel;
  readonly ModifiedOn: Date;
  readonly Photo: string | null;
}

interface PlainRow {
  readonly element: HTMLElement;
  show(record: RecordModel, top: number): void;
}

/** A row as one writes it by hand for these very columns, with the elements and styles of the list's own rows. */
function makeRow(parent: HTMLElement): PlainRow {
  const template = document.createElement("template");
  // The single spaces matter: each gives its element a text node, which `firstChild` finds below
  // and `show` then changes in place.
  template.innerHTML =
    '<div class="x-list-item"><div class="x-list-item-body"><div class="x-list-item-inner-tpl x-iconed x-iconed-left">' +
    '<div class="qv-list-item-header"><div class="x-icon x-icon-person"></div><div class="x-list-title"> </div>' +
    '<div class="qv-list-subtitle"><div class="qv-list-subtitle-column"> </div>' +
    '<div class="qv-list-subtitle-separator"> • </div><div class="qv-list-subtitle-column"> </div></div>' +
    '<div class="x-secondary-column"> </div></div></div></div></div>';
  const element = template.content.firstElementChild as HTMLElement;
  const find = (cls: string) => element.querySelector(`.${cls}`) as HTMLElement;
  const holder = find("x-icon");
  const texts = [
    find("x-list-title"),
    ...element.querySelectorAll(".qv-list-subtitle-column"),
    find("x-secondary-column"),
  ];
  const [title, job, account, date] = texts.map((holder) => holder.firstChild as Text) as [Text, Text, Text, Text];
  const [jobHolder, separator] = find("qv-list-subtitle").children as unknown as [HTMLElement, HTMLElement];
  const person = icon("user");
  person.classList.add("x-person");
  holder.append(person);
  parent.append(element);
  return {
    element,
    show(record, top) {
      const { Name, JobTitle, Account, ModifiedOn, Photo } = record.data as unknown as Columns;
      // The two sides are equal just when the state is wrong, so `hidden` is written only when it
      // changes. With a job title, a hidden holder is shown; without one, a visible holder is
      // hidden together with the separator.
      if (jobHolder.hidden === Boolean(JobTitle)) jobHolder.hidden = separator.hidden = !JobTitle;
      title.nodeValue = Name;
      job.nodeValue = JobTitle;
      account.nodeValue = Account.data.Name as string;
      date.nodeValue = formatDate(ModifiedOn, getDateFormat());
      // A recycled row still has the picture of its last record, so both styles are set whether or
      // not there is a photo.
      person.style.display = Photo ? "none" : "";
      holder.style.backgroundImage = Photo ? `url("${encodeURI(Photo)}")` : "";
      element.style.transform = `translateY(${top}px)`;
    },
  };
}

function makeScroller(parent: HTMLElement, count: number): { scroller: HTMLElement; rows: HTMLElement } {
  parent.innerHTML =
    '<div class="x-list" style="height:100%"><div class="x-inner x-scroll-container x-scroll-vertical" ' +
    'style="height:100%;overflow:auto"><div class="x-list-rows"></div></div></div>';
  const rows = parent.querySelector(".x-list-rows") as HTMLElement;
  rows.style.height = `${count * rowHeight}px`;
  return { scroller: rows.parentElement as HTMLElement, rows };
}

/** Recycled rows of one height, written by hand. */
export function showByHand(parent: HTMLElement, records: readonly RecordModel[]): HTMLElement {
  const { scroller, rows } = makeScroller(parent, records.length);
  // Two screens of rows and one more: at a height of 690 pixels, 1380 / 69 + 1 = 21.
  const shown = Math.ceil((scroller.clientHeight * 2) / rowHeight) + 1;
  // No record has the index -1, so the first `show` fills every row it reaches.
  const pool = Array.from({ length: shown }, () => ({ row: makeRow(rows), index: -1 }));
  const show = () => {
    // Begins half a screen above what is visible. Scrolled to 6900 at a height of 690, it is (6900
    // - 345) / 69 = 95, so records 95 to 115 are kept ready.
    const first = Math.max(0, Math.floor((scroller.scrollTop - scroller.clientHeight / 2) / rowHeight));
    for (let index = first; index < Math.min(first + shown, records.length); index++) {
      // Neighbouring records fall on different places, so a row that stays in range keeps its
      // element. When 95 leaves and 116 comes, both are 11 modulo 21, and only that row is filled
      // again.
      const place = pool[index % shown] as (typeof pool)[number];
      if (place.index === index) continue;
      place.index = index;
      place.row.show(records[index] as RecordModel, index * rowHeight);
    }
  };
  scroller.addEventListener("scroll", show, { passive: true });
  show();
  return scroller;
}
