/*
 * Runs the shared gallery checks once more at tablet size.
 */
import { tryGallery } from "./galleryRules";

tryGallery("tablet");
