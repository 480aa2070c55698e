/*
 * Shows the basics of the look: colours, type and icons. Most samples go through one helper that
 * makes a box for each name and leaves the filling to a callback. Colours and fonts come from CSS
 * custom properties, so they follow the style sheet in force.
 */
import { type IconName, icon } from "../../../src/screen/look/icons";
import { node } from "../../../src/screen/nodes";
import type { Group } from "../gallery";

const colours = ["ground", "surface", "ink", "ink-soft", "accent", "accent-soft", "danger", "warning", "success"];
const types = ["heading", "title", "strong", "body", "small", "tiny"];
const icons: IconName[] = ["phone", "mail", "calendar", "search", "funnel", "plus", "trash-2", "refresh-cw", "x"];

export const group: Group = {
  title: "Look",
  samples: [
    {
      title: "Colours",
      // "accent-soft" becomes var(--accent-soft). A name without such a property leaves its swatch
      // transparent.
      show: () => row(colours, (colour, swatch) => swatch.style.setProperty("background", `var(--${colour})`)),
    },
    {
      title: "Type",
      show: () => {
        const list = node("div");
        for (const type of types) {
          const line = node("p", "", `Meeting with the supplier (${type})`);
          // The property must hold a complete font shorthand, with at least size and family.
          line.style.font = `var(--type-${type})`;
          list.append(line);
        }
        return list;
      },
    },
    { title: "Icons", show: () => row(icons, (name, box) => box.append(icon(name as IconName))) },
    {
      title: "Icons by style class",
      // Assigning className drops "gallery-swatch", so these boxes carry the icon's class alone.
      show: () =>
        row(["x-action-phone", "x-action-email", "qv-folder-favorite-icon"], (cls, box) => (box.className = cls)),
    },
  ],
};

function row(names: readonly string[], fill: (name: string, box: HTMLElement) => void): Element {
  const list = node("div", "gallery-row");
  for (const name of names) {
    const box = node("div", "gallery-swatch");
    fill(name, box);
    list.append(box);
  }
  return list;
}
