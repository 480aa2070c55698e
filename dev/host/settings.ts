/** What a device is and where it is, as its services answer it; tests set it. */
export interface Settings {
  connection: "none" | "wifi" | "ethernet" | "2g" | "3g" | "4g" | "cellular" | "unknown";
  locale: string;
  device: { model: string; system: string; version: string; orientation: string };
  location: Record<string, unknown>;
  /** The name of the picture that the camera and the photo library give, or the text with which they fail. */
  picture: string;
  /** False between "pause" and "resume". */
  isActive: boolean;
}

export const defaults = (): Settings => ({
  connection: "wifi",
  locale: "en-GB",
  device: { model: "Pixel 8", system: "Android", version: "14", orientation: "portrait-primary" },
  location: {
    latitude: 51.5074,
    longitude: -0.1278,
    accuracy: 10,
    provider: "gps",
    gpsTime: 0,
    isFromMockProvider: false,
    isLastKnownLocation: false,
  },
  picture: "photo.png",
  isActive: true,
});
