import { LocationProvider } from "#core/vocabulary/enums";
import type { LocationRequest } from "#device/facades/locationManager";
import { run } from "#toolkit/answer";
import { define } from "#toolkit/classes/define";
import { environment } from "#toolkit/environment";
import { succeed } from "./fixedAnswers";

define("Quovane.WebKitMapsManager", { singleton: true, buildRoute: succeed() });

define("Quovane.WebKitLocationManager", {
  singleton: true,
  /** A developer's browser is always at the same place. */
  getLocation({ success, scope }: LocationRequest): void {
    const location = {
      longitude: 0,
      latitude: 0,
      accuracy: 1,
      provider: LocationProvider.GpsProvider,
      gpsTime: environment.now(),
      isFromMockProvider: false,
      isLastKnownLocation: false,
    };
    run(success, scope, [0, 0, location]);
  },
});
