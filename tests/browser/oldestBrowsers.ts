// Run on a page to take from it what the oldest browsers lack in which the client runs.

/** For a page that is still to be loaded. */
export function forgetMethods(): void {
  Reflect.deleteProperty(Element.prototype, "checkVisibility");
  Reflect.deleteProperty(URL, "canParse");
}

/** Nobody is told when what was scrolled comes to rest. */
export function forgetRest(): void {
  const owners: object[] = [window, Document.prototype, HTMLElement.prototype];
  for (const owner of owners) Reflect.deleteProperty(owner, "onscrollend");
  window.addEventListener("scrollend", (event) => event.stopImmediatePropagation(), { capture: true });
}
