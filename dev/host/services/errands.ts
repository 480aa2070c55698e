import type { Device, Page } from "../device";
import type { Errand } from "../protocol";

// What a phone does by means of its other applications. A desktop doesn't have them: the shell says what they are asked for.

function tell({ pages }: Device, errand: Errand): void {
  for (const page of pages) if (page.name === "Shell") page.send({ errand });
}

/** Something of the phone's own covers the application for a moment. */
function cover({ device }: Page, text: string): void {
  tell(device, { text });
  device.event("pause");
  device.event("resume");
}

/** A text as it was before it became part of an address. */
function plain(part: string): string {
  try {
    return decodeURIComponent(part);
  } catch {
    return part;
  }
}

/** What a phone does with an address that the application hands out. */
function errandOf(address: string): Errand {
  if (!URL.canParse(address)) return { text: `Opens ${address}` };
  const { protocol, hostname, pathname, searchParams } = new URL(address);
  if (protocol === "tel:") return { text: `Calls ${plain(pathname)}` };
  if (protocol === "mailto:") return { text: `Writes to ${plain(pathname)}` };
  if (protocol === "geo:") return { text: `Opens the map at ${searchParams.get("q") ?? pathname}` };
  // Nobody has a site with such a name, only the demo company.
  const isThere = /^https?:$/.test(protocol) && !hostname.endsWith(".example");
  return isThere ? { text: "Opens", address } : { text: `Opens ${address}` };
}

export const openAddress = ({ device }: Page, address: string) => tell(device, errandOf(address));

export const showWay = ({ device }: Page, _latitude: unknown, _longitude: unknown, address: string) =>
  tell(device, { text: `Shows the way to ${address}` });

export const openStore = ({ device }: Page) => tell(device, { text: "Opens the shop for applications" });

export const writeEmail = (page: Page, { toRecipients = [] }: { toRecipients?: string[] }) =>
  cover(page, toRecipients.length > 0 ? `Writes to ${toRecipients.join(", ")}` : "Writes an email");

export const share = (page: Page, { message, url }: { message?: string; url?: string }) =>
  cover(page, `Shares ${message ?? url ?? "a file"}`);
