import { environment } from "#toolkit/environment";

/** What the phone's shell knows of its device. */
export interface DeviceInfo {
  model: string;
  system: string;
  version: string;
}

/** Known from the moment the device is ready; none in a plain browser. */
let info: DeviceInfo | null = null;

export function deviceInfo(): DeviceInfo | null {
  return info;
}

/** Asks the phone's shell; a shell that can't tell leaves no information. */
export function loadDeviceInfo(): Promise<void> {
  return new Promise((resolve) => {
    const keep = (value?: unknown) => {
      info = (value as DeviceInfo) ?? null;
      resolve();
    };
    environment.callHost(keep, () => keep(null), "QVDevice", "getInfo", []);
  });
}
