import { messageBox } from "#controls/messages/messageBox";
import { handleInternetAvailability } from "#core/addresses/connectivity";
import { Exception } from "#core/failures/exception";
import { text } from "#core/texts/texts";
import type { BaseModel } from "#data/models/baseModel";
import { Connection } from "#device/facades/connection";
import { geolocation } from "#device/facades/geolocation";
import { isLeaving } from "#screen/animations";
import { ScreenElement } from "#screen/element";
import { node } from "#screen/nodes";
import { ScriptLoader } from "#structure/loading/scriptLoader";
import { options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import { environment } from "#toolkit/environment";
import { Evented } from "#toolkit/events";
import { Turns } from "#toolkit/turns";

/** Latitude and longitude. */
export type Place = readonly [latitude: number | string, longitude: number | string];

/** What a map shows at one point. */
export interface PointData {
  /** A text is an address, whose place the service knows. */
  point: Place | string;
  /** Markup. */
  readonly balloon: string;
  readonly record?: BaseModel;
  /** It is where the device is. */
  readonly isGeo?: boolean;
}

export type PlacedPoint = PointData & { readonly point: Place };
export const isPlaced = (pointData: PointData | undefined): pointData is PlacedPoint =>
  pointData !== undefined && typeof pointData.point !== "string";

export interface BalloonButtonConfig {
  caption?: string;
  handler?: (record: BaseModel) => void;
}

/** One of the service's balloons; its button is there once it was opened. */
export interface Balloon<T = unknown> {
  readonly content: T;
  button: ScreenElement | null;
}

/** How a provider draws points. */
interface Drawing {
  /** Makes room for them; some may still be addresses. */
  begin(points: readonly PointData[]): void;
  /** Draws them. What the service answers meanwhile goes through `wanted`. */
  end(points: readonly PlacedPoint[], wanted: Wanted): void;
}

/** Makes a callback that runs once the map is seen, and only for the last drawing that was asked for. */
type Wanted = <A extends unknown[]>(callback: (...answer: A) => void) => (...answer: A) => void;

/** Providers whose service is on its way, by the address of its script. */
const waiting = new Map<string, Set<BaseMapsProvider>>();

/** The script has come, or won't: tells all that wait for it. */
export function endWaiting(address: string): void {
  const providers = waiting.get(address) ?? [];
  waiting.delete(address);
  for (const provider of providers) if (!provider.isDestroyed) provider.onScriptLoaded();
}

/**
 * Draws points on the map of an outside service, into the element that is named. Raises "initialized" (provider) when the
 * service is there, "error" (exception), and "baloonbuttontap" (record), which scripts know by this spelling.
 */
@published("Quovane.BaseMapsProvider")
export class BaseMapsProvider extends options(Evented, {
  containerId: null as string | null,
  /** The address of the service's script. */
  scriptSrc: "",
  markersWithNumbers: false,
  balloonButtonConfig: null as BalloonButtonConfig | null,
}) {
  /** The service's map, made when something is first drawn. */
  map: unknown = null;
  route: unknown = null;
  balloons: Balloon[] | null = null;
  currentLocationPoint: PointData | null = null;
  /** What is shown, the place of the device first. */
  pointsData: PointData[] = [];
  /** Those that the service didn't find for the present drawing; a script's own `findPoint` may add to them. */
  notFoundAddresses: string[] = [];
  /** The places of the addresses that it has found. */
  private readonly places = new Map<string, Place>();
  /** Who waits for those that it is asked for. */
  private readonly lookups = new Map<string, (() => void)[]>();
  /** Addresses of which the user knows that they weren't found. */
  private readonly told = new Set<string>();
  private readonly drawings = new Turns(this);
  private readonly positions = new Turns(this);
  /** The last drawing, while the map can't be seen. */
  private postponed: (() => void) | null = null;

  // The service

  getScriptSrc(): string {
    return this.readOption("scriptSrc") as string;
  }

  initializeMap(): void {
    if (this.isScriptLoaded()) this.onScriptLoaded();
    else this.loadScript();
  }

  isScriptLoaded(): boolean {
    return false;
  }

  /** One script serves all maps that wait for it. */
  loadScript(): void {
    const address = this.getScriptSrc();
    const others = waiting.get(address);
    if (others) {
      others.add(this);
      return;
    }
    waiting.set(address, new Set([this]));
    const success = () => {
      if (!this.isCalledBack()) endWaiting(address);
    };
    // A proxy's page in place of the script is no fault of ours: who waits finds that the service is missing.
    ScriptLoader.load({ scripts: [address], unordered: true, ran: () => {}, success });
  }

  /** Whether the service, whose script has come, says itself when it is ready. */
  protected isCalledBack(): boolean {
    return false;
  }

  onScriptLoaded(): void {
    this.doInitializeMap();
  }

  doInitializeMap(): void {
    this.postponed?.();
    this.fire("initialized", this);
  }

  protected tellMissing(): void {
    this.fire("error", Exception.create({ message: text("Sys.Maps.NotFound") }));
  }

  // Points

  /** Places points: all are to be seen, unless `showExactPoint` has the map stay with one of them. */
  setPoints(_pointsData: readonly PointData[], _showExactPoint?: boolean): void {}

  showRoute(_pointsData: readonly PointData[]): void {}

  /** Takes markers and balloons off the map. */
  clearPoints(): void {}

  /** Draws points once their places are known. */
  protected draw(pointsData: readonly PointData[], { begin, end }: Drawing): void {
    const turn = this.drawings.begin();
    const wanted: Wanted = (callback) => turn.only((...answer) => this.whenSeen(() => callback(...answer)));
    const start = () => {
      const points = this.processPoints(pointsData);
      const all = [...points];
      this.notFoundAddresses = [];
      begin(points);
      const finish = (found: PlacedPoint[]) => {
        const lost = all.flatMap(({ point }) => (typeof point === "string" ? point : []));
        this.notFoundAddresses = [...new Set([...lost, ...this.notFoundAddresses])];
        this.pointsData = found;
        end(found, wanted);
        this.tellNotFound();
      };
      this.findAllPoints(points, wanted(finish));
    };
    const ask = () =>
      Connection.isConnected(
        turn.only((isConnected) => {
          if (!this.isSeen()) this.whenSeen(ask);
          else if (isConnected) start();
          else handleInternetAvailability(false);
        }),
      );
    this.whenSeen(ask);
  }

  /** A map has no size while another page lies over its own, and none at all before its service is there. */
  private whenSeen(work: () => void): void {
    this.postponed = null;
    if (this.isReady() && this.isSeen()) {
      work();
      return;
    }
    const again = () => this.whenSeen(work);
    this.postponed = again;
    // Who turns round before the page has slid out sees it again without its being painted anew.
    if (this.isLeft()) environment.requestFrame(() => this.postponed === again && again());
  }

  /** Whether the service can draw; one whose script has come may still be bringing further ones. */
  protected isReady(): boolean {
    return this.isScriptLoaded();
  }

  private isSeen(): boolean {
    return this.getContainer()?.checkVisibility() !== false && !this.isLeft();
  }

  /** Whether its page is still sliding out. */
  private isLeft(): boolean {
    const container = this.getContainer();
    return container !== null && isLeaving(container);
  }

  private getContainer(): HTMLElement | null {
    return document.getElementById(this.containerId ?? "");
  }

  /** Notes what is to be shown, and where the device is if that was asked for. */
  processPoints(points: readonly PointData[]): PointData[] {
    const { currentLocationPoint: here } = this;
    this.pointsData = [...(here ? [here] : []), ...points.filter(({ isGeo }) => !isGeo)];
    return this.pointsData;
  }

  /** Finds the places of addresses, and answers the points that have one. */
  findAllPoints(pointsData: readonly PointData[], callback: (found: PlacedPoint[]) => void): void {
    let awaited = 1;
    const end = () => {
      if (--awaited === 0) callback(pointsData.filter(isPlaced));
    };
    // Who doesn't find an address may take it off the list.
    for (const pointData of [...pointsData]) {
      if (isPlaced(pointData)) continue;
      awaited++;
      this.lookUp(pointData, end);
    }
    end();
  }

  /** Asks the service once for each address, until it finds it. */
  private lookUp(pointData: PointData, callback: () => void): void {
    const address = pointData.point as string;
    const end = () => {
      pointData.point = this.places.get(address) ?? address;
      callback();
    };
    const others = this.lookups.get(address);
    if (this.places.has(address)) end();
    else if (others) others.push(end);
    else {
      const waiting = [end];
      this.lookups.set(address, waiting);
      this.findPoint(pointData, () => {
        this.lookups.delete(address);
        if (isPlaced(pointData)) this.places.set(address, pointData.point);
        for (const each of waiting) each();
      });
    }
  }

  /** Asks the service for an address, and puts its place into the point if there is one. */
  findPoint(_pointData: PointData, _callback: () => void, _scope?: unknown): void {}

  /** All in one message, unless there is none that the user doesn't know of. */
  private tellNotFound(): void {
    const { notFoundAddresses: addresses, told } = this;
    if (addresses.every((address) => told.has(address))) return;
    for (const address of addresses) told.add(address);
    messageBox.showMessage(text("Sys.Maps.NotFoundAddresses") + addresses.join(", "));
  }

  /** Adds the place of the device and goes there. */
  showCurrentPosition(pointsData: readonly PointData[]): void {
    const turn = this.positions.begin();
    const find = () => {
      this.processPoints(pointsData);
      geolocation.getCurrentCoordinates({
        success: turn.only((latitude, longitude) => {
          turn.end();
          if (!latitude || !longitude) return;
          const balloon = text("Sys.Maps.CurrentLocation");
          this.currentLocationPoint = { balloon, point: [latitude, longitude], isGeo: true };
          this.clearPoints();
          this.setPoints(this.pointsData, true);
        }),
        failure: turn.only((exception) => {
          turn.end();
          if (this.isSeen()) messageBox.showException(exception);
        }),
      });
    };
    Connection.isConnected(
      turn.only((isConnected) => {
        if (isConnected) find();
        else if (this.isSeen()) handleInternetAvailability(false);
      }),
    );
  }

  // Balloons

  /** The markup of a balloon: its text and, where a record has one, its button. */
  protected writeBalloon({ balloon, record }: PointData): string {
    const { balloonButtonConfig: config } = this;
    if (!record || !config) return balloon;
    const button = node("button", "x-mapbutton", config.caption ?? "");
    button.id = buttonId(record);
    return `${balloon}<br>${button.outerHTML}`;
  }

  /** To be called when a balloon has opened: the service makes its elements then, maybe each time anew. */
  protected wireButton(balloon: Balloon, { record }: PointData): void {
    const dom = record && this.getContainer()?.querySelector<HTMLElement>(`#${CSS.escape(buttonId(record))}`);
    if (!dom || dom === balloon.button?.dom) return;
    balloon.button?.destroy();
    balloon.button = ScreenElement.of(dom).on("tap", () => this.fire("baloonbuttontap", record));
  }

  protected destroyButtons(): void {
    for (const { button } of this.balloons ?? []) button?.destroy();
    this.balloons = null;
  }

  override destroy(): void {
    this.map = null;
    this.route = null;
    this.postponed = null;
    this.destroyButtons();
    super.destroy();
  }
}

const buttonId = (record: BaseModel) => `MapMarkerButton${record.getId()}`;
