import { findFileAsWritten } from "../files/addresses";
import { repeats, type Service } from "./service";

/** A desktop has no application to hand a file to: the page offers it as a download. */
const open: Service[string] = (page, address: string) => {
  try {
    findFileAsWritten(page.device, address);
  } catch {
    throw "The file does not exist";
  }
  page.send({ download: address });
};

export const fileIntent: Service = { open, openExplicitly: open, setCloseCallback: () => repeats };
