import type { Configuration } from "../company";
import { manifest, workplaces } from "./manifest";
import { titles } from "./titles";

const files = import.meta.glob<string>("./modules/*.js", { query: "?raw", import: "default", eager: true });

/** How the company has set up its phones. */
export const configuration: Configuration = {
  manifest,
  workplaces,
  titles,
  modules: Object.fromEntries(
    Object.entries(files).map(([path, text]) => [path.replace(/^.*\/|\.js$/g, ""), text] as const),
  ),
  // Contacts and activities have pages of their own.
  generatedPages: Object.fromEntries(
    ["Account", "Deal", "Product"].map((modelName) => [`Mobile${modelName}GridPage`, { modelName, pageType: "Grid" }]),
  ),
};
