/*
 * Shows picture fields and file fields side by side in their various states: filled, empty,
 * editable, for display only and invalid. The fields are made at each showing, while the contacts
 * and the default picture are computed once, when the module loads.
 */
import { FileField } from "../../../src/controls/fields/fileField";
import { EditImageField, ImageField } from "../../../src/controls/fields/imageField";
import { icon } from "../../../src/screen/look/icons";
import { makeContacts } from "../contacts";
import type { Group } from "../gallery";
import { showFields } from "../page";

const [person, , , nobody] = makeContacts(4);
// As configurations have them: the picture fills its square.
const outline = icon("user").outerHTML.replace("currentColor", "#5f6a7a").replace("0 0 24 24", "-18 -18 60 60");
/**
 * An SVG used as an image inherits no colour from the page, hence the fixed one in place of
 * currentColor. The widened view box centres the icon: 18 units of margin, 24 of icon and 18 of
 * margin make 60. Note that btoa throws on characters above code 255.
 */
const nobodysPicture = `data:image/svg+xml;base64,${btoa(outline)}`;
const buttons = { galleryButton: true, cameraButton: true, clearButton: true };
const file = "data:text/plain,offer";

function makeFields(): Element {
  const invalid = FileField.create({ id: "invalid", label: "Scan", displayValue: "offer?.pdf", value: file });
  invalid.setConfig({ disabled: false, readOnly: false });
  invalid.setIsValid(false, "Invalid characters ?");
  return showFields("Pictures and files", {
    Contact: [
      EditImageField.create({ id: "photo", name: "Photo", value: person, ...buttons }),
      EditImageField.create({ id: "none", name: "Photo", value: nobody, defaultValue: nobodysPicture, ...buttons }),
      ImageField.create({ id: "shown", name: "Photo", value: person }),
    ],
    Attachment: [
      FileField.create({
        id: "file",
        label: "File",
        displayValue: "Offer.2026.pdf",
        value: file,
        disabled: false,
        readOnly: false,
      }),
      FileField.create({ id: "empty", label: "Contract" }),
      invalid,
    ],
  });
}

export const group: Group = { title: "Pictures and files", page: makeFields };
