import { readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { root } from "./install.js";

const folder = join(root, "resources/texts");

/** The cultures that have a file of texts, such as "en-GB". Texts beside its fixed keys stand in "en-GB.added.json". */
export const cultures = readdirSync(folder)
  .filter((name) => !name.endsWith(".added.json"))
  .map((name) => name.replace(".json", ""));

/** A culture's file as it is: null is a text that is to be English there. @param {string} culture */
export const readFile = (culture) => JSON.parse(readFileSync(join(folder, `${culture}.json`), "utf8"));

/** The texts of a culture by key. @param {string} culture @returns {Record<string, string | number>} */
export function readTexts(culture) {
  const [english, own] = ["en-GB", culture].map(readFile);
  return Object.fromEntries(Object.entries(english).map(([key, value]) => [key, own[key] ?? value]));
}

/** Writes a culture's texts in the form in which the client reads them: one assignment. @param {string} culture */
export function resourceFile(culture) {
  const entries = Object.entries(readTexts(culture)).map(([key, value]) => `\t${quote(key)}: ${quote(value)}`);
  return `Quovane.Globalization.GlobalizationManager.LocalizableResources = {\n${entries.join(",\n")}\n};\n`;
}

/** @param {string | number} value */
function quote(value) {
  if (typeof value === "number") return String(value);
  return `"${value.replace(/["\\]/g, "\\$&").replaceAll("\n", "\\n")}"`;
}

/** Puts the cultures' files beside the entry pages, in the folder "resources". @returns {import("vite").Plugin} */
export function resources() {
  return {
    name: "resources",
    buildStart() {
      for (const culture of cultures) this.addWatchFile(join(folder, `${culture}.json`));
    },
    generateBundle() {
      for (const culture of cultures) {
        this.emitFile({ type: "asset", fileName: `resources/${culture}.js`, source: resourceFile(culture) });
      }
    },
  };
}
