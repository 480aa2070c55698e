import { decodeHtml } from "#toolkit/text/html";
import { setMarkup } from "../nodes";

/** An element of a row: its style class, and in it markup, further parts, or whatever its owner puts there. */
export interface Part {
  readonly cls: string;
  /** The element's name; "div" unless given. */
  readonly tag?: "div" | "span";
  readonly style?: string;
  readonly html?: string;
  readonly parts?: Content;
}

/** Parts of which some may be missing. */
export type Content = readonly (Part | null)[];

/** Content that stands for its markup wherever a text is wanted, as scripts join it with markup of their own. */
export class RowContent extends Array<Part | null> {
  override toString(): string {
    const host = document.createElement("div");
    new WrittenContent(host).write(this);
    return host.innerHTML;
  }
}

/** Content that is written again and again: elements stay, and only what differs from before is touched. */
export class WrittenContent {
  /** The parts in their order. Those beyond the number shown wait outside the page until they are needed again. */
  private readonly written: WrittenPart[] = [];
  private shown = 0;
  private markup: string | null = null;

  constructor(private readonly host: Element) {}

  write(content: Content | string): void {
    if (typeof content === "string") this.writeMarkup(content);
    else this.writeParts(content);
  }

  private writeMarkup(markup: string): void {
    if (markup === this.markup) return;
    this.markup = markup;
    this.written.length = 0;
    this.shown = 0;
    writeMarkup(this.host, markup);
  }

  private writeParts(content: Content): void {
    if (this.markup !== null) {
      this.markup = null;
      this.host.textContent = "";
    }
    let count = 0;
    for (const part of content) {
      if (!part) continue;
      const known = this.written[count];
      if (known?.isLike(part)) known.write(part);
      else {
        known?.element.remove();
        this.written[count] = new WrittenPart(part);
      }
      if (known !== this.written[count] || count >= this.shown) this.insert(count);
      count++;
    }
    for (let index = count; index < this.shown; index++) this.written[index]?.element.remove();
    this.shown = count;
  }

  /** Puts a part's element behind the one before it; others' elements stay behind the parts. */
  private insert(index: number): void {
    const element = this.written[index]?.element as HTMLElement;
    const before = this.written[index - 1];
    if (before) before.element.after(element);
    else this.host.prepend(element);
  }
}

class WrittenPart {
  readonly element: HTMLElement;
  private cls = "";
  private style = "";
  private html: string | null = null;
  private content: WrittenContent | null = null;

  constructor(private readonly first: Part) {
    this.element = document.createElement(first.tag ?? "div");
    this.write(first);
  }

  /** Whether the element can show the other part too: what its owner put into an element is never handed on. */
  isLike(part: Part): boolean {
    return (
      part.tag === this.first.tag &&
      (part.html === undefined) === (this.first.html === undefined) &&
      (part.parts === undefined) === (this.first.parts === undefined)
    );
  }

  write({ cls, style = "", html, parts }: Part): void {
    if (cls !== this.cls) {
      this.cls = cls;
      this.element.className = cls;
    }
    if (style !== this.style) {
      this.style = style;
      this.element.style.cssText = style;
    }
    if (html !== undefined && html !== this.html) {
      this.html = html;
      writeMarkup(this.element, html);
    }
    if (parts) {
      this.content ??= new WrittenContent(this.element);
      this.content.write(parts);
    }
  }
}

/** Writes markup; what is but text, the usual case, goes to the text node that is there. */
function writeMarkup(element: Element, markup: string): void {
  if (/<|&(?!(?:amp|lt|gt|quot|#39);)/.test(markup)) {
    setMarkup(element, markup);
    return;
  }
  const text = decodeHtml(markup);
  const present = element.firstChild;
  if (present?.nodeType === Node.TEXT_NODE && !present.nextSibling) present.nodeValue = text;
  else element.textContent = text;
}
