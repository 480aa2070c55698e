import { oncePainted } from "./painted";

/** True while something modal that has gone gives the focus back: nobody has asked for it. */
export let isFocusGivenBack = false;

/** The modal components that lie over an element. */
const covers = new Map<Element, Set<Element>>();

function cover(element: Element, dialog: Element): void {
  covers.set(element, (covers.get(element) ?? new Set()).add(dialog));
  element.toggleAttribute("inert", true);
}

function uncover(element: Element, dialog: Element): void {
  const dialogs = covers.get(element);
  if (!dialogs?.delete(dialog) || dialogs.size > 0) return;
  covers.delete(element);
  element.toggleAttribute("inert", false);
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
  // What is shown now lies over those that covered it.
  covers.delete(dialog);
  dialog.toggleAttribute("inert", false);
  const giveBack = takeFocus(dialog);
  for (const element of covered) cover(element, dialog);
  return () => {
    for (const element of covered) uncover(element, dialog);
    giveBack();
  };
}

interface Place {
  readonly element: Element | null;
  readonly focusVisible: boolean;
}

/** What had the focus before something came over the page. */
const places = new WeakMap<Element, Place>();

function giveFocusBack({ element, focusVisible }: Place): void {
  if (!(element instanceof HTMLElement) || element === document.body) return;
  element.focus({ preventScroll: true, focusVisible });
  if (document.activeElement === element) return;
  // A question may outlive the sheet from which it came: then the focus goes back to where that came from.
  let over: Element | null = element;
  while (over && !places.has(over)) over = over.parentElement;
  const before = over && places.get(over);
  if (!before) return;
  places.delete(over as Element);
  giveFocusBack(before);
}

/** Moves the focus into what comes over the page. Answers the function that gives it back, once the page can be reached. */
export function takeFocus(element: HTMLElement): () => void {
  const { activeElement: before } = document;
  // Who taps sees no ring around what was tapped, and none when the focus comes back, though they have typed meanwhile.
  const place = { element: before, focusVisible: before?.matches(":focus-visible") === true };
  places.set(element, place);
  element.tabIndex = -1;
  // To move the focus the browser has to lay out the page, which would delay the first picture of what is shown.
  const stayAway = oncePainted(() => element.focus({ preventScroll: true }));
  return () => {
    stayAway();
    const hadFocus = element.contains(document.activeElement) || document.activeElement === document.body;
    if (!hadFocus) return;
    isFocusGivenBack = true;
    giveFocusBack(place);
    isFocusGivenBack = false;
  };
}
