import {
  Exception,
  LocationCouldNotBeDeterminedException,
  LocationPermissionDeniedException,
} from "#core/failures/exceptions";
import { text } from "#core/texts/texts";
import { ConnectionTypes } from "#core/vocabulary/enums";
import { run } from "#toolkit/answer";
import { Base } from "#toolkit/classes/base";
import { singleton } from "#toolkit/classes/publish";
import { environment } from "#toolkit/environment";
import { Connection } from "./connection";
import { type LocationRequest, locationManager } from "./locationManager";

const patience = 30_000;

/** Why the web view has no position. */
interface PositionFailure extends LocationRequest {
  isTimeout?: boolean;
  isPermissionDenied?: boolean;
  isLocationUnavailable?: boolean;
  message?: string | null;
}

/** Tells once where the device is. */
class Geolocation extends Base {
  getCurrentCoordinates(request: LocationRequest): void {
    request.timeout ??= patience;
    if (locationManager.isLocationSupported()) locationManager.getLocation(request);
    else this.getWebViewLocation(request);
  }

  /** An exact reading takes longer: networks close by tell the place nearly as well. */
  getWebViewLocation(request: LocationRequest): void {
    Connection.isConnected((isConnected) => {
      const enableHighAccuracy = !isConnected || Connection.getType() !== ConnectionTypes.WiFi;
      environment.readPosition({ enableHighAccuracy, timeout: request.timeout ?? patience }).then(
        ({ latitude, longitude }) => run(request.success, request.scope, [latitude, longitude]),
        ({ code, message }: { code?: number; message?: string }) =>
          this.handleFailure({
            ...request,
            isPermissionDenied: code === 1,
            isLocationUnavailable: code === 2,
            isTimeout: code === 3,
            message: message ?? null,
          }),
      );
    });
  }

  handleFailure(failed: PositionFailure): void {
    const { isTimeout, isLocationUnavailable, isPermissionDenied, message, failure, scope } = failed;
    const innerException = message ? Exception.create({ message }) : null;
    const isDenied = isPermissionDenied || message === "Location services are disabled.";
    const exception =
      isTimeout || isLocationUnavailable
        ? undetermined(innerException)
        : isDenied
          ? LocationPermissionDeniedException.create({ innerException })
          : Exception.create({ message: text("Sys.Exception.Geolocation.Error"), innerException });
    run(failure, scope, [exception]);
  }
}

export function undetermined(innerException: Exception | null = null): Exception {
  const message = text("Sys.Exception.Geolocation.LocationCouldNotBeDetermined");
  return LocationCouldNotBeDeterminedException.create({ message, innerException });
}

export const geolocation = singleton(Geolocation, "Quovane.core.Geolocation", { also: ["Quovane.Geolocation"] });
