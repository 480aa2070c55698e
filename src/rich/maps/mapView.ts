/*
 * Turns the records of a store into points and hands them to a provider, which draws them in the
 * view's element. Painting the view starts the provider's service; the store's "addrecords" and
 * "load" events renew the points. What the provider raises is passed on as events of the view or
 * to the handler of the balloon's button. The view owns its provider and the store that it makes
 * itself, but not a store that it is given.
 */
import { textOf } from "#controls/record/detailItems";
import { logger } from "#core/log/logger";
import { MapProviders } from "#core/vocabulary/pages";
import type { BaseModel } from "#data/models/baseModel";
import { BaseStore } from "#data/stores/baseStore";
import { Component } from "#screen/component";
import { option, options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import { createByName, find } from "#toolkit/classes/registry";
import { isEmpty } from "#toolkit/objects";
import type { Store } from "#toolkit/records/store";
import { encodeHtml } from "#toolkit/text/html";
import type { BalloonButtonConfig, BaseMapsProvider, PointData } from "./baseMapsProvider";

/**
 * Shows the records of a store on a map, which a provider draws. Raises "providerinitialized" (view) each time that the map
 * can be used, and "providererror" (view, exception).
 */
@published("Quovane.MapView", { type: "qvmaps" })
export class MapView extends options(Component, {
  baseCls: "x-map",
  width: "100%",
  height: "100%",
  modelName: null as string | null,
  /** True makes one for the records of the model. */
  store: option<Store | null, Store | boolean | null>(true),
  latitudeColumn: null as string | null,
  longitudeColumn: null as string | null,
  /** The address of a record without coordinates. */
  addressFunc: null as ((record: BaseModel) => string | null | undefined) | null,
  balloonColumns: [] as readonly string[],
  /** Makes markup of the values of these columns. */
  balloonTextFunc: null as ((values: unknown[]) => string) | null,
  markersWithNumbers: false,
  balloonButtonConfig: null as BalloonButtonConfig | null,
  /** Given by the name of its class. */
  provider: option<BaseMapsProvider | null, string | null>(MapProviders.Google),
}) {
  /**
   * Runs at each painting, not just the first: the provider then takes up a drawing that was put
   * off while the map couldn't be seen. It is read at that moment, so one that was exchanged
   * meanwhile is the one that starts.
   */
  override initialize(): void {
    super.initialize();
    this.on("painted", () => this.provider?.initializeMap());
  }

  /**
   * The provider finds its container by id, so the element needs one; an id that it already has is
   * kept. An unknown name is logged and gives the Google provider, while null gives it without a
   * log entry.
   */
  applyProvider(name: string | null): BaseMapsProvider {
    if (name && !find(name)) logger.error(`There is no class "${name}" to draw maps`);
    const { dom } = this.element;
    dom.id ||= this.instanceId;
    const known = name && find(name) ? name : MapProviders.Google;
    return createByName<BaseMapsProvider>(known, { containerId: dom.id });
  }

  updateProvider(provider: BaseMapsProvider, old?: BaseMapsProvider | null): void {
    old?.destroy();
    provider.on("initialized", () => this.fire("providerinitialized", this));
    provider.on("error", (exception) => this.fire("providererror", this, exception));
    provider.on("baloonbuttontap", (record) => {
      // Read at the tap, so that a handler which was set later counts.
      const { handler } = this.balloonButtonConfig ?? {};
      handler?.(record);
    });
  }

  // Records

  applyStore(given: Store | boolean | null): Store | null {
    // Only a store that is made here is destroyed with the view. False and null both mean no
    // store.
    if (given !== true) return given || null;
    const store = BaseStore.create({ model: this.modelName });
    this.own(() => store.destroy());
    return store;
  }

  /**
   * Only listens: a store that is already filled is drawn at its next event or by a call of
   * `updatePoints`.
   */
  updateStore(store: Store | null, old?: Store | null): void {
    for (const name of ["addrecords", "load"]) {
      old?.un(name, "onStoreChange", this);
      if (store instanceof BaseStore) store.on(name, "onStoreChange", this);
    }
  }

  onStoreChange(): void {
    const { markersWithNumbers, balloonButtonConfig } = this;
    // Must come before the points, since the provider reads its own copies of these settings while
    // it draws.
    this.provider?.setConfig({ markersWithNumbers, balloonButtonConfig });
    this.updatePoints();
  }

  /**
   * Records without a place are left out, also those whose address is an empty text.
   */
  getPointsData(store: Store): PointData[] {
    return (store.getRange() as BaseModel[]).flatMap((record) => {
      const point = this.findPlace(record);
      return point ? { point, balloon: this.writeBalloon(record), record } : [];
    });
  }

  private findPlace(record: BaseModel): PointData["point"] | null | undefined {
    // Both coordinates are needed: a record with a latitude alone goes by its address, if there is
    // an `addressFunc`.
    const [latitude, longitude] = [this.latitudeColumn, this.longitudeColumn].map((column) => record.get(column));
    if (!isEmpty(latitude) && !isEmpty(longitude)) return [latitude as number, longitude as number];
    return this.addressFunc?.(record);
  }

  /**
   * The function's result is used as markup just as it is, so it has to encode values itself.
   * Otherwise texts are encoded and joined: "A&B" and "Main St" give "A&amp;B, Main St". A column
   * without text still leaves its comma.
   */
  private writeBalloon(record: BaseModel): string {
    const { balloonColumns, balloonTextFunc } = this;
    if (balloonTextFunc) return balloonTextFunc(balloonColumns.map((column) => record.get(column)));
    return balloonColumns.map((column) => encodeHtml(textOf(record, column) ?? "")).join(", ");
  }

  // What the provider does

  updatePoints(): void {
    this.provider?.setPoints(this.readPoints());
  }

  showRoute(): void {
    this.provider?.showRoute(this.readPoints());
  }

  showCurrentPosition(): void {
    this.provider?.showCurrentPosition(this.readPoints());
  }

  /**
   * Makes new points at each call, which matters because the provider overwrites an address in
   * `point` with the place it finds. No store gives an empty list.
   */
  private readPoints(): PointData[] {
    return this.store ? this.getPointsData(this.store) : [];
  }

  /**
   * The provider isn't registered through `own`, as the store is, so it has to be destroyed here.
   */
  override destroy(): void {
    this.provider?.destroy();
    super.destroy();
  }
}
