/*
 * Walks whole user journeys through the client in a browser: a first sign-in up to logging out,
 * the login page by itself, and a sign-in by certificate. `phone.control` steers the device (its
 * database, connection and plugins), `control(page, ...)` the server that the client talks to.
 * What a step expects mostly rests on state set up some lines before, so the order within a test
 * matters. The tests share `phone`, which each sets first and the hook closes.
 */
import { afterEach, expect, inject, test } from "vitest";
import { Phone } from "./phone";
import { button, choose, control, openSection, signIn } from "./user";

let phone: Phone;
afterEach(() => phone.close());

/** The tables of the device that hold something. */
async function readTables(): Promise<string[]> {
  // Works in two queries, since SQL takes no table name as a parameter: the first fetches the
  // names, the second is put together from them. Tables A and B give `SELECT 'A' AS name, COUNT(*)
  // AS rows FROM [A] UNION ALL SELECT 'B' ...`. The `sqlite%` condition leaves out SQLite's own
  // tables, which may hold rows at any time.
  const tables = await phone.control<{ name: string }[]>(
    "database",
    "SELECT name FROM sqlite_master WHERE type = 'table' AND name NOT LIKE 'sqlite%' ORDER BY name",
  );
  const counts = tables.map(({ name }) => `SELECT '${name}' AS name, COUNT(*) AS rows FROM [${name}]`);
  const counted = await phone.control<{ name: string; rows: number }[]>("database", counts.join(" UNION ALL "));
  return counted.filter(({ rows }) => rows > 0).map(({ name }) => name);
}

test.each([
  { size: "phone", query: "" },
  { size: "tablet", query: "platform=webkit" },
] as const)(
  "a new user's first days, on a $size with the query '$query'",
  async ({ size, query }) => {
    phone = new Phone({ size, query });
    const page = await phone.open("LoginPage.html");
    await button(page, "Continue").waitFor();
    // A part of the company's records will do.
    await control(page, "structure", { manifest: [{ SyncOptions: { ModelDataImportLimit: 50 } }] });
    await button(page, "Continue").tap();
    await signIn(page, "ann", "wrong");
    await page.getByText("Either login or password is incorrect").waitFor();
    await button(page, "OK").tap();
    // The spaces around the login are deliberate: signing in has to succeed in spite of them.
    // `inject` reads a value that Vitest's setup has provided.
    await signIn(page, " ann ", inject("password"));
    await page.waitForURL(/MobileMainPage/, { timeout: 120_000 });
    const contact = await openSection(page, "Contact", "Contacts");
    const account = await openSection(page, "Account", "Accounts");
    // Both names must contain a word character. Were they blank, the later comparisons with
    // `contact` would pass without showing that any record is there.
    expect([contact, account]).toEqual([expect.stringMatching(/\w/), expect.stringMatching(/\w/)]);

    // Swapping the two numbers turns the device on its side: 400 x 800 becomes 800 x 400. The cast
    // is there because Playwright's type allows null for a page without a fixed viewport.
    const { width, height } = page.viewportSize() as { width: number; height: number };
    await page.setViewportSize({ width: height, height: width });
    await page.getByText(account).first().waitFor();

    // Without a connection the reloaded client can show only what the device has kept, so the same
    // contact proves that it was stored.
    await phone.control("connection", "none");
    await page.reload();
    expect(await openSection(page, "Contact", "Contacts")).toBe(contact);
    await phone.control("connection", "wifi");

    // The password changes on the server while the client still holds the old one, so the next
    // synchronization is refused and asks for a new sign-in.
    await control(page, "password", { account: "ann", value: "another" });
    await choose(page, "Settings");
    await button(page, "Synchronization").tap();
    await page.getByText("Authentication error").waitFor();
    await button(page, "Ok").tap();
    // Begun before the sign-in, as the page may load again before `signIn` returns; a wait begun
    // later could miss the event.
    const hasRestarted = page.waitForEvent("load");
    await signIn(page, "ann", "another");
    await hasRestarted;
    expect(await openSection(page, "Contact", "Contacts")).toBe(contact);

    await button(page, "Select Section").tap();
    await page.getByText("Log out").tap();
    await button(page, "Yes").tap();
    await page.waitForURL(/LoginPage/);
    await button(page, "Continue").waitFor();
    // After logging out, just these two tables may hold rows. They stand in the order of their
    // names, as `readTables` sorts them.
    expect([await readTables(), phone.errors]).toEqual([["SysMobileApplicationSettings", "SysMobileServer"], []]);
    // The row is searched as JSON, so the login is found in whichever column it was left, in upper
    // or lower case.
    const [settings] = await phone.control<object[]>("database", "SELECT * FROM SysMobileApplicationSettings");
    expect(JSON.stringify(settings)).not.toMatch(/ann/i);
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
  // Sends a key event for each character, as typing does; `fill` would set the whole text at once.
  await field.pressSequentially("nordwind");
  const offer = page.getByText("https://nordwind.example.com/");
  await offer.tap();
  expect(await field.inputValue()).toBe("https://nordwind.example.com/");
  await offer.waitFor({ state: "hidden" });

  await field.fill(own);
  const isFull = { failure: { message: "database or disk is full" }, times: 2 };
  // The plugin answers with SQLite's message for a full disk, which the page has to turn into
  // words for the user.
  await phone.control("answer", "QVDBEnginePlugin", "executeBatchChange", isFull);
  await field.press("Enter");
  await page.getByText("Insufficient free space").waitFor();
  await button(page, "OK").tap();
  // The rule must stand before the tap that causes the request. `held` then tells that the request
  // has come, the mask is checked while it is kept back, and `release` lets it go on.
  await control(page, "rule", { match: { path: "GetDefaultWorkspacePath" }, do: { hold: "workspace" } });
  await button(page, "Continue").tap();
  await control(page, "held", { name: "workspace" });
  // Nothing else can be begun while the server thinks.
  expect(await page.evaluate("Quovane.Mask.isMasked()")).toBe(true);
  await control(page, "release", { name: "workspace" });
  await page.getByLabel("Username").waitFor();
  // The page comes again before it has gone.
  await page.evaluate(
    "Quovane.Router.back(); Quovane.LoginManager.login({ failure: () => (globalThis.refused = true) })",
  );
  await signIn(page, "ann", "wrong");
  // The flag is set by the failure callback handed to `login` above, so it shows that this caller
  // hears of the refusal.
  await page.waitForFunction("globalThis.refused");
  await button(page, "Back").tap();
  await field.fill("");
  // `fill` presses no key, so a real key press follows it to bring up the offers for an empty
  // field.
  await field.press("Backspace");
  await page.locator(".x-dropdown-list").getByText(own).waitFor();

  const version = page.getByText(/^Pellium v/);
  const isShown = () => page.getByText("Send report about usage statistics").isVisible();
  expect(await isShown()).toBe(false);
  let isLoaded = false;
  // Listens before the first tap, since a tap is what makes the page load anew. The loop ends with
  // that event, not after a fixed number of taps; a tap that fails because the page is going waits
  // for the new one instead.
  page.once("load", () => {
    isLoaded = true;
  });
  // On a busy machine five taps may take too long, and it goes on counting anew.
  while (!isLoaded) await version.tap().catch(() => page.waitForLoadState());
  await expect.poll(isShown).toBe(true);
});

test("on iOS a user signs in with the certificate that the server wants", async () => {
  phone = new Phone();
  await phone.control("answer", "QVNativeUtils", "getCertificatePaths", { value: ["ann.pfx", "old.pfx"] });
  // Any page will do here: an init script applies only to documents loaded after it was added, so
  // the login page is opened afterwards and sees the iPhone's user agent from its first script on.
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
  // A hasty finger presses Enter twice; one installation signs in.
  await page.getByLabel("Password").evaluate((input) => {
    for (let count = 0; count < 2; count++)
      input.dispatchEvent(new KeyboardEvent("keyup", { keyCode: 13, bubbles: true }));
  });
  await page.getByRole("status").getByText("Loading structure").waitFor();
  const installed = await phone.control<{ args: unknown[] }[]>("calls", "QVClientCertificatePlugin");
  // Exactly two calls in this order: one with the chosen file and a masked password, one without
  // arguments. A second installation would add to the list.
  expect(installed.map(({ args }) => args)).toEqual([["ann.pfx", "***"], []]);
});
