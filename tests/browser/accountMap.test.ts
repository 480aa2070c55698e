import { afterEach, expect, inject, test } from "vitest";
import { Phone } from "./phone";
import { button, choose, control, rest, signIn } from "./user";

let phone: Phone;
afterEach(() => phone.close());

test.each(["phone", "tablet"] as const)(
  "on a %s the user sees accounts on the map, and a way through those of a town, once there is a connection",
  async (size) => {
    phone = new Phone({ size });
    const page = await phone.open("LoginPage.html");
    await button(page, "Continue").tap();
    await signIn(page, "ann", inject("password"));
    await page.waitForURL(/MobileMainPage/, { timeout: 120_000 });
    const pins = page.locator(".x-map .leaflet-marker-icon[alt^=Pin]");
    const visible = (selector: string) => page.locator(selector).filter({ visible: true });
    const closeMessage = async (text: string) => {
      await page.getByRole("dialog").getByText(text).waitFor();
      await button(page, "Ok").tap();
      await rest(page);
    };

    // The map's service keeps nobody from going on.
    await control(page, "rule", { match: { path: "maps/api/js" }, do: { hold: "map" } });
    await choose(page, "AccountMap");
    await page.locator(".x-label").getByText("Loading...").waitFor();
    await choose(page, "SalesDashboard");
    await page.locator(".x-grid-layout canvas").first().waitFor();
    await control(page, "release", { name: "map" });

    await choose(page, "AccountMap");
    await closeMessage("Behind the boathouse");
    expect(await pins.count()).toBeGreaterThan(10);

    await phone.control("connection", "none");
    await visible("[data-item-marker=RouteTown]").tap();
    await page.getByRole("dialog").getByText("Bristol", { exact: true }).tap();
    await closeMessage("you need to have the Internet connection");
    await phone.control("connection", "wifi");
    const second = page.locator(".x-map [alt='Pin 2']");
    await second.waitFor();
    const stops = await pins.count();

    await second.tap();
    await button(page, "Show the account").tap();
    await visible("[data-item-marker=edit]").tap();
    await visible("[id$=Edit_City_Column]").tap();
    await page.getByRole("dialog").getByText("Cardiff", { exact: true }).tap();
    await rest(page);
    await visible("[data-item-marker=save]").tap();
    if (size === "phone") {
      await visible("[data-item-marker=edit]").waitFor();
      await rest(page);
      await visible(".x-navigation-panel .x-back").tap();
    }
    await page.locator(`.x-map [alt="Pin ${stops}"]`).waitFor({ state: "detached" });
    expect(await pins.count()).toBe(stops - 1);
    expect(phone.errors).toEqual([]);
  },
  180_000,
);
