/** How many modal components lie over an element. */
const covers = new Map<Element, number>();

function change(element: Element, by: number): void {
  const count = (covers.get(element) ?? 0) + by;
  if (count > 0) covers.set(element, count);
  else covers.delete(element);
  element.toggleAttribute("inert", count > 0);
}

/**
 * What stays usable beside a modal component: masks, its own veil, elements that say so, and what is hidden now, since it
 * will lie over this one when it is shown.
 */
const beside = ".x-mask, [hidden], [data-beside-modal]";

/**
 * Makes everything but a modal component unreachable for fingers, keys and screen readers, and moves the focus into it.
 * Answers the function that undoes this and gives the focus back.
 */
export function makeModal(dialog: HTMLElement): () => void {
  const covered: Element[] = [];
  for (let at: Element = dialog; at.parentElement && at !== document.body; at = at.parentElement) {
    covered.push(...[...at.parentElement.children].filter((other) => other !== at && !other.matches(beside)));
  }
  const before = document.activeElement;
  for (const element of covered) change(element, 1);
  dialog.tabIndex = -1;
  dialog.focus({ preventScroll: true });
  return () => {
    const hadFocus = dialog.contains(document.activeElement) || document.activeElement === document.body;
    for (const element of covered) change(element, -1);
    if (hadFocus && before instanceof HTMLElement && before !== document.body) before.focus({ preventScroll: true });
  };
}
