import { replaceable } from "#toolkit/classes/replaceable";

export const { writeStyles } = replaceable("Quovane.util", {
  /** Adds a style sheet, given in one text or several, to the page. */
  writeStyles(...texts: string[]): void {
    const sheet = document.createElement("style");
    sheet.textContent = texts.join("");
    document.head.append(sheet);
  },
});
