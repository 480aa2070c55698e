// Stands in for the script of Google's maps: what clients call of it, over the sheet.

/** @typedef {{ lat: number, lng: number }} Position */

/** A position as the service answers it. @param {MapPlace} place */
const asLocation = ([latitude, longitude]) => ({ lat: () => latitude, lng: () => longitude });
/** @param {Position} position @returns {MapPlace} */
const asPlace = ({ lat, lng }) => [lat, lng];

/** To the very place: a map that only moved there would stop when its zoom changes, or miss it by a part of a pixel. */
const atOnce = /** @type {object} */ ({ reset: true });

class GoogleMap {
  /** @param {HTMLElement} element @param {{ center?: Position, zoom?: number }} options */
  constructor(element, { center, zoom = 8 }) {
    this.sheet = makeSheet(element, center && asPlace(center), zoom);
  }
  /** @param {{ center?: Position, zoom?: number }} options */
  setOptions({ center, zoom }) {
    this.sheet.invalidateSize();
    if (center) this.sheet.setView(asPlace(center), zoom, atOnce);
  }
  getStreetView() {
    return { setVisible() {} };
  }
  /** @param {Position} center */
  setCenter(center) {
    this.sheet.setView(asPlace(center), undefined, atOnce);
  }
  /** @param {number} zoom */
  setZoom(zoom) {
    this.sheet.setZoom(zoom, { animate: false });
  }
  /** @param {GoogleBounds} bounds */
  fitBounds({ places }) {
    this.sheet.fitBounds(L.latLngBounds(places), { padding: [40, 40], animate: false });
  }
}

class GoogleBounds {
  /** @type {MapPlace[]} */
  places = [];
  /** @param {Position} position */
  extend(position) {
    this.places.push(asPlace(position));
    return this;
  }
}

class GoogleMarker {
  /** @param {{ map?: GoogleMap, position: Position, icon?: string }} options */
  constructor({ map, position, icon = pinAddress("•", "ea4335") }) {
    const label = /chld=(\d+)/.exec(icon)?.[1] ?? "";
    this.pin = makePin(icon, `Pin ${label}`.trim()).setLatLng(asPlace(position));
    if (map) this.setMap(map);
  }
  /** @param {GoogleMap | null} map */
  setMap(map) {
    if (map) this.pin.addTo(map.sheet);
    else this.pin.remove();
  }
  /** @param {string} name @param {() => void} handler */
  addListener(name, handler) {
    this.pin.on(name, handler);
  }
}

class GoogleInfoWindow {
  balloon = makeBalloon();
  /** @type {() => void} */
  tell = () => {};
  /** @param {{ content: string }} options */
  constructor({ content }) {
    this.balloon.setContent(content);
  }
  /** @param {GoogleMap} map @param {GoogleMarker} marker */
  open({ sheet }, { pin }) {
    this.balloon.options.offset = [0, -30];
    this.balloon.setLatLng(pin.getLatLng()).openOn(sheet);
    requestAnimationFrame(() => this.tell());
  }
  close() {
    this.balloon.remove();
  }
  /** @param {"domready"} _name @param {() => void} handler */
  addListener(_name, handler) {
    this.tell = handler;
  }
}

class GoogleGeocoder {
  /** @param {{ address: string }} request @param {(results: object[] | null, status: string) => void} callback */
  geocode({ address }, callback) {
    askMapServer("maps/places", { address }).then(
      (/** @type {MapPlace[]} */ places) => {
        const results = places.map((place) => ({ geometry: { location: asLocation(place) } }));
        callback(results, places.length > 0 ? "OK" : "ZERO_RESULTS");
      },
      () => callback(null, "ERROR"),
    );
  }
}

class GoogleDirectionsService {
  /**
   * @param {{ origin: Position, destination: Position, waypoints: { location: Position }[] }} request
   * @param {(directions: object | null, status: string) => void} callback
   */
  route({ origin, destination, waypoints }, callback) {
    const stops = [origin, ...waypoints.map(({ location }) => location), destination].map(asPlace);
    askMapServer("maps/ways", { stops: JSON.stringify(stops) }).then(
      (/** @type {MapPlace[][]} */ ways) => {
        const legs = ways.map((way) => ({
          start_location: asLocation(/** @type {MapPlace} */ (way[0])),
          end_location: asLocation(/** @type {MapPlace} */ (way.at(-1))),
          way,
        }));
        callback({ routes: [{ legs }] }, "OK");
      },
      () => callback(null, "UNKNOWN_ERROR"),
    );
  }
}

class GoogleDirectionsRenderer {
  /** @type {GoogleMap | null} */
  map = null;
  way = makeWay([]);
  /** @param {GoogleMap | null} map */
  setMap(map) {
    this.map = map;
    if (map) this.way.addTo(map.sheet);
    else this.way.remove();
  }
  /** @param {{ routes: { legs: { way: MapPlace[] }[] }[] }} directions */
  setDirections({ routes }) {
    this.way.setLatLngs(routes[0]?.legs.flatMap(({ way }) => way) ?? []);
    this.map?.sheet.fitBounds(this.way.getBounds(), { padding: [40, 40], animate: false });
  }
}

Object.assign(window, {
  google: {
    maps: {
      ...{ Map: GoogleMap, Marker: GoogleMarker, InfoWindow: GoogleInfoWindow, LatLngBounds: GoogleBounds },
      Geocoder: GoogleGeocoder,
      ...{ DirectionsService: GoogleDirectionsService, DirectionsRenderer: GoogleDirectionsRenderer },
    },
  },
});

// The client names a function that hears when all is there.
const mapListener = new URL(/** @type {HTMLScriptElement} */ (document.currentScript).src).searchParams.get("callback");
let mapCalled = /** @type {any} */ (window);
for (const name of mapListener?.split(".") ?? []) mapCalled = mapCalled?.[name];
if (typeof mapCalled === "function" && mapCalled !== window) mapCalled();
