/*
 * Tests e-mail, routes and location through their facades, with the host replaced by a recorder.
 * `start` installs an environment for one phone or browser and binds the implementations to it.
 * Calls to the host, addresses opened, position requests and callbacks all land in `heard`, so its
 * order is what most checks rest on. `answers` says how the host replies to an action.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import "../belowScreen";
import { platform } from "#core/platform/platform";
import { emailManager } from "#device/facades/emailManager";
import { geolocation } from "#device/facades/geolocation";
import { type LocationRequest, locationManager } from "#device/facades/locationManager";
import { maps } from "#device/facades/maps";
import { platformInitializer } from "#device/facades/platformInitializer";
import { type Environment, replaceEnvironment } from "#toolkit/environment";
import { settled, TestClock } from "../../tests/clock";
import { useTexts } from "../../tests/texts";

const clock = new TestClock();
const phones = { Android: "Android 14; Mobile", iOS: "iPhone; CPU iPhone OS 17_2 like Mac OS X" };
/**
 * By action name; an action without an entry succeeds with no value.
 */
let answers: Record<string, (succeed: (value?: unknown) => void, fail: (value: unknown) => void) => void>;
let heard: unknown[];
let restore = () => {};

function start(userAgent: string, kind: "hybrid" | "webkit" = "hybrid"): void {
  // Takes back the earlier environment first, so a test may call `start` again for another device
  // without stacking replacements. `heard` and `answers` are left as they are.
  restore();
  restore = replaceEnvironment({
    ...clock.parts,
    userAgent,
    address: `http://localhost/page.html?platform=${kind === "webkit" ? kind : ""}`,
    callHost: (success, failure, _service, action, args) => {
      // The call is recorded at once but answered in a microtask, so callbacks never run before
      // the facade's call to the host has returned.
      heard.push([action, ...args]);
      const answer = answers[action] ?? ((succeed) => succeed());
      queueMicrotask(() =>
        answer(
          (value) => success?.(value),
          (value) => failure?.(value),
        ),
      );
    },
    leaveFor: (address) => void heard.push(address),
    readPosition: (options) => {
      heard.push(options);
      return Promise.reject({ code: 1, message: "Location services are disabled." });
    },
  } satisfies Partial<Environment>);
  // Comes after the replacement, so that the platform is worked out from the new user agent before
  // the implementations are chosen.
  platform.init();
  platformInitializer.initialize(kind);
}

beforeEach(() => {
  useTexts();
  [answers, heard] = [{}, []];
  start(phones.Android);
});
afterEach(() => restore());

const outcome = {
  success: (...values: unknown[]) => heard.push(["success", ...values]),
  failure: (exception: { getMessage(): unknown }) => heard.push(exception.getMessage()),
};

test("an e-mail opens in the device's composer, whose lists hold what was given alone", () => {
  emailManager.sendEmail({
    to: "a@b.example",
    body: ["1", "2"],
    attachments: "file:///log.txt",
    callback: () => heard.push("asked"),
  });
  const lists = {
    toRecipients: ["a@b.example"],
    ccRecipients: [],
    bccRecipients: [],
    attachments: ["file:///log.txt"],
  };
  // Nothing is awaited here: the callback has to run before the host's queued answer.
  expect(heard).toEqual([["showEmailComposer", { ...lists, subject: "", body: "1\r\n2" }], "asked"]);
});

test("of the same e-mails within a second only those with files open again, which may hold something else by then", () => {
  const callback = () => heard.push("asked");
  for (const email of [{ to: "c@d.example" }, { to: "c@d.example" }, { to: "e@f.example" }])
    emailManager.sendEmail({ ...email, callback });
  for (let time = 0; time < 2; time++) emailManager.sendEmail({ attachments: ["file:///report.zip"] });
  const steps = heard.map((step) => (Array.isArray(step) ? "opened" : step));
  // The clock stands still throughout. The first e-mail opens and asks, its repeat only asks, the
  // third opens and asks; the two with files both open and have no callback to ask.
  expect(steps).toEqual(["opened", "asked", "asked", "opened", "asked", "opened", "opened"]);
});

test("in a browser no part of an e-mail can add a recipient or a field, and the text is cut between two letters", async () => {
  vi.spyOn(console, "log").mockImplementation(() => {});
  start("Chrome", "webkit");
  // Each "ж" takes six characters once escaped (%D0%B6), so 400 of them need 2400 and the text
  // must be cut.
  const body = `Failed\r\n    at run (x.js:1)\r\n\r\n${"ж".repeat(400)}`;
  emailManager.sendEmail({ to: ["a@b.example?cc=c@d.example", "e@f.example"], subject: "R&D&bcc=x", body });
  await clock.advance(50);
  const [, to, subject, text = ""] = /^mailto:(.*)\?subject=(.*)&body=(.*)$/.exec(String(heard[0])) ?? [];
  expect([to, subject]).toEqual(["a@b.example%3Fcc%3Dc@d.example", "R%26D%26bcc%3Dx"]);
  // The stack line and the empty line are gone. "Failed" and the escaped line break take 12
  // characters, and 325 letters bring that to 1962, the only whole number of letters within the
  // bounds below. A cut inside a letter would make `decodeURIComponent` throw.
  expect(decodeURIComponent(text)).toMatch(/^Failed\r\nж+$/);
  expect(text.length).toBeGreaterThan(1960);
  expect(text.length).toBeLessThanOrEqual(1967);
  await clock.advance(50);
});

test("a way begins where the device is; what goes wrong afterwards is told, too", async () => {
  answers.getLocation = (succeed) => succeed({ latitude: 49, longitude: 8 });
  answers.buildRoute = (_, fail) => fail(3);
  maps.buildRoute({ address: "Bergen", ...outcome });
  await settled();
  // `splice(0)` also empties the list for the next part. Success is told before the route is
  // built, yet the later failure is still heard.
  expect(heard.splice(0)).toEqual([
    ["getLocation", 30_000, false],
    ["success"],
    ["buildRoute", 49, 8, "Bergen"],
    "To get directions, install Yandex Maps",
  ]);
  answers.getLocation = (_, fail) => fail(1);
  maps.buildRoute({ address: "Bergen", ...outcome });
  await settled();
  expect(heard.splice(0).slice(1)).toEqual([
    "Enable the geolocation service in the device settings to determine your current location",
  ]);
  start(phones.iOS);
  maps.buildRoute({ address: "Bergen", ...outcome });
  await settled();
  // On iOS the position isn't asked for, and empty coordinates go to the host. `buildRoute` still
  // fails with 3 from above, so only the first two entries are compared.
  expect(heard.slice(0, 2)).toEqual([["success"], ["buildRoute", "", "", "Bergen"]]);
});

test("a place that nobody can tell is a failure, whoever was asked", async () => {
  // The host succeeds here, but with an empty value, which has to count as a failure.
  answers.getLocation = (succeed) => succeed("");
  const request: LocationRequest = { useLastKnownLocation: true, timeout: 5, ...outcome };
  locationManager.getLocation(request);
  await settled();
  start(phones.iOS);
  geolocation.getCurrentCoordinates({ ...outcome });
  await settled();
  // The first pair comes from the Android host, with the request's own timeout of 5. The second
  // comes from `readPosition`, whose code 1 is turned into a text for the user.
  expect(heard).toEqual([
    ["getLocation", 5, true],
    "Your current location cannot be determined. Please try again later.",
    { enableHighAccuracy: true, timeout: 30_000 },
    "Enable the geolocation service in the device settings to determine your current location",
  ]);
});
