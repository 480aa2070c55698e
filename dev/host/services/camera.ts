import { mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { makeFile } from "../../server/company/files";
import type { Device, Page } from "../device";
import type { Service } from "./service";

/** Puts a sample picture on the device, or fails as the test wants it. A name always shows the same person. */
function takePicture(device: Device, ...place: string[]): string {
  const { picture } = device.settings;
  if (!/^[\w-]+\.\w+$/.test(picture)) throw picture;
  const folder = join(device.folder, ...place);
  mkdirSync(folder, { recursive: true });
  writeFileSync(join(folder, picture), makeFile(`portrait/woman/38/${picture}`));
  return `files/${place.join("/")}/${picture}`;
}

/** The system's camera and its photo library, which cover the application for a moment. */
export const camera: Service = {
  getPicture({ device }: Page, { sourceType }: { sourceType: "camera" | "library" }) {
    device.event("pause");
    device.event("resume");
    if (sourceType === "camera") return takePicture(device, "temporary");
    const address = takePicture(device, "persistent", "Pictures");
    return device.settings.device.system === "Android" ? `file:///${address}` : address;
  },
  getFolders: () => ({
    externalStorage: "file:///files/persistent/",
    externalCache: "file:///files/temporary/",
  }),
};

/** A camera within the application. */
export const cameraPreview: Service = {
  startCamera: () => undefined,
  takePicture: ({ device }: Page) => takePicture(device, "persistent", "Pictures"),
  stopCamera: () => undefined,
};
