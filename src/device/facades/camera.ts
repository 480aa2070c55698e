import type { Exception } from "#core/failures/exceptions";
import { published } from "#toolkit/classes/publish";
import { staticFacade } from "./facade";

/** What a picture shall be like, and who gets it. */
export interface CaptureConfig {
  /** In per cent. */
  quality?: number;
  /** The side of the square into which it fits. */
  size?: number;
  saveToPhotoAlbum?: boolean;
  /** Whether only pictures may be picked. */
  isImageSource?: boolean;
  /** Further settings for the device's camera. */
  options?: object;
  /** Gets nothing when the user has cancelled. */
  success?: ((fileName?: string, url?: string) => void) | null;
  failure?: ((exception: Exception) => void) | null;
  scope?: unknown;
}

interface Camera {
  captureFromCamera(config: CaptureConfig): void;
  captureFromGallery(config: CaptureConfig): void;
}

/** Pictures from the camera and from the device's photo library; each is a file among the application's downloads. */
@published("Quovane.nativeApi.Camera", { also: ["Quovane.Camera"] })
export class CameraFacade extends staticFacade<Camera>({ calls: ["captureFromCamera", "captureFromGallery"] }) {}
