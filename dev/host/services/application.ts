import type { Device } from "../device";
import type { ApplicationState } from "../protocol";
import { openAddress } from "./errands";
import type { Service } from "./service";

/** The shell around the application, and what runs without it, aren't the application. */
const others = new Set(["Shell", "SyncServicePage"]);

/** Has the user come to the application, go to the phone's home screen, or close it: then only the background goes on. */
export function show(device: Device, application: ApplicationState): void {
  const isOpen = application === "open";
  const running = [...device.pages].filter(({ name }) => !others.has(name));
  if (running.length > 0 && device.settings.isActive !== isOpen) device.event(isOpen ? "resume" : "pause");
  device.settings.isActive = isOpen;
  // From now on they hear of nothing: it waits for the next start.
  if (application === "closed") for (const page of running) page.close();
  for (const page of device.pages) if (page.name === "Shell") page.send({ application });
}

export const application: Service = {
  /** Pages that were opened without the shell stay. */
  exit: ({ device }) => void ([...device.pages].some(({ name }) => name === "Shell") && show(device, "closed")),
  hideSplashScreen: () => undefined,
  openAddress,
};
