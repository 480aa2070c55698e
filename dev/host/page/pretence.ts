/**
 * On a desktop a page presents itself as the device that it stands for, and the window is its screen: one that is wider than
 * high is a device held sideways.
 */
export function pretend(isTablet: boolean): void {
  const [model, kind] = isTablet ? ["Pixel Tablet", ""] : ["Pixel 8", " Mobile"];
  const engine = "AppleWebKit/537.36 (KHTML, like Gecko) Chrome/120.0.0.0";
  const userAgent = `Mozilla/5.0 (Linux; Android 14; ${model}) ${engine}${kind} Safari/537.36`;
  Object.defineProperty(navigator, "userAgent", { get: () => userAgent });
  if (parent !== window) hideScrollbars();

  const { orientation } = screen;
  if (!orientation) return;
  const read = () => (innerWidth > innerHeight ? "landscape-primary" : "portrait-primary");
  let type = read();
  Object.defineProperty(orientation, "type", { get: read });
  addEventListener("resize", () => {
    if (type === read()) return;
    type = read();
    orientation.dispatchEvent(new Event("change"));
  });
}

/** On a phone they take no room. */
function hideScrollbars(): void {
  const styles = new CSSStyleSheet();
  styles.replaceSync("* { scrollbar-width: none }");
  document.adoptedStyleSheets.push(styles);
}
