import "../../src/everything";
import "./gallery.css";
import { showGallery } from "./gallery";

showGallery();
