/*
 * Parses markup apart from the page and fills the target with new nodes, copying only text and the
 * listed elements and attributes.
 */
import { node } from "#screen/nodes";

const kept = new Set(
  "A B BR DIV EM FONT H1 H2 H3 H4 H5 H6 HR I LI OL P PRE S SMALL SPAN STRONG SUB SUP TABLE TBODY TD TH THEAD TR U UL".split(
    " ",
  ),
);
const dropped = new Set(["SCRIPT", "STYLE", "TEMPLATE", "IFRAME", "OBJECT", "SVG", "MATH"]);
const attributes = new Set(["class", "dir", "lang", "colspan", "rowspan"]);

/** Shows markup with its text and emphasis, but without anything that acts: scripts, frames, images, links, handlers. */
export function showInert(target: Element, markup: string): void {
  target.replaceChildren(...read(new DOMParser().parseFromString(markup, "text/html").body));
}

function read(parent: Element): Node[] {
  return [...parent.childNodes].flatMap((child) => {
    if (child instanceof Text) return [document.createTextNode(child.data)];
    // Comments vanish, and dropped elements go with all they contain. SVG and MathML tag names
    // stay lower-case, hence the upper case here.
    if (!(child instanceof Element) || dropped.has(child.tagName.toUpperCase())) return [];
    // An unlisted element gives way to its contents: a FORM around a P leaves the P.
    if (!kept.has(child.tagName)) return read(child);
    const copy = node(child.tagName.toLowerCase() as "span", "", ...read(child));
    for (const { name, value } of child.attributes) if (attributes.has(name)) copy.setAttribute(name, value);
    return [copy];
  });
}
