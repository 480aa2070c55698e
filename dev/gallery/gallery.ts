import { node } from "../../src/screen/nodes";
import { makeChoices } from "./choices";

/** One control or one state of it, with a caption. */
export interface Sample {
  readonly title: string;
  /** Makes the control; answers the element to show. */
  show(): Element;
}

/** What a file of `dev/gallery/groups` exports as `group`; the file's name is its address, `gallery.html#fields`. */
export interface Group {
  readonly title: string;
  /** The samples below one another, or one control that takes the whole page. */
  readonly samples?: readonly Sample[];
  readonly page?: () => Element;
}

const files = import.meta.glob<{ group: Group }>("./groups/*.ts", { eager: true });
const groups = new Map(
  Object.entries(files).map(([file, { group }]) => [file.replace(/^.*\/(.*)\.ts$/, "$1"), group] as const),
);

/** Shows a group, or all of them by name. */
export function showGallery(name: string): void {
  const group = groups.get(name);
  document.title = group ? `${group.title} · gallery` : "Gallery";
  document.body.replaceChildren();
  const whole = group?.page?.();
  const page = node(whole?.querySelector("[role=main]") ? "div" : "main", "gallery");
  document.body.append(page);
  if (whole) {
    page.classList.add("gallery-whole");
    page.append(whole);
    return;
  }
  // Keys scroll it also where nothing in it takes the focus.
  page.tabIndex = 0;
  page.append(node("h1", "gallery-heading", group?.title ?? "Gallery"));
  if (!group) page.append(makeContents(), makeChoices());
  for (const { title, show } of group?.samples ?? []) {
    const sample = node("section", "gallery-sample");
    sample.append(node("h2", "gallery-title", title));
    page.append(sample);
    sample.append(show());
  }
}

function makeContents(): Element {
  const contents = node("nav", "gallery-contents");
  for (const [name, { title }] of groups) {
    const link = node("a", "gallery-link", title);
    link.href = `#${name}`;
    contents.append(link);
  }
  return contents;
}
