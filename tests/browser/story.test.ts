import type { Page } from "playwright-core";
import { afterEach, expect, inject, test } from "vitest";
import type { Script } from "../contracts/client";
import { Phone } from "./phone";

let phone: Phone;
afterEach(() => phone.close());

const button = (page: Page, name: string) => page.getByRole("button", { name, exact: true });

async function signIn(page: Page, login: string, password: string): Promise<void> {
  await page.getByLabel("Username").fill(login);
  await page.getByLabel("Password").fill(password);
  await page.keyboard.press("Enter");
}

/** The tables in which the device still has rows. */
function findFilledTables(page: Page): Promise<string[]> {
  return page.evaluate(async () => {
    const { Quovane } = globalThis as Script;
    const read = async (sql: string): Promise<Script[]> => {
      const [{ rows }] = await new Promise<Script>((success, failure) =>
        Quovane.DBExecutor.executeSql({ sqls: [sql], success, failure }),
      );
      return Array.from({ length: rows.length }, (_, index) => rows.item(index));
    };
    const filled: string[] = [];
    for (const { name } of await read("SELECT name FROM sqlite_master WHERE type = 'table' ORDER BY name")) {
      if ((await read(`SELECT 1 FROM [${name}] LIMIT 1`)).length > 0) filled.push(name);
    }
    return filled;
  });
}

test.each([
  { size: "phone", query: "" },
  { size: "tablet", query: "platform=webkit" },
] as const)(
  "a new user's first day, on a $size with the query '$query'",
  async ({ size, query }) => {
    phone = new Phone({ size, query });
    const page = await phone.open("LoginPage.html");
    await button(page, "Continue").tap();
    await signIn(page, "ann", "wrong");
    await page.getByText("Either login or password is incorrect").waitFor();
    await button(page, "OK").tap();
    await signIn(page, " ann ", inject("password"));
    await page.waitForURL(/MobileMainPage/, { timeout: 120_000 });

    const choose = (name: string) => page.getByRole("navigation").getByText(name).tap();
    const openMenu = () => button(page, "Select Section").tap();
    await choose("Contacts");
    await page.getByText("Aaron Ashdown").waitFor();
    await openMenu();
    await choose("Deals");
    await page.getByText("Proposal").first().waitFor();
    const { width, height } = page.viewportSize() ?? { width: 0, height: 0 };
    await page.setViewportSize({ width: height, height: width });
    await page.reload();
    await choose("Settings");

    await page.route("**/server/**", (route) => route.abort());
    await button(page, "Synchronization").tap();
    await page.getByText("No Internet connection").waitFor();
    await button(page, "OK").tap();
    await page.unroute("**/server/**");

    const control = (name: string, body: object) =>
      fetch(phone.address(`server/__dev/${name}`), { method: "POST", body: JSON.stringify(body) });
    await control("password", { account: "ann", password: "changed" });
    await control("expire", {});
    await button(page, "Synchronization").tap();
    await page.getByText("Authentication error").waitFor();
    await button(page, "Ok").tap();
    await signIn(page, "ann", "changed");

    await choose("Log out");
    await button(page, "Yes").tap();
    await page.waitForURL(/LoginPage/);
    await button(page, "Continue").waitFor();
    expect(await findFilledTables(page)).toEqual(["SysMobileApplicationSettings", "SysMobileServer"]);
    expect(phone.errors).toEqual([]);
  },
  180_000,
);

test("servers are offered as the user types, and quick taps on the version switch developer mode", async () => {
  phone = new Phone();
  const page = await phone.open("LoginPage.html");
  const field = page.getByLabel("Pellium server address");
  await button(page, "Continue").waitFor();
  const own = await field.inputValue();
  await field.fill("");
  await field.pressSequentially("nordwind");
  const offer = page.getByText("https://nordwind.example.com/");
  await offer.tap();
  expect(await field.inputValue()).toBe("https://nordwind.example.com/");
  await offer.waitFor({ state: "hidden" });

  await field.fill(own);
  await field.press("Enter");
  await page.getByLabel("Username").waitFor();
  await button(page, "Close").tap();
  await field.fill("");
  await field.press("Backspace");
  await page.locator(".x-dropdown-list").getByText(own).waitFor();

  const version = page.getByText(/^Pellium v/);
  const isShown = () => page.getByText("Send report about usage statistics").isVisible();
  expect(await isShown()).toBe(false);
  const loaded = page.waitForEvent("load");
  for (let count = 0; count < 5; count++) await version.tap();
  await loaded;
  await expect.poll(isShown).toBe(true);
});

test("on iOS a user signs in with the certificate that the server wants", async () => {
  phone = new Phone();
  await phone.control("answer", "QVNativeUtils", "getCertificatePaths", { value: ["ann.pfx", "old.pfx"] });
  const page = await phone.open("gallery.html", "#empty");
  await page.context().addInitScript(() => {
    const userAgent = "Mozilla/5.0 (iPhone; CPU iPhone OS 17_2 like Mac OS X) AppleWebKit/605.1.15 Mobile/15E148";
    Object.defineProperty(navigator, "userAgent", { get: () => userAgent, configurable: true });
  });
  await page.goto(phone.address("LoginPage.html"));
  await page.evaluate(() =>
    fetch("server/__dev/auth", { method: "POST", body: JSON.stringify({ type: "Certificate" }) }),
  );
  await button(page, "Continue").tap();
  await button(page, "Login").tap();
  expect(await page.getByText("Required field").count()).toBe(2);
  await page.getByRole("combobox", { name: "Certificate" }).press("Enter");
  await page.getByText("ann.pfx").tap();
  await page.getByLabel("Password").fill("secret");
  await page.keyboard.press("Enter");
  await page.getByRole("status").getByText("Loading structure").waitFor();
  const installed = await phone.control<{ args: unknown[] }[]>("calls", "QVClientCertificatePlugin");
  expect(installed.map(({ args }) => args)).toEqual([["ann.pfx", "***"], []]);
});
