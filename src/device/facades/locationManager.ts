import { platform } from "#core/platform/platform";
import { systemSettings } from "#core/values/systemSettings";
import type { LocationProvider, OneOf } from "#core/vocabulary/enums";
import type { Answers } from "#toolkit/answer";
import { singleton } from "#toolkit/classes/publish";
import { objectFacade } from "./facade";

/** Where the device is, as its location service tells. */
export interface DeviceLocation {
  latitude: number;
  longitude: number;
  accuracy: number;
  provider: OneOf<typeof LocationProvider>;
  /** In milliseconds since 1970. */
  gpsTime: number;
  isFromMockProvider: boolean;
  /** It is the place where the device was last seen. */
  isLastKnownLocation: boolean;
}

/** Answers latitude, longitude and, where a location service told them, all that it said. */
export interface LocationRequest extends Answers<[latitude: number, longitude: number, location?: DeviceLocation]> {
  /** In milliseconds. */
  timeout?: number;
  useLastKnownLocation?: boolean;
}

/** The device's own location service, on systems that have one for applications. */
class LocationManager extends objectFacade<{ getLocation(request: LocationRequest): void }>({
  calls: ["getLocation"],
}) {
  override getLocation(request: LocationRequest): void {
    request.useLastKnownLocation ??= systemSettings.getBooleanValue("UseMobileLastKnownLocation", false);
    super.getLocation(request);
  }

  isLocationSupported(): boolean {
    return Boolean(platform.isAndroid || platform.isWebKit);
  }
}

export const locationManager = singleton(LocationManager, "Quovane.nativeApi.LocationManager", {
  also: ["Quovane.LocationManager"],
});
