/** Makes an element: `node("div", "x-title", "Contacts")`. A text is added as text, never as markup. */
export function node<K extends keyof HTMLElementTagNameMap>(
  tag: K,
  cls = "",
  ...children: readonly (Node | string)[]
): HTMLElementTagNameMap[K] {
  const made = document.createElement(tag);
  if (cls) made.className = cls;
  made.append(...children);
  return made;
}

/** The one element that a piece of markup describes. */
export function nodeFromMarkup(markup: string): HTMLElement {
  const template = document.createElement("template");
  template.innerHTML = markup.trim();
  return template.content.firstElementChild as HTMLElement;
}

/** Shows markup as it is: for texts that are markup by their own meaning. */
export function setMarkup(target: Element, markup: string): void {
  target.innerHTML = markup;
}

/** Sets an attribute; null takes it away. */
export function setAttribute(element: Element, name: string, value: string | null): void {
  if (value === null) element.removeAttribute(name);
  else element.setAttribute(name, value);
}

/** The style classes in a text or list of them. */
export function classList(cls: string | readonly string[] | null | undefined): string[] {
  return (typeof cls === "string" ? cls.split(" ") : [...(cls ?? [])]).filter(Boolean);
}

/** A length as a style: numbers are pixels, texts stand for themselves, none clears it. */
export function length(value: number | string | null | undefined): string {
  return value === null || value === undefined ? "" : typeof value === "number" ? `${value}px` : value;
}
