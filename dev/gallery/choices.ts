/*
 * Applies the culture, direction and text size named in the page's address, and builds the form
 * that changes them. The address is the only place where a choice is kept: a change submits the
 * form, the page loads anew with the new query, and applyChoices reads it from there.
 */
import { GlobalizationManager } from "../../src/device/globalization/globalizationManager";
import { node } from "../../src/screen/nodes";
import { promised } from "../../src/toolkit/answer";

/** What can be chosen for all groups. The address keeps it: gallery.html?culture=he-IL&direction=rtl&text=130#lists. */
const choices = {
  culture: { title: "Culture", values: GlobalizationManager.SupportedLocales, usual: "en-GB" },
  direction: { title: "Direction", values: ["ltr", "rtl"], usual: "ltr" },
  text: { title: "Text size in per cent", values: ["100", "130", "160"], usual: "100" },
} as const;

function chosen(name: keyof typeof choices): string {
  return new URLSearchParams(location.search).get(name) ?? choices[name].usual;
}

export async function applyChoices(): Promise<void> {
  document.dir = chosen("direction");
  enlargeText(Number(chosen("text")) / 100);
  const culture = chosen("culture");
  // Direction and text size are set by now, so returning early skips nothing but the file of
  // texts.
  if (culture === choices.culture.usual) return;
  await promised<void>((answers) => GlobalizationManager.loadResourceFile(answers, culture));
}

/** Phones enlarge the letters and the lines of a text, and nothing else. */
function enlargeText(factor: number): void {
  const { style } = document.documentElement;
  const styles = getComputedStyle(document.documentElement);
  for (const type of ["tiny", "small", "body", "strong", "title", "heading"]) {
    const font = styles.getPropertyValue(`--type-${type}`);
    // Only sizes in px grow: with 1.3, "600 16px/24px" becomes 20.8px and 31.2px while 600 stays.
    // The result lies on the root element, where a second call would read it and enlarge it again.
    style.setProperty(
      `--type-${type}`,
      font.replace(/([\d.]+)px/g, (_, size) => `${Number(size) * factor}px`),
    );
  }
}

export function makeChoices(): Element {
  const form = node("form", "gallery-card");
  for (const [name, { title, values }] of Object.entries(choices)) {
    const select = node("select", "gallery-select");
    select.name = name;
    select.append(...values.map((value) => node("option", "", value)));
    // Set after the options are in, since a select can only take the value of an option it has.
    select.value = chosen(name as keyof typeof choices);
    form.append(node("label", "gallery-setting", title, select));
  }
  form.addEventListener("change", () => form.submit());
  return form;
}
