import { findFileAsWritten } from "../files/addresses";
import type { Place } from "../files/paths";
import { repeats, type Service } from "./service";

/** A desktop has no application to hand a file to: the page offers it as a download. */
const open: Service[string] = (page, address: string) => {
  let file: Place;
  try {
    file = findFileAsWritten(page.device, address);
  } catch {
    throw "The file does not exist";
  }
  page.send({ download: `files/${file.type}${file.path.split("/").map(encodeURIComponent).join("/")}` });
};

export const fileIntent: Service = { open, openExplicitly: open, setCloseCallback: () => repeats };
