/*
 * Puts a page together that shows the same 10,000 contacts either in the list control or in rows
 * recycled by hand, and hands `show` and `scroll` to the global object as `bench`. `show` empties
 * the body, builds one of the two and keeps its scrolling element in `scroller`. `scroll` measures
 * that element, so `show` has to come first.
 */
import "../../src/screen/look/index.css";
import "../../src/screen/screen.css";
import "../../src/screen/lists/lists.css";
import "../../src/controls/list/list.css";
import { makeContacts } from "../../dev/gallery/contacts";
import english from "../../resources/texts/en-GB.json";
import { List } from "../../src/controls/list/list";
import { applyTexts } from "../../src/core/texts/texts";
import type { RecordModel } from "../../src/toolkit/records/record";
import { Store } from "../../src/toolkit/records/store";
import { type Frames, measureScrolling } from "./measure";
import { showByHand } from "./references";

applyTexts(english);
const records: readonly RecordModel[] = makeContacts(10_000);

function showList(parent: HTMLElement): HTMLElement {
  const list = List.create({
    height: "100%",
    store: Store.create({ model: records[0]?.self, data: records }),
    primaryColumn: "Name",
    subtitleColumns: ["JobTitle", "Account"],
    secondaryColumn: "ModifiedOn",
    imageColumn: "Photo",
  });
  parent.append(list.element.dom);
  return list.innerElement.dom;
}

/**
 * Both fill the parent and return the element that scrolls. `showList` ignores the second
 * argument, since it reads the same records from the module.
 */
const ways = { "the list": showList, "by hand": showByHand };
export type Way = keyof typeof ways;

let scroller: HTMLElement;

/** Shows the records in one of the ways. */
async function show(way: Way): Promise<void> {
  document.body.replaceChildren();
  scroller = ways[way](document.body, records);
  await new Promise((resolve) => setTimeout(resolve, 300));
  // The frames of this fling are dropped, so work done only on the first scrolling stays out of
  // later results. The next `scroll` goes on from where this one ends.
  await scroll(1);
}

/** Scrolls on through the records. */
const scroll = (flings: number): Promise<Frames> => measureScrolling(scroller, flings);

const bench = { show, scroll };
export type Bench = typeof bench;
Object.assign(globalThis, { bench });
