// Stands in for the script of Yandex's maps: what clients call of it, over the sheet.

/** Anything with a place, a balloon and a number. */
class YandexPlacemark {
  /** @type {(() => void)[]} */
  heard = [];
  properties = {
    /** @param {string} name @param {string} value */
    set: (name, value) => {
      if (name === "balloonContentBody") this.balloon.setContent(value);
    },
  };
  events = {
    /** @param {string} _name @param {() => void} handler */
    add: (_name, handler) => void this.heard.push(handler),
  };
  balloon = makeBalloon();
  /**
   * @param {MapPlace} place @param {{ balloonContentBody?: string, iconContent?: string | number }} properties
   * @param {{ iconColor?: string }} [options]
   */
  constructor(place, { balloonContentBody = "", iconContent = "•" }, { iconColor = "#82cdff" } = {}) {
    this.pin = makePin(pinAddress(iconContent, iconColor.slice(1)), `Pin ${iconContent}`).setLatLng(place);
    this.layer = this.pin.bindPopup(this.balloon.setContent(balloonContentBody));
    this.pin.on("popupopen", () => requestAnimationFrame(() => this.heard.forEach((handler) => void handler())));
  }
}

class YandexCollection {
  layer = L.featureGroup();
  /** @param {{ layer: L.Layer }} object */
  add({ layer }) {
    this.layer.addLayer(layer);
    return this;
  }
  /** @param {{ layer: L.Layer }} object */
  remove({ layer }) {
    this.layer.removeLayer(layer);
    return this;
  }
  removeAll() {
    this.layer.clearLayers();
    return this;
  }
  getBounds() {
    const bounds = this.layer.getBounds();
    return bounds.isValid() ? [bounds.getSouthWest(), bounds.getNorthEast()].map(({ lat, lng }) => [lat, lng]) : null;
  }
}

class YandexMap {
  geoObjects = new YandexCollection();
  /** @param {string} container @param {{ center: MapPlace, zoom: number }} state */
  constructor(container, { center, zoom }) {
    this.sheet = makeSheet(/** @type {HTMLElement} */ (document.getElementById(container)), center, zoom);
    this.geoObjects.layer.addTo(this.sheet);
  }
  /** @param {MapPlace} center @param {number} [zoom] */
  setCenter(center, zoom) {
    this.sheet.setView(center, zoom, { animate: false });
  }
  /** @param {MapPlace[]} corners @param {{ zoomMargin?: number }} options */
  setBounds(corners, { zoomMargin = 0 } = {}) {
    this.sheet.fitBounds(L.latLngBounds(corners), { padding: [zoomMargin + 30, zoomMargin + 30], animate: false });
  }
  destroy() {
    this.sheet.remove();
  }
}

const [{ latitude: homeLatitude, longitude: homeLongitude } = { latitude: 0, longitude: 0 }] = mapPage.towns;

Object.assign(window, {
  ymaps: {
    ...{ Map: YandexMap, Placemark: YandexPlacemark, GeoObjectCollection: YandexCollection },
    geolocation: { latitude: homeLatitude, longitude: homeLongitude },
    /** @param {() => void} callback */
    ready: (callback) => Promise.resolve().then(callback),
    /** @param {string} address */
    async geocode(address) {
      const places = await askMapServer("maps/places", { address });
      const found = places.map((/** @type {MapPlace} */ place) => ({ geometry: { getCoordinates: () => place } }));
      return { geoObjects: { get: (/** @type {number} */ index) => found[index] } };
    },
    /** @param {{ point: MapPlace }[]} points */
    async route(points) {
      const stops = points.map(({ point }) => point);
      /** @type {MapPlace[][]} */
      const ways = await askMapServer("maps/ways", { stops: JSON.stringify(stops) });
      const marks = stops.map((place, index) => new YandexPlacemark(place, { iconContent: index + 1 }));
      const way = makeWay(ways.flat());
      const layer = L.featureGroup([way, ...marks.map(({ layer }) => layer)]);
      // The map goes to where the route is.
      layer.on("add", ({ target }) => target._map.fitBounds(layer.getBounds(), { padding: [40, 40], animate: false }));
      return { layer, getWayPoints: () => ({ get: (/** @type {number} */ index) => marks[index] }) };
    },
  },
});
