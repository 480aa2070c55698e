/*
 * Tests the map view in a browser, from the records in its store to pins, balloons, routes and
 * messages, for the most part with both providers in turn. The setup leaves `makeMap` and `read`
 * on the page, which create a map and feed its store, and lets messages and events end up in one
 * array, `told`. Reading that array empties it, so each expectation covers what was told since the
 * reading before. `hold` keeps the address service waiting, which lets a test change a map while
 * its searches are still open.
 */
import type { Page } from "playwright-core";
import { describe, expect, test } from "vitest";
import { openGalleryEach } from "./phone";

let page: Page;
openGalleryEach("empty", async (opened) => {
  page = opened;
  // Handlers set with `page.route` stay until they are removed; one from an earlier test could
  // otherwise still hold or abort requests.
  await page.unrouteAll();
  // Messages are recorded instead of shown, and the connection counts as present. `read` numbers
  // the places from 0, so the third one has the Id "2" and the name "Place 2". A place has either
  // coordinates or an address, and "load" is fired by hand after the data is set.
  await run(`told = [];
    Quovane.Connection.isConnected = (callback) => callback(true);
    Quovane.MessageBox.showMessage = (message) => told.push(message);
    makeMap = (name, config) => {
      const map = new Quovane.MapView({
        id: "tried", height: 300, provider: Quovane.MapProviders[name], modelName: "GalleryPlace",
        latitudeColumn: "Latitude", longitudeColumn: "Longitude", balloonColumns: ["Name"],
        addressFunc: (record) => record.get("Address"),
        ...config,
      });
      map.on("providerinitialized", (view) => told.push(view.id + " is ready"));
      map.on("providererror", (view, exception) => told.push(view.id + ": " + exception.getMessage()));
      document.querySelector(".gallery-heading").after(map.element.dom);
      return map;
    };
    /** The map's store has read places: each is an address, or coordinates. */
    read = (map, ...places) => {
      const store = map.getStore();
      store.setData(places.map((place, index) => {
        const [Latitude, Longitude] = Array.isArray(place) ? place : [];
        return { Id: String(index), Name: "Place " + index, Latitude, Longitude, Address: Array.isArray(place) ? null : place };
      }));
      store.fire("load", store, store.getRange(), true);
    };`);
});

/**
 * The script becomes the body of an async function, so it may use `await` and `return`, and its
 * `const` and `let` end with it. Names assigned without a declaration, such as `map` or `maps`,
 * become globals and can be used by the next script.
 */
const run = (script: string): Promise<any> => page.evaluate(`(async () => { ${script} })()`);
const told = () => run("return told.splice(0);");
const pins = (id = "tried") => page.locator(`#${id} .leaflet-marker-icon[alt^=Pin]`);
/** Waits until so many are seen. */
const countPins = (count: number, id = "tried") =>
  page.waitForFunction(([id, count]) => document.querySelectorAll(`#${id} [alt^=Pin]`).length === count, [id, count]);
/** Waits until so much was told; answers it in the order of the alphabet. */
async function hear(count: number): Promise<string[]> {
  // The count is a minimum. Whatever else has been told by then is returned too, so a surplus
  // message makes the comparison fail.
  await page.waitForFunction(`told.length >= ${count}`);
  return (await told()).sort();
}

/** Notes which addresses a service is asked for; the answers come when they are let go. */
async function hold(): Promise<{ asked: string[]; release: () => void }> {
  const asked: string[] = [];
  let release = () => {};
  const released = new Promise<void>((done) => {
    // A promise runs its function at once, so `release` is already the real one when `hold`
    // returns it. Once released, the promise stays resolved and later requests pass without
    // waiting.
    release = done;
  });
  // The address is noted before the wait, which makes a search visible in `asked` while its answer
  // is still held back.
  await page.route("**/server/maps/places*", async (route) => {
    asked.push(new URL(route.request().url()).searchParams.get("address") ?? "");
    await released;
    await route.continue();
  });
  return { asked, release };
}

test("records become points with a place, or else an address, and their values stay text", async () => {
  const points = await run(`const map = new Quovane.MapView({
      modelName: "GalleryPlace", latitudeColumn: "Latitude", longitudeColumn: "Longitude",
      balloonColumns: ["Name", "Address"], addressFunc: (record) => record.get("Address"),
    });
    map.getStore().setData([
      { Id: "1", Name: "<b>A</b> & B", Latitude: 0, Longitude: 0 },
      { Id: "2", Name: "C", Latitude: 5, Address: "'Here'" },
      { Id: "3", Name: "D" },
    ]);
    const read = () => map.getPointsData(map.getStore()).map(({ point, balloon, record }) => [record.getId(), point, balloon]);
    const points = read();
    map.setBalloonTextFunc(([name]) => "<i>" + name.length + "</i>");
    return [...points, ...read()];`);
  // Latitude 0 and longitude 0 are a valid place. The second record lacks a longitude and falls
  // back to its address; the third has neither and yields no point. Without a function the values
  // are escaped and joined, an absent address leaving the trailing comma. A balloon function gets
  // the raw name, 12 characters for the first record, and its markup is kept as it is.
  expect(points).toEqual([
    ["1", [0, 0], "&lt;b&gt;A&lt;/b&gt; &amp; B, "],
    ["2", "'Here'", "C, &#39;Here&#39;"],
    ["1", [0, 0], "<i>12</i>"],
    ["2", "'Here'", "<i>1</i>"],
  ]);
});

// The search function removes a lost entry from `pointsData` before it calls back. In the case "at
// once" the list thus shrinks while the search is still being started, so a position remembered
// across the call would no longer fit. `end` is an arrow function and keeps `this` also when a
// timer calls it.
test.each(["at once", "later"])("a script's own search may take lost addresses off the list, %s", async (when) => {
  await run(`map = makeMap("Google");
    map.getProvider().findPoint = function (pointData, callback, scope) {
      const end = () => {
        if (pointData.point.startsWith("lost")) {
          this.notFoundAddresses.push(pointData.point);
          this.pointsData.splice(this.pointsData.indexOf(pointData), 1);
        } else pointData.point = [50, 10];
        callback.call(scope);
      };
      ${when === "later" ? "setTimeout(end)" : "end()"};
    };
    read(map, "lost 1", "found", "lost 2", "found, too");`);
  await countPins(2);
  // Sorting puts capitals before small letters, so this order says nothing about which was told
  // first. Both lost addresses share one message.
  expect(await hear(2)).toEqual([
    "Unable to get coordinates by the following addresses: lost 1, lost 2",
    "tried is ready",
  ]);
});

test("a map that was closed is the next one's, with nothing on it; two that are open have one each", async () => {
  await run(`first = makeMap("Google", { markersWithNumbers: true });
    read(first, [53, 10], [50, 10]);
    first.showRoute();`);
  await countPins(2);
  await pins().first().dispatchEvent("click");
  await page.locator("#tried").getByText("Place 0").waitFor();
  // The inner map has to be noted before the view is destroyed, to recognise it later. Of the two
  // new views the first takes it over and the second gets another.
  await run(`used = first.getProvider().map;
    first.destroy();
    maps = ["one", "two"].map((id) => makeMap("Google", { id }));
    for (const map of maps) read(map, [51, 9]);`);
  // One place was read into each, so exactly one pin also means that the two pins of the destroyed
  // map are gone.
  for (const id of ["one", "two"]) await countPins(1, id);
  expect(await run("return maps.map((map) => map.getProvider().map === used);")).toEqual([true, false]);
  // A balloon fades away.
  await expect.poll(() => page.getByText("Place 0").count()).toBe(0);
  // Leaflet draws lines as paths; the route of the destroyed map must not remain on the inner map
  // that was taken over.
  await expect.poll(() => page.locator("#one path.leaflet-interactive").count()).toBe(0);
});

describe.each(["Google", "Yandex"])("a map of %s", (name) => {
  test("shows the records read last, and asks for each address until it is found", async () => {
    const { asked, release } = await hold();
    // Four places, but just two different addresses: the repeated one is asked for once, and
    // coordinates need no search.
    await run(`map = makeMap("${name}", { markersWithNumbers: true });
      read(map, "A 1, Berlin", "nowhere", "A 1, Berlin", [50, 10]);`);
    // A map is ready as soon as its service is, even while all its searches are unanswered.
    expect(await hear(1)).toEqual(["tried is ready"]);
    await expect.poll(() => asked).toEqual(["A 1, Berlin", "nowhere"]);
    // What is read meanwhile counts.
    await run(`read(map, "nowhere", "B 2, Hamburg", [50, 10]);`);
    release();
    // The pins are Hamburg and the coordinates. Berlin was found as well, but is no longer among
    // the records read last.
    await countPins(2);
    expect(await told()).toEqual(["Unable to get coordinates by the following addresses: nowhere"]);
    // Emptied in place, because the route handler goes on adding to this same array.
    asked.length = 0;
    await run(`read(map, "B 2, Hamburg", "A 1, Berlin", "nowhere", [50, 10]);`);
    await countPins(3);
    // Berlin and Hamburg are remembered from before, so only the address that wasn't found is
    // asked for again. It is not reported a second time.
    expect([asked, await told()]).toEqual([["nowhere"], []]);
    await run("read(map);");
    await countPins(0);
  });

  test("has a button in each balloon, also when that opens again", async () => {
    await run(`map = makeMap("${name}", {
        balloonButtonConfig: { caption: "<Open>", handler: (record) => told.push(record.getId()) },
      });
      read(map, [53, 10], [50, 10]);`);
    await hear(1);
    // The third round opens the first balloon again, after another one has been open in between.
    for (const place of [0, 1, 0]) {
      // The event goes straight to the pin, so it arrives even if a balloon lies over it.
      await pins().nth(place).dispatchEvent("click");
      await page.locator(`#tried #MapMarkerButton${place}`).getByText("<Open>").tap();
      expect((await hear(1)).at(-1)).toBe(String(place));
    }
  });

  test("leads through the records, whose addresses it looks up first", async () => {
    // Released at once, as this test needs the list of addresses and no delay.
    const { asked } = await hold().then((held) => {
      held.release();
      return held;
    });
    await run(`map = makeMap("${name}");
      read(map, "A 1, Berlin", "nowhere", [50, 10]);
      map.showRoute();`);
    await countPins(2);
    // Pins are numbered by the points that were found: the address without a result leaves no gap,
    // and the third record has "Pin 2". Its balloon still says "Place 2", after its index among
    // the records.
    expect(await pins().evaluateAll((all) => all.map((pin) => (pin as HTMLImageElement).alt))).toEqual([
      "Pin 1",
      "Pin 2",
    ]);
    expect(asked).toEqual(["A 1, Berlin", "nowhere"]);
    await pins().last().dispatchEvent("click");
    await page.locator("#tried").getByText("Place 2").waitFor();
    const isDrawn = () => run("return Boolean(map.getProvider().route);");
    expect(await isDrawn()).toBe(true);
    await run("map.getProvider().clearRoute();");
    expect(await isDrawn()).toBe(false);
  });

  test("goes to where the device is, which stays the first of its points", async () => {
    // Each request for the position gives a latitude one higher, 48 and then 49, which tells a
    // renewed position from the old one.
    await run(`let latitude = 48;
      Quovane.Geolocation.getCurrentCoordinates = ({ success }) => success(latitude++, 11);
      map = makeMap("${name}");
      read(map, [53, 10], [50, 10]);`);
    await countPins(2);
    await run("map.showCurrentPosition();");
    await countPins(3);
    const [pin, all] = await Promise.all([pins().first().boundingBox(), page.locator("#tried").boundingBox()]);
    // With a precision of -1 the difference may be almost 5 pixels: the pin of the device lies in
    // the middle of the map's width.
    expect(pin && all && pin.x + pin.width / 2 - all.x - all.width / 2).toBeCloseTo(0, -1);
    await run("map.showCurrentPosition();");
    const points = () => run("return map.getProvider().pointsData.map(({ point, balloon }) => [...point, balloon]);");
    // The second position has replaced the first at the head of the list; otherwise there would be
    // four points.
    expect(await points()).toEqual([
      [49, 11, "Current location"],
      [53, 10, "Place 0"],
      [50, 10, "Place 1"],
    ]);
    await run("read(map, [51, 9]);");
    // One record was read, and the current location remains in front of it.
    expect((await points()).length).toBe(2);
  });

  test("is told missing when its service doesn't come, and comes for all maps when it does", async () => {
    const scripts: string[] = [];
    let answer: string | null = null;
    await page.route(/server\/(2\.1|maps\/api)/, async (route) => {
      scripts.push(route.request().url());
      // `answer` is looked at anew for each request: null cuts it off, the text of a page is
      // served in place of the script, and otherwise the request goes through.
      if (answer === null) await route.abort();
      else if (answer) await route.fulfill({ contentType: "text/html", body: answer });
      else await route.continue();
    });
    await run(`delete window.google;
      delete window.ymaps;
      maps = ["one", "two"].map((id) => makeMap("${name}", { id }));`);
    const missing = ["one: Unable to load the map", "two: Unable to load the map"];
    expect(await hear(2)).toEqual(missing);
    // A network that wants a sign-in of its own answers with a page.
    answer = "<!doctype html><title>Sign in</title>";
    await run("for (const map of maps) map.getProvider().initializeMap();");
    expect(await hear(2)).toEqual(missing);
    answer = "";
    // The records are read before the service is there; the map has to keep them and show the pin
    // once it is ready.
    await run(`read(maps[0], [50, 10]);
      for (const map of maps) map.getProvider().initializeMap();`);
    expect(await hear(2)).toEqual(["one is ready", "two is ready"]);
    await countPins(1, "one");
    // Three rounds with two maps each make three requests, not six: maps that wait at the same
    // time share one.
    expect(scripts.length).toBe(3);
  });

  test("that was closed hears of nothing any more, and one that isn't seen or is on its way out waits", async () => {
    const { asked, release } = await hold();
    await run(`map = makeMap("${name}");
      read(map, "A 1, Berlin", "nowhere");
      left = makeMap("${name}", { id: "left" });
      read(left, "B 2, Hamburg", "lost");
      other = makeMap("${name}", { id: "other" });
      read(other, "gone");`);
    expect(await hear(3)).toEqual(["left is ready", "other is ready", "tried is ready"]);
    // Two addresses each for the first two maps and one for the third.
    await expect.poll(() => asked.length).toBe(5);
    // The long duration keeps the second map in the middle of its hiding while the answers arrive.
    await run(`map.hide();
      left.hide({ duration: 60_000 });
      other.destroy();`);
    release();
    await page.waitForFunction("map.getProvider().postponed && left.getProvider().postponed");
    // The answers have come, yet no pin is set and no message appears, for the destroyed map as
    // little as for the two that wait.
    expect([await pins().count(), await pins("left").count(), await told()]).toEqual([0, 0, []]);
    const lost = (address: string) => `Unable to get coordinates by the following addresses: ${address}`;
    await run("left.show();");
    expect([await hear(1), await pins("left").count()]).toEqual([[lost("lost")], 1]);
    await run("map.show();");
    // The map that was fully hidden reports itself ready once more when it is shown; the one that
    // was on its way out tells only its lost address.
    expect([await hear(2), await pins().count()]).toEqual([[lost("nowhere"), "tried is ready"], 1]);
  });
});
