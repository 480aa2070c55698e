import { node } from "./nodes";

/** What decides how a text breaks into lines. */
const copied = [
  "font",
  "letterSpacing",
  "wordSpacing",
  "textIndent",
  "textTransform",
  "tabSize",
  "direction",
  "overflowWrap",
  "wordBreak",
  "hyphens",
  "padding",
  "border",
  "boxSizing",
] as const;

/**
 * Scrolls the line in which the user writes into sight, and answers where it stands. Browsers don't tell that of a text area: a
 * copy of the text up to there does, for which a long one takes them a tenth of a second. The last line needs none.
 */
export function showCaretLine(input: Element): DOMRect {
  if (!(input instanceof HTMLTextAreaElement)) return show(input);
  const { value, selectionEnd, offsetLeft, offsetTop, offsetWidth, offsetHeight, scrollTop } = input;
  const style = getComputedStyle(input);
  // A single line is seen with its label.
  if (offsetHeight < 3 * Number.parseFloat(style.lineHeight)) return show(input);
  const copy = node("div");
  for (const name of copied) copy.style[name] = style[name];
  const top = `${offsetTop - scrollTop}px`;
  Object.assign(copy.style, { position: "absolute", top, left: `${offsetLeft}px`, width: `${offsetWidth}px` });
  Object.assign(copy.style, { visibility: "hidden", whiteSpace: "pre-wrap" });
  // A word that finds no room in a line takes the caret along to the next one.
  const line = node("span", "", /^\S+/.exec(value.slice(selectionEnd, selectionEnd + 50))?.[0] ?? "\u200b");
  // Of what has no width browsers scroll only the upper edge into sight.
  Object.assign(line.style, { paddingInlineEnd: "1px", marginInlineEnd: "-1px" });
  if (selectionEnd < value.length) copy.append(value.slice(0, selectionEnd), line);
  else {
    copy.style.height = `${offsetHeight}px`;
    Object.assign(copy.style, { display: "flex", alignItems: "end" });
    copy.append(line);
  }
  input.after(copy);
  const place = show(line);
  copy.remove();
  return place;
}

function show(element: Element): DOMRect {
  element.scrollIntoView({ block: "nearest", behavior: "instant" });
  return element.getBoundingClientRect();
}
