import { createRequire } from "node:module";
import type { Page } from "playwright-core";

const script = createRequire(import.meta.url).resolve("axe-core/axe.min.js");

/** What keeps people from using the page: each broken rule with the elements that break it. */
export async function findBarriers(page: Page, selector = "body"): Promise<string[]> {
  if (!(await page.evaluate(() => "axe" in globalThis))) await page.addScriptTag({ path: script });
  return page.evaluate(async (selector) => {
    type Result = { id: string; nodes: { html: string }[] };
    const { axe } = globalThis as unknown as { axe: { run(on: string): Promise<{ violations: Result[] }> } };
    const { violations } = await axe.run(selector);
    return violations.flatMap(({ id, nodes }) => nodes.map(({ html }) => `${id}: ${html}`));
  }, selector);
}

const pressable =
  /^(button|link|checkbox|switch|radio|combobox|textbox|searchbox|spinbutton|slider|listbox|option|tab|menuitem)$/;

/** What a screen reader finds on the page that can be pressed, by role and name. What is wrong with it stands behind that. */
export async function readPressable(page: Page): Promise<string[]> {
  const session = await page.context().newCDPSession(page);
  const { nodes } = await session.send("Accessibility.getFullAXTree");
  const found = nodes.filter(({ ignored, role, properties = [] }) => {
    const isFocusable = properties.some(({ name, value }) => name === "focusable" && value.value);
    return !ignored && (pressable.test(role?.value) || (isFocusable && role?.value === "listitem"));
  });
  const resolved = found.map(({ backendDOMNodeId = 0 }) =>
    session.send("DOM.resolveNode", { backendNodeId: backendDOMNodeId }),
  );
  const elements = (await Promise.all(resolved)).map(({ object }) => object);
  const { result } = await session.send("Runtime.callFunctionOn", {
    functionDeclaration: String(findCovered),
    objectId: elements[0]?.objectId ?? "",
    arguments: elements.map(({ objectId = "" }) => ({ objectId })),
    returnByValue: true,
  });
  await session.detach();
  return found.map(({ role, name }, index) => {
    const { text, isCovered } = result.value[index];
    const called = name?.value || (role?.value === "listitem" ? text : "");
    return `${role?.value} ${called || "WITHOUT A NAME"}${isCovered ? " COVERED" : ""}`;
  });
}

/** Runs on the page. What is only scrolled out of sight isn't covered. */
function findCovered(...elements: HTMLElement[]) {
  const isInView = (element: Element, x: number, y: number) => {
    for (let at = element.parentElement; at; at = at.parentElement) {
      const { left, right, top, bottom } = at.getBoundingClientRect();
      const isClipping = getComputedStyle(at).overflow !== "visible";
      if (isClipping && (x < left || x > right || y < top || y > bottom)) return false;
    }
    return true;
  };
  return elements.map((element) => {
    const { x, y, width, height } = element.getBoundingClientRect();
    const isHidden = (share: number) => {
      const place = [x + width * share, y + height / 2] as const;
      const hit = document.elementFromPoint(...place);
      // A field takes presses for its input, and a row moves aside as the button behind it gets the focus.
      const whole = element.closest(".x-field, .x-draggable-actions") ?? element;
      return hit !== null && isInView(element, ...place) && !whole.contains(hit);
    };
    return { text: element.textContent, isCovered: [0.1, 0.5, 0.9].every(isHidden) };
  });
}
