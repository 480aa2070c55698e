import "../../src/everything";
import "./gallery.css";
import english from "../../resources/texts/en-GB.json";
import { applyTexts } from "../../src/core/texts/texts";
import { showGallery } from "./gallery";

applyTexts(english);
showGallery();
