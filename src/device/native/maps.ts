/*
 * Finds the device's location and opens a route to an address in a maps application. The two
 * managers are separate singletons, each with its own plugin and its own way to turn native codes
 * into exceptions. The route gets its start from the geolocation facade and not directly from the
 * location manager.
 */
import { Exception, LocationPermissionDeniedException } from "#core/failures/exceptions";
import { platform } from "#core/platform/platform";
import { type TextKey, text } from "#core/texts/texts";
import { LocationManagerError } from "#core/vocabulary/enums";
import { geolocation, undetermined } from "#device/facades/geolocation";
import type { DeviceLocation, LocationRequest } from "#device/facades/locationManager";
import type { MapsManager } from "#device/facades/maps";
import { callPlugin } from "#device/plugins/bridge";
import { answer, promised, run } from "#toolkit/answer";
import { Base } from "#toolkit/classes/base";
import { singleton } from "#toolkit/classes/publish";
import { messageOf, pluginException } from "./pluginCall";

class HybridLocationManager extends Base {
  getLocation(request: LocationRequest): void {
    answer(request, async () => {
      const { timeout, useLastKnownLocation } = request;
      const call = callPlugin<DeviceLocation>("QVLocationManager", "getLocation", timeout, useLastKnownLocation);
      // The native error is translated right at the call, so the exception thrown below for an
      // unusable answer doesn't pass through the translation.
      const location = await call.catch((error) => {
        throw this.getException(error);
      });
      // The type of null is "object" too, so it needs a check of its own before the coordinates
      // are read.
      if (typeof location !== "object" || location === null) throw undetermined();
      return [location.latitude, location.longitude, location];
    });
  }

  getException(error: unknown): Exception {
    // Compares the bare error with the code; any other failure becomes a plugin exception with the
    // error's message.
    if (error === LocationManagerError.ServicesUnavailable) return LocationPermissionDeniedException.create();
    return pluginException("LocationManager", "getLocation", messageOf(error));
  }
}

singleton(HybridLocationManager, "Quovane.HybridLocationManager");

/** What the maps service says went wrong, by its codes. */
const failures: Record<number, TextKey> = {
  1: "Sys.Exception.Maps.AddressNotFound",
  2: "Sys.Exception.Maps.GeocoderServiceResponseError",
  3: "Sys.Exception.Maps.YandexMapsNotInstalledError",
  4: "Sys.Exception.Maps.YandexNavigatorNotInstalledError",
};

class HybridMapsManager extends Base implements MapsManager {
  /** On iOS the maps application finds by itself where the way begins. */
  async buildRoute(config: Parameters<MapsManager["buildRoute"]>[0]): Promise<void> {
    const { address, success, failure, scope } = config;
    try {
      // The pair fills the first two arguments of the plugin, so the empty strings keep the
      // address in third place. If the start can't be found on Android, the plugin isn't called
      // and the failure goes to the catch below.
      const start = platform.isAndroid ? await findStart() : ["", ""];
      run(success, scope, []);
      await callPlugin("QVMaps", "buildRoute", ...start, address).catch((code) => {
        // Only the plugin's codes are translated here; an exception from the search for the start
        // reaches the caller unchanged.
        throw this.getMapsException(code);
      });
    } catch (exception) {
      run(failure, scope, [exception as Exception]);
    }
  }

  getMapsException(code: number): Exception {
    // Code 3 gives the text about Yandex Maps not being installed; a code outside the table, such
    // as 9, gives an exception created without a message.
    const key = failures[code];
    return Exception.create(key ? { message: text(key) } : {});
  }
}

function findStart(): Promise<readonly unknown[]> {
  return promised<unknown[]>(({ success, ...answers }) =>
    geolocation.getCurrentCoordinates({
      ...answers,
      // The promise resolves with a single value, so the two coordinates are packed into a pair,
      // latitude first, which the route then spreads into its arguments.
      success: (latitude, longitude) => success([latitude, longitude]),
    }),
  );
}

singleton(HybridMapsManager, "Quovane.HybridMapsManager");
