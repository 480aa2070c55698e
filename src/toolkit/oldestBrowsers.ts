// What the oldest browsers lack in which the client runs (scripts/build.js names them), for scripts of the configuration, too.

URL.canParse ??= (address, base) => {
  try {
    return Boolean(new URL(address, base));
  } catch {
    return false;
  }
};

/** Below the screen there are no elements. */
const element = globalThis.Element?.prototype as Element | undefined;
if (element) {
  element.checkVisibility ??= function (this: Element) {
    return this.getClientRects().length > 0;
  };
}
