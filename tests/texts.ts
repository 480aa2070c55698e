import { applyTexts } from "#core/texts/texts";
import { readTexts } from "../scripts/resources.js";

/** Gives the client the texts of a culture, as the start of a page does. */
export function useTexts(culture = "en-GB"): void {
  applyTexts(readTexts(culture));
}
