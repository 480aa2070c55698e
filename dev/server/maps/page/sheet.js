/// <reference types="leaflet" />
// What both services draw on: coasts, borders and the names of the company's towns, to be moved and pinched.

const mapServer = new URL(mapPage.home, /** @type {HTMLScriptElement} */ (document.currentScript).src).href;

/** @param {string} path @param {Record<string, string>} query @returns {Promise<any>} */
async function askMapServer(path, query) {
  const answer = await fetch(`${mapServer}${path}?${new URLSearchParams(query)}`);
  if (!answer.ok) throw new Error(`The map service answers ${answer.status}`);
  return answer.json();
}

const mapLines = mapPage.world.arcs.map((arc) => {
  const { scale, translate } = mapPage.world.transform;
  let [x, y] = [0, 0];
  return arc.map(([dx, dy]) => {
    [x, y] = [x + dx, y + dy];
    return /** @type {MapPlace} */ ([y * scale[1] + translate[1], x * scale[0] + translate[0]]);
  });
});
/** A negative number stands for a line that is followed backwards. @param {number} index */
const followLine = (index) => (index < 0 ? mapLines[~index]?.slice().reverse() : mapLines[index]) ?? [];
const mapLand = mapPage.world.objects.land.geometries[0].arcs.map((rings) =>
  rings.map((ring) => ring.flatMap(followLine)),
);

document.head.append(Object.assign(document.createElement("style"), { textContent: mapPage.styles }));

// A map that is closed has nothing left to draw on, though a picture of it may still be due.
const mapDrawing = /** @type {{ _redraw(): void, _ctx?: object }} */ (/** @type {unknown} */ (L.Canvas.prototype));
const { _redraw: drawMap } = mapDrawing;
mapDrawing._redraw = function () {
  if (this._ctx) drawMap.call(this);
};

/** @param {HTMLElement} element @param {MapPlace | undefined} center @param {number} zoom */
function makeSheet(element, center, zoom) {
  const sheet = L.map(element, {
    ...{ center: center ?? [30, 0], zoom: center ? zoom : 1, minZoom: 1, maxZoom: 13 },
    ...{ preferCanvas: true, zoomControl: false, attributionControl: false },
  });
  L.polygon(mapLand, { stroke: false, fillColor: "#f5f2ea", fillOpacity: 1, interactive: false }).addTo(sheet);
  L.polyline(mapLines, { color: "#b4bfc6", weight: 1, interactive: false }).addTo(sheet);
  const names = mapPage.towns.map(({ name, latitude, longitude }) => {
    const icon = L.divIcon({ className: "map-town", iconSize: [0, 0] });
    const town = L.marker([latitude, longitude], { icon, interactive: false, keyboard: false }).addTo(sheet);
    const label = Object.assign(document.createElement("span"), { textContent: name });
    town.getElement()?.append(label);
    return label;
  });
  sheet.on("zoomend", () => showNames(names));
  showNames(names);
  const size = new ResizeObserver(() => sheet.invalidateSize());
  size.observe(element);
  sheet.on("unload", () => size.disconnect());
  return sheet;
}

/** Of names that would lie over each other only the first is seen. @param {HTMLElement[]} names */
function showNames(names) {
  /** @type {DOMRect[]} */
  const taken = [];
  for (const name of names) {
    name.style.visibility = "";
    const box = name.getBoundingClientRect();
    const isCovered = taken.some(
      ({ left, right, top, bottom }) => box.right > left && box.left < right && box.bottom > top && box.top < bottom,
    );
    if (isCovered) name.style.visibility = "hidden";
    else taken.push(box);
  }
}

/** The address of a pin with a letter or number. @param {string | number} label @param {string} color */
const pinAddress = (label, color) =>
  `${mapServer}chart?${new URLSearchParams({ chst: "d_map_pin_letter", chld: `${label}|${color}|000000` })}`;

/** @param {string} address @param {string} alt */
const makePin = (address, alt) =>
  L.marker([0, 0], {
    alt,
    icon: L.icon({ iconUrl: address, iconSize: [26, 38], iconAnchor: [13, 38], popupAnchor: [0, -34] }),
  });

const makeBalloon = () => L.popup({ maxWidth: 260, minWidth: 120, closeButton: false });
/** @param {readonly MapPlace[]} way */
const makeWay = (way) => L.polyline([...way], { color: "#3a6bd6", weight: 5, opacity: 0.75, interactive: false });
