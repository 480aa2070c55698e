import "../../src/everything";
import "./gallery.css";
import english from "../../resources/texts/en-GB.json";
import { applyTexts } from "../../src/core/texts/texts";
import { applyChoices } from "./choices";
import { showGallery } from "./gallery";
import "./stage";

applyTexts(english);
if (location.search) await applyChoices();
showGallery(location.hash.slice(1));
addEventListener("hashchange", () => location.reload());
