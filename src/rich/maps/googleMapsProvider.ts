/*
 * Draws points, pins with numbers and driving routes on Google maps. The base class runs each
 * drawing: `begin` gets the map and empties it, `findPoint` then turns addresses into places, and
 * `end` adds markers and balloons. The lists `markers` and `balloons` and the field `route` hold
 * what lies on the map, so that it can be taken off again. A map outlives its provider: `destroy`
 * leaves it with its element in `spareMaps`, where `getMap` of a later provider finds it. The
 * service reports through a global callback, which ends the waiting for the script's address.
 */
import { platform } from "#core/platform/platform";
import { node } from "#screen/nodes";
import { published } from "#toolkit/classes/publish";
import { root } from "#toolkit/classes/registry";
import { replaceable } from "#toolkit/classes/replaceable";
import { mapAddresses } from "./addresses";
import {
  type Balloon,
  BaseMapsProvider,
  endWaiting,
  type Place,
  type PlacedPoint,
  type PointData,
} from "./baseMapsProvider";

// What the provider uses of the service.

interface Position {
  readonly lat: number;
  readonly lng: number;
}

/** The service's own form of a position. */
interface Location {
  lat(): number;
  lng(): number;
}

interface ServiceMap {
  setOptions(options: object): void;
  setCenter(center: Position): void;
  setZoom(zoom: number): void;
  fitBounds(bounds: Bounds): void;
  /** The pictures of streets that the user may have opened on it. */
  getStreetView(): { setVisible(isVisible: boolean): void };
}

interface Bounds {
  extend(position: Position): unknown;
}

interface Marker {
  setMap(map: ServiceMap | null): void;
  addListener(name: "click", handler: () => void): unknown;
}

interface InfoWindow {
  open(map: ServiceMap | null, marker: Marker): void;
  close(): void;
  addListener(name: "domready", handler: () => void): unknown;
}

interface Geocoder {
  geocode(
    request: { address: string },
    callback: (results: readonly { geometry: { location: Location } }[] | null, status: string) => void,
  ): unknown;
}

interface Directions {
  readonly routes: readonly { legs: readonly { start_location: Location; end_location: Location }[] }[];
}

interface DirectionsRenderer {
  setMap(map: ServiceMap | null): void;
  setDirections(directions: Directions): void;
}

interface Service {
  readonly Map: new (element: HTMLElement | null, options: object) => ServiceMap;
  readonly Marker: new (options: object) => Marker;
  readonly InfoWindow: new (options: { content: string }) => InfoWindow;
  readonly LatLngBounds: new () => Bounds;
  readonly Geocoder: new () => Geocoder;
  readonly DirectionsRenderer: new (options: { suppressMarkers: boolean }) => DirectionsRenderer;
  readonly DirectionsService: new () => {
    route(request: object, callback: (directions: Directions, status: string) => void): unknown;
  };
}

/**
 * Read anew at each call, as the global appears only once the script has run. The cast hides that
 * it may be undefined, so code that can run earlier has to check it.
 */
const service = () => (globalThis as unknown as { google?: { maps?: Service } }).google?.maps as Service;
/**
 * Coordinates may be text, as `findPoint` stores them: ["38.9", "-77.03"] becomes { lat: 38.9,
 * lng: -77.03 }.
 */
const positionOf = ([lat, lng]: Place): Position => ({ lat: Number(lat), lng: Number(lng) });
const at = (location: Location): Position => ({ lat: location.lat(), lng: location.lng() });

/** Where an empty map is. */
const emptyCenter: Place = [38.90723089999999, -77.03646409999999];
const closeZoom = 15;
/**
 * Without "#", since they go into the query of a pin as they are.
 */
const pinColors = { record: "ff7777", device: "8ecb60" };

interface OwnMap {
  readonly map: ServiceMap;
  /** What it lies in. */
  readonly sheet: HTMLElement;
}

/** The service never lets go of a map: those that nobody shows any more wait here for who needs one next. */
const spareMaps = new WeakMap<Service, OwnMap[]>();

/** Draws on the maps of Google. */
@published("Quovane.GoogleMapsProvider")
export class GoogleMapsProvider extends BaseMapsProvider {
  declare map: ServiceMap | null;
  declare route: DirectionsRenderer | null;
  declare balloons: Balloon<InfoWindow>[] | null;
  markers: Marker[] | null = null;
  /** That of the present drawing. */
  geocoder: Geocoder | null = null;
  /**
   * What `map` lies in. Both are set together in `getMap` and handed on together in `leaveMap`.
   */
  private sheet: HTMLElement | null = null;

  // The service

  override getScriptSrc(): string {
    // The address is also the key under which providers wait, so this has to give the same text at
    // each call. `callback` must match the function that is registered at the end under "Quovane".
    const query = { v: "3.exp", sensor: String(!platform.isWebKit), callback: "Quovane.onGoogleMapsScriptLoaded" };
    return `${mapAddresses.google}maps/api/js?${new URLSearchParams(query)}`;
  }

  /**
   * Asks for `Map` and not just for the namespace, which may be there before its classes are.
   */
  override isScriptLoaded(): boolean {
    return Boolean(service()?.Map);
  }

  override loadScript(): void {
    // The global callback gets no provider, so it finds one here. It reads only the script's
    // address, which providers that wait for the same script share; a later one may therefore
    // replace an earlier one.
    root.GoogleMapProvider = this;
    super.loadScript();
  }

  /**
   * With the namespace there, the callback ends the waiting. Without it, as when another page came
   * in place of the script, no callback would follow: the base class then ends the waiting itself
   * and `onScriptLoaded` tells that the service is missing.
   */
  protected override isCalledBack(): boolean {
    return Boolean(service());
  }

  override onScriptLoaded(): void {
    if (this.isScriptLoaded()) this.doInitializeMap();
    else this.tellMissing();
  }

  /** The map, which goes to a `center` that is given. */
  getMap(config: { center?: Position } = {}): ServiceMap {
    // A first call takes a spare map or makes one; later calls only move the center and keep the
    // zoom. A spare map still has the settings of its last user, so it gets the same options as a
    // new one.
    if (!this.map) {
      const options = { zoom: 8, mapTypeId: "roadmap", ...config };
      const spare = spareMaps.get(service())?.pop();
      this.sheet = spare?.sheet ?? node("div", "x-map-sheet", node("div"));
      document.getElementById(this.containerId ?? "")?.append(this.sheet);
      spare?.map.setOptions(options);
      this.map = spare?.map ?? new (service().Map)(this.sheet.firstElementChild as HTMLElement, options);
    } else if (config.center) this.map.setCenter(config.center);
    return this.map;
  }

  // Points

  override setPoints(pointsData: readonly PointData[], showExactPoint = false): void {
    this.draw(pointsData, {
      begin: (points) => {
        // Only a single point with known coordinates, or no point at all, gives a center now.
        // Several points are fitted in `end`, and a single address has no place yet.
        const [first] = points;
        const center = first ? first.point : emptyCenter;
        this.getMap(points.length > 1 || typeof center === "string" ? {} : { center: positionOf(center) });
        this.beginMarkers();
      },
      end: (points) => {
        const bounds = new (service().LatLngBounds)();
        for (const [index, pointData] of points.entries()) {
          const position = positionOf(pointData.point);
          // Numbers count the points that were found: if the second of three addresses is lost,
          // the third gets number 2.
          this.addMarker(pointData, position, this.markersWithNumbers ? index + 1 : undefined);
          bounds.extend(position);
        }
        // Bounds without a position can't be fitted, so the map goes to the empty center. With
        // `showExactPoint` it stays where `createBalloon` has put it for the device's point.
        if (points.length === 0) this.map?.setCenter(positionOf(emptyCenter));
        else if (!showExactPoint) this.map?.fitBounds(bounds);
      },
    });
  }

  /**
   * The old lists must be cleared from the map before new ones replace them, or their markers
   * could no longer be reached. The geocoder has to be there before the base class looks for
   * addresses, because `findPoint` never calls back without one.
   */
  private beginMarkers(): void {
    this.clearPoints();
    this.markers = [];
    this.balloons = [];
    this.geocoder = new (service().Geocoder)();
  }

  private addMarker(pointData: PointData, position: Position, hint?: number): void {
    const marker = this.createMarker(this.map, position, hint, pointData.isGeo);
    this.markers?.push(marker);
    this.createBalloon(pointData, marker);
  }

  /** With a number as its hint the marker is a pin of the service that draws these. */
  createMarker(map: ServiceMap | null, position: Position, hint?: number | string, isGeo = false): Marker {
    const color = isGeo ? pinColors.device : pinColors.record;
    // Number 3 for a record gives "3|ff7777|000000". Without a hint the query is built but not
    // used, and the service draws its usual marker, whatever the color.
    const query = new URLSearchParams({ chst: "d_map_pin_letter", chld: `${hint}|${color}|000000` });
    return new (service().Marker)({ map, position, ...(hint && { icon: `${mapAddresses.pins}chart?${query}` }) });
  }

  /**
   * Each marker has its own window. The button can be wired only at "domready", when the markup
   * has become elements; this may come again at a later opening. For the device's point the map
   * also moves close, which `setPoints` undoes by fitting the bounds unless `showExactPoint` is
   * set.
   */
  createBalloon(pointData: PointData, marker: Marker): Balloon<InfoWindow> {
    const content = new (service().InfoWindow)({ content: this.writeBalloon(pointData) });
    const balloon: Balloon<InfoWindow> = { content, button: null };
    content.addListener("domready", () => this.wireButton(balloon, pointData));
    marker.addListener("click", () => content.open(this.map, marker));
    this.balloons?.push(balloon);
    if (pointData.isGeo && typeof pointData.point !== "string") {
      this.map?.setCenter(positionOf(pointData.point));
      this.map?.setZoom(closeZoom);
    }
    return balloon;
  }

  /**
   * Calls back on failure too, since the base class counts the answers before it goes on. A point
   * that stays a text counts as not found.
   */
  override findPoint(pointData: PointData, callback: () => void, scope?: unknown): void {
    this.geocoder?.geocode({ address: pointData.point as string }, (results, status) => {
      const [found] = results ?? [];
      if (status === "OK" && found) {
        const { lat, lng } = at(found.geometry.location);
        pointData.point = [String(lat), String(lng)];
      }
      callback.call(scope);
    });
  }

  /**
   * Windows are closed before `destroyButtons`, which sets `balloons` to null. Without a map
   * nothing has been drawn, so there is nothing to do.
   */
  override clearPoints(): void {
    if (!this.map) return;
    for (const marker of this.markers ?? []) marker.setMap(null);
    this.markers = null;
    for (const { content } of this.balloons ?? []) content.close();
    this.destroyButtons();
  }

  // Route

  override showRoute(pointsData: readonly PointData[]): void {
    this.draw(pointsData, {
      begin: () => {
        this.getMap();
        this.clearRoute();
        this.beginMarkers();
      },
      end: (points, wanted) => {
        // Points A, B, C and D give origin A, destination D and the stops B and C between them.
        // With fewer than two points there is no destination, and neither a route nor a marker is
        // drawn.
        const [origin, ...others] = points.map(({ point }) => positionOf(point));
        const destination = others.pop();
        if (!destination) return;
        // Each point between is a stopover, so that the route gets one leg more than there are
        // such points. Their order is kept, as `drawRoute` matches legs to points by index.
        const request = {
          ...{ origin, destination, waypoints: others.map((location) => ({ location, stopover: true })) },
          ...{ optimizeWaypoints: false, provideRouteAlternatives: true, travelMode: "DRIVING" },
        };
        // Markers come with the route: with another status, none are added.
        const draw = (directions: Directions, status: string) => {
          if (status === "OK") this.drawRoute(directions, points);
        };
        new (service().DirectionsService)().route(request, wanted(draw));
      },
    });
  }

  /**
   * The service's own markers are suppressed, because `addMarker` puts numbered ones with balloons
   * in their place. They stand where the legs begin and end, not at the coordinates that were
   * asked for.
   */
  private drawRoute(directions: Directions, points: readonly PlacedPoint[]): void {
    this.route = new (service().DirectionsRenderer)({ suppressMarkers: true });
    this.route.setMap(this.map);
    this.route.setDirections(directions);
    const legs = directions.routes[0]?.legs ?? [];
    // Three legs give four positions: the start of each leg, then the end of the last. Indexes 0
    // to 2 take the point of the same index, and index 3, equal to the number of legs, takes the
    // last point.
    const ends = legs.map(({ start_location: start }) => start);
    const last = legs.at(-1)?.end_location;
    for (const [index, end] of (last ? [...ends, last] : ends).entries()) {
      const pointData = index === legs.length ? points.at(-1) : points[index];
      if (pointData) this.addMarker(pointData, at(end), index + 1);
    }
  }

  /**
   * The renderer must be taken off the map before it is forgotten, or its line would stay there.
   */
  clearRoute(): void {
    this.route?.setMap(null);
    this.route = null;
  }

  /** Leaves the map, with nothing on it, to the next one. */
  private leaveMap(): void {
    // `clearPoints` and `clearRoute` need `map` and the lists, so this runs before anything is set
    // to null. If nothing was ever drawn, there is no map to leave.
    const { map, sheet } = this;
    this.sheet = null;
    if (!map || !sheet) return;
    this.clearPoints();
    this.clearRoute();
    // Street pictures lie over the map and would otherwise greet the next user of it.
    map.getStreetView().setVisible(false);
    sheet.remove();
    const spare = spareMaps.get(service()) ?? [];
    spareMaps.set(service(), [...spare, { map, sheet }]);
  }

  /**
   * The map is handed on first, because the base class then sets `map` and `route` to null.
   */
  override destroy(): void {
    this.leaveMap();
    this.markers = null;
    this.geocoder = null;
    super.destroy();
  }
}

replaceable("Quovane", {
  /** The service calls this when it is ready. */
  onGoogleMapsScriptLoaded(): void {
    // Ends the waiting of all providers under this address, not just of the one that is
    // registered.
    const provider = root.GoogleMapProvider as GoogleMapsProvider | undefined;
    if (provider) endWaiting(provider.getScriptSrc());
  },
});
