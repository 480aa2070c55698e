/*
 * Draws points and routes on Yandex maps, following the base class's order of `begin`, search for
 * addresses and `end`. The service becomes usable in two steps: its global appears with the
 * script, its classes only when `ready` calls back. Markers lie together in one collection, which
 * is put on the map and taken off as a whole, while a route brings markers of its own. The map
 * belongs to this provider alone and is destroyed with it.
 */
import { options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import { mapAddresses } from "./addresses";
import { type Balloon, BaseMapsProvider, type Place, type PlacedPoint, type PointData } from "./baseMapsProvider";

// What the provider uses of the service.

interface Collection<T = unknown> {
  add(object: T): unknown;
  remove(object: T): unknown;
}

interface PlacemarkCollection extends Collection<Placemark> {
  removeAll(): unknown;
  getBounds(): unknown;
}

interface Placemark {
  readonly properties: { set(name: string, value: unknown): unknown };
  readonly events: { add(name: string, handler: () => void): unknown };
}

interface ServiceMap {
  readonly geoObjects: Collection;
  setCenter(center: Place, zoom?: number): unknown;
  setBounds(bounds: unknown, options: { zoomMargin: number }): unknown;
  destroy(): void;
}

interface Route {
  getWayPoints(): { get(index: number): Placemark | undefined };
}

interface Found {
  readonly geoObjects: { get(index: number): { geometry: { getCoordinates(): Place } } | null | undefined };
}

interface Service {
  ready(callback: () => void): unknown;
  readonly geolocation: { latitude: number; longitude: number };
  geocode(address: string, options: { results: number }): PromiseLike<Found>;
  route(points: readonly object[], options: object): PromiseLike<Route>;
  readonly Map: new (container: string | null, state: object) => ServiceMap;
  readonly Placemark: new (place: Place, properties: object, options: object) => Placemark;
  readonly GeoObjectCollection: new () => PlacemarkCollection;
}

/**
 * Undefined until the script has run, which the cast hides.
 */
const service = () => (globalThis as unknown as { ymaps?: Service }).ymaps as Service;

/** Where an empty map is. */
const emptyCenter: Place = [55.755826, 37.6173];
const closeZoom = 15;

/** Draws on the maps of Yandex. */
@published("Quovane.YandexMapsProvider")
export class YandexMapsProvider extends options(BaseMapsProvider, {
  scriptSrc: `${mapAddresses.yandex}2.1/?load=package.full&lang=ru-RU`,
}) {
  declare map: ServiceMap | null;
  declare route: Route | null;
  /** The markers on the map. */
  geoObjectCollection: PlacemarkCollection | null = null;

  override isScriptLoaded(): boolean {
    return Boolean(service());
  }

  override onScriptLoaded(): void {
    // The provider may be destroyed before the service is ready, and must not start then.
    if (this.isScriptLoaded()) service().ready(() => this.isDestroyed || this.doInitializeMap());
    else this.tellMissing();
  }

  /**
   * Stricter than `isScriptLoaded`: while the global is there without its classes, the base class
   * puts drawings off, and `doInitializeMap` takes up the last one.
   */
  protected override isReady(): boolean {
    return Boolean(service()?.Map);
  }

  /**
   * Given settings come last and so replace the defaults. Without a `center` the map starts at the
   * position that the service itself reports.
   */
  createMap(config: object): ServiceMap {
    const { latitude, longitude } = service().geolocation;
    const behaviors = ["scrollZoom", "drag", "multiTouch"];
    return new (service().Map)(this.containerId, {
      ...{ behaviors, zoom: closeZoom, center: [latitude, longitude] },
      ...config,
    });
  }

  /** The map, with settings such as `center`. */
  getMap(config: Readonly<Record<string, unknown>> = {}): ServiceMap {
    if (!this.map) this.map = this.createMap(config);
    else {
      // Settings reach an existing map through its setters: `center` becomes a call of
      // `setCenter`. A name without a setter is passed over. The call goes through the map object,
      // so that `this` is right inside the setter.
      const setters = this.map as unknown as Record<string, ((value: unknown) => unknown) | undefined>;
      for (const [name, value] of Object.entries(config)) {
        setters[`set${name.charAt(0).toUpperCase()}${name.slice(1)}`]?.(value);
      }
    }
    return this.map;
  }

  override setPoints(pointsData: readonly PointData[], showExactPoint = false): void {
    // How many points were asked for, the device's included. `end` may get fewer, as addresses can
    // be lost, and still has to know whether one or several were meant.
    let count = 0;
    this.draw(pointsData, {
      begin: (points) => {
        count = points.length;
        const [first] = points;
        const center = first ? first.point : emptyCenter;
        this.getMap(count > 1 || typeof center === "string" ? {} : { center });
        // Clears while the old collection is still known, and before the new list of balloons is
        // set, because clearing sets that list to null.
        this.clearPoints();
        this.geoObjectCollection = new (service().GeoObjectCollection)();
        this.map?.geoObjects.add(this.geoObjectCollection);
        this.balloons = [];
      },
      end: (points) => {
        for (const [index, pointData] of points.entries()) this.addPlacemark(pointData, index);
        const [first] = points;
        // A single address had no place in `begin`, so the map goes there now and keeps its zoom.
        if (count === 1 && first) this.map?.setCenter(first.point);
        // If three were asked for and one was found, `count` is 3 and the map is fitted to that
        // one. If none was found, the collection has no bounds to fit.
        const isFitted = !showExactPoint && count > 1 && points.length > 0;
        if (isFitted) this.map?.setBounds(this.geoObjectCollection?.getBounds(), { zoomMargin: 10 });
      },
    });
  }

  /**
   * The number counts the points that were found, from 1. For the device's point the map moves
   * close, and this lasts only if `setPoints` doesn't fit the bounds afterwards.
   */
  private addPlacemark(pointData: PlacedPoint, index: number): void {
    const properties = {
      balloonContentBody: this.getBalloonContent(pointData),
      ...(this.markersWithNumbers && { iconContent: index + 1 }),
    };
    const look = pointData.isGeo ? { preset: "islands#circleDotIcon", iconColor: "#1faee9" } : {};
    const placemark = new (service().Placemark)(pointData.point, properties, look);
    this.geoObjectCollection?.add(placemark);
    this.createBalloon(pointData, placemark);
    if (pointData.isGeo) this.map?.setCenter(pointData.point, closeZoom);
  }

  /**
   * The markup, with its button, follows the settings of the `provider` that is given.
   */
  getBalloonContent(pointData: PointData, provider: YandexMapsProvider = this): string {
    return provider.writeBalloon(pointData);
  }

  /** The balloon belongs to the marker itself. */
  createBalloon(pointData: PointData, placemark: Placemark): Balloon {
    const balloon: Balloon = { content: placemark, button: null };
    // Comes at each opening, when the button's element may be a new one; `wireButton` leaves an
    // element that it already knows alone.
    placemark.events.add("balloonopen", () => this.wireButton(balloon, pointData));
    this.balloons?.push(balloon);
    return balloon;
  }

  /**
   * A refused request ends the search as well, since the base class waits for every answer. The
   * point then keeps its address as text, which marks it as not found.
   */
  override findPoint(pointData: PointData, callback: () => void, scope?: unknown): void {
    const end = () => callback.call(scope);
    service()
      .geocode(pointData.point as string, { results: 1 })
      .then(({ geoObjects }) => {
        const place = geoObjects.get(0)?.geometry.getCoordinates();
        if (place) pointData.point = place;
        end();
      }, end);
  }

  override showRoute(pointsData: readonly PointData[]): void {
    this.draw(pointsData, {
      begin: () => {
        // The map comes first, as `clearPoints` does nothing without one. No collection is made
        // here, because the markers belong to the route.
        this.getMap();
        this.clearPoints();
        this.clearRoute();
        this.balloons = [];
      },
      end: (points, wanted) => {
        if (points.length === 0) return;
        const way = points.map(({ point }) => ({ type: "wayPoint", point }));
        // The service moves the map to the route by itself, so no bounds are fitted here.
        const route = service().route(way, { mapStateAutoApply: true, avoidTrafficJams: true });
        // Drops the route if another drawing was asked for meanwhile, and holds it back while the
        // map can't be seen.
        const draw = wanted((route: Route) => this.drawRoute(route, points));
        route.then(draw, () => {});
      },
    });
  }

  /**
   * Way points come in the order in which `showRoute` sent the points, so one index serves both.
   * Their balloons get our markup before the route is put on the map.
   */
  private drawRoute(route: Route, points: readonly PlacedPoint[]): void {
    this.route = route;
    const stops = route.getWayPoints();
    for (const [index, pointData] of points.entries()) {
      const stop = stops.get(index);
      stop?.properties.set("balloonContentBody", this.getBalloonContent(pointData));
      if (stop) this.createBalloon(pointData, stop);
    }
    this.map?.geoObjects.add(route);
  }

  clearRoute(): void {
    // The map needs the same route object to remove it, so the field is emptied only afterwards.
    if (this.route) this.map?.geoObjects.remove(this.route);
    this.route = null;
  }

  /**
   * The collection leaves the map first and is emptied then. A route isn't touched: that is the
   * task of `clearRoute`.
   */
  override clearPoints(): void {
    if (!this.map) return;
    if (this.geoObjectCollection) {
      this.map.geoObjects.remove(this.geoObjectCollection);
      this.geoObjectCollection.removeAll();
      this.geoObjectCollection = null;
    }
    this.destroyButtons();
  }

  override destroy(): void {
    // Must come before the base class sets `map` to null. Markers and route go with the map, so
    // they aren't cleared one by one.
    this.map?.destroy();
    this.geoObjectCollection = null;
    super.destroy();
  }
}
