import "../../src/everything";
import "./gallery.css";
import english from "../../resources/texts/en-GB.json";
import { applyTexts } from "../../src/core/texts/texts";
import { features } from "../../src/structure/features";
import { applyChoices } from "./choices";
import { showGallery } from "./gallery";
import "./stage";

applyTexts(english);
// As on a device that has started: each question about a switch would be a warning otherwise.
features.items = {};
if (location.search) await applyChoices();
showGallery(location.hash.slice(1));
addEventListener("hashchange", () => location.reload());
