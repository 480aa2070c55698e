/*
 * Walks through the account map on a phone and on a tablet: while the map's service is slow,
 * without a connection, and with one. The pins are the measure throughout; they are counted from
 * what the page shows, so the test needs no fixed number of accounts. Each step starts from the
 * state the one before has left, so their order matters.
 */
import { afterEach, expect, test } from "vitest";
import { Phone } from "./phone";
import { openSignedIn } from "./signedIn";
import { button, choose, control, rest } from "./user";

let phone: Phone;
afterEach(() => phone.close());

test.each([
  { size: "phone", mode: "offline" },
  { size: "tablet", mode: "online" },
] as const)(
  "on a $size that works $mode, accounts are seen on the map, and a way through those of a town once there is a connection",
  async ({ size, mode }) => {
    phone = new Phone({ size });
    const page = await openSignedIn(phone, mode);
    const pins = page.locator(".x-map .leaflet-marker-icon[alt^=Pin]");
    const visible = (selector: string) => page.locator(selector).filter({ visible: true });
    const close = () => page.getByRole("button", { name: /^ok$/i }).tap();

    // The map's service keeps nobody from going on.
    await control(page, "rule", { match: { path: "maps/api/js" }, do: { hold: "map" } });
    await choose(page, "AccountMap");
    await page.locator(".x-label").getByText("Loading...").waitFor();
    await choose(page, "SalesDashboard");
    await page.locator(".x-grid-layout canvas").first().waitFor();
    // Released only when the other page stands, which shows that the waiting map didn't hold it
    // up.
    await control(page, "release", { name: "map" });

    await phone.control("connection", "none");
    await choose(page, "AccountMap");
    await page.getByText("the Internet connection").waitFor();
    // Offline the lack of a connection is a message to be closed, and the pins then come by
    // themselves; online the page offers another try.
    if (mode === "offline") await close();
    await phone.control("connection", "wifi");
    if (mode === "online") await button(page, "Try again").tap();
    await pins.first().waitFor();

    const accounts = await pins.count();
    await button(page, "Current location").tap();
    // The user's own place is one more pin beside those of the accounts.
    await expect.poll(() => pins.count()).toBe(accounts + 1);
    const chooseTown = async () => {
      await visible("[data-item-marker=RouteTown]").tap();
      await page.getByRole("dialog").getByText("Bristol", { exact: true }).tap();
    };
    await chooseTown();
    const second = page.locator(".x-map [alt='Pin 2']");
    await second.waitFor();
    // The phone is elsewhere, and no way leads there.
    expect(await page.locator(".x-map [src*='8ecb60']").count()).toBe(0);
    const stops = await pins.count();
    // Whoever has looked where they are is led back to the same town.
    await button(page, "Current location").tap();
    await expect.poll(() => pins.count()).toBe(stops + 1);
    await chooseTown();
    // Choosing the town again takes the pin of the current location away: with 3 stops the count
    // goes from 4 back to 3.
    await expect.poll(() => pins.count()).toBe(stops);

    await second.tap();
    await button(page, "Show the account").tap();
    await visible("[data-item-marker=edit]").tap();
    await visible("[id$=Edit_City_Column]").tap();
    await page.getByRole("dialog").getByText("Cardiff", { exact: true }).tap();
    await rest(page);
    await visible("[data-item-marker=save]").tap();
    // On a phone the account's page has to be left to get back to the map; on a tablet the map is
    // checked as it stands.
    if (size === "phone") {
      await visible("[data-item-marker=edit]").waitFor();
      await rest(page);
      await visible(".x-navigation-panel .x-back").tap();
    }
    // The account now lies in Cardiff, so the way through Bristol loses one stop without being
    // chosen again: 3 pins become 2.
    await page.waitForFunction((count) => document.querySelectorAll(".x-map [alt^=Pin]").length === count, stops - 1);
    expect(phone.errors).toEqual([]);
  },
  180_000,
);
