/*
 * Shows accounts on a map, once as points and once as a route, each with a different provider. A
 * sample makes a store and a map and renders the map into a fresh node. Drawing is left to an
 * event, since the provider must be ready before points or a route can be put on it.
 */
import { ColumnTypes } from "../../../src/core/vocabulary/enums";
import { MapProviders } from "../../../src/core/vocabulary/pages";
import { defineModel } from "../../../src/data/models/modelFactory";
import { Connection } from "../../../src/device/facades/connection";
import { MapView } from "../../../src/rich/maps/mapView";
import type { Made } from "../../../src/screen/make";
import { node } from "../../../src/screen/nodes";
import { Store } from "../../../src/toolkit/records/store";
import type { Group, Sample } from "../gallery";

const Place = defineModel({
  name: "GalleryPlace",
  primaryDisplayColumnName: "Name",
  columns: [
    { name: "Id", columnType: ColumnTypes.guid },
    { name: "Name", columnType: ColumnTypes.string },
    { name: "Address", columnType: ColumnTypes.string },
    { name: "Latitude", columnType: ColumnTypes.decimal },
    { name: "Longitude", columnType: ColumnTypes.decimal },
  ],
});

/**
 * Only the second account has coordinates; the others can be placed by address alone. The names
 * contain & and <, which have to appear in a balloon as text, not as markup.
 */
const accounts = [
  { Id: "1", Name: "Nordwind Logistics", Address: "Kaiserstraße 14, Hamburg" },
  { Id: "2", Name: "Halden & Sons", Latitude: 52.5206, Longitude: 13.3862 },
  { Id: "3", Name: "Wagner <Möbel>", Address: "Domplatz 3, Köln" },
];

function sample(title: string, id: string, config: Made<MapView>, draw: (map: MapView) => void): Sample {
  return {
    title,
    // The replacement of isConnected stays in force after the sample, for everything that uses
    // Connection. It answers at once, within the call.
    show() {
      // Here is no device to be asked.
      Connection.isConnected = (callback, scope) => callback.call(scope, true);
      const place = node("div", "gallery-card gallery-map");
      const store = Store.create({ model: Place, data: accounts });
      // The sample's settings come last. Listeners given there would replace the whole object, and
      // with it the call that draws.
      const map = MapView.create({
        ...{ id, store, latitudeColumn: "Latitude", longitudeColumn: "Longitude", balloonColumns: ["Name"] },
        addressFunc: (record) => record.get("Address") as string,
        listeners: { providerinitialized: draw },
        ...config,
      });
      map.renderTo(place);
      return place;
    },
  };
}

export const group: Group = {
  title: "Maps",
  samples: [
    sample("Accounts", "accounts", { provider: MapProviders.Yandex }, (map) => map.updatePoints()),
    sample("A route", "route", { provider: MapProviders.Google }, (map) => map.showRoute()),
  ],
};
