/*
 * Tests how a locale is mapped to a file of texts, how such files are loaded one after another,
 * and what happens when the device can't tell its locale. The loading tests swap the environment
 * for a fake one and keep the function that undoes this in a shared variable, which runs after
 * each test. The texts and the page language are shared state as well, so the order of loads
 * within a test matters.
 */
import { afterEach, expect, test } from "vitest";
import { texts } from "#core/texts/texts";
import { currentUserInfo } from "#core/user/currentUserInfo";
import { promised } from "#toolkit/answer";
import { environment, replaceEnvironment } from "#toolkit/environment";
import { GlobalizationManager, HybridGlobalizationManager, WebKitGlobalizationManager } from "./globalizationManager";

/**
 * Starts as a function that does nothing, because the table test replaces no environment and yet
 * the cleanup runs after it.
 */
let restore = () => {};
afterEach(() => restore());

// Matching is case-sensitive and only the first underscore becomes a hyphen. "pt-PT" has no file,
// so its language "pt" finds "pt-BR"; "EN-GB" finds nothing under "EN-" and falls back to English.
// "constructor" checks that a property inherited by the defaults object isn't taken for a
// language.
test.each([
  ["en_US", "en-GB"],
  ["pt-PT", "pt-BR"],
  ["de-AT", "de-DE"],
  ["ru", "ru-RU"],
  ["fr-FR", "fr-FR"],
  ["ja", "en-GB"],
  ["EN-GB", "en-GB"],
  ["sr_Latn_RS", "en-GB"],
  ["constructor", "en-GB"],
  ["", "en-GB"],
  [null, "en-GB"],
])("the locale %s gets the texts of %s", (locale, culture) => {
  expect(GlobalizationManager.getScriptFileName(locale)).toBe(`${culture}.js`);
});

const fileWith = (yes: string) =>
  `Quovane.Globalization.GlobalizationManager.LocalizableResources = {"Sys.MessageBox.Confirmation.Yes": "${yes}"};`;

function serve(files: Record<string, string>): void {
  restore = replaceEnvironment({
    locale: "de-AT",
    pageLanguage: "en",
    address: "http://localhost/p/LoginPage.html?a",
    fetch: async (address) => {
      // A name that isn't in the record gives undefined and so status 404, which is how a missing
      // file is played.
      const file = files[address.replace("http://localhost/p/resources/", "")];
      return new Response(file, { status: file === undefined ? 404 : 200 });
    },
  });
}

test("the user's texts replace the device's and name the page's language; a missing or damaged file changes nothing", async () => {
  serve({ "de-DE.js": fileWith("Ja"), "fr-FR.js": fileWith("Oui"), "ru-RU.js": "alert(1)" });
  const yes = () => [texts["Sys.MessageBox.Confirmation.Yes"], environment.pageLanguage];
  await promised<void>((answers) => WebKitGlobalizationManager.initialize(answers));
  const seen = [yes()];
  for (const culture of ["fr-FR", "ru-RU", "cs-CZ", ""]) {
    currentUserInfo.cultureName = culture;
    await promised<void>((answers) => WebKitGlobalizationManager.loadUserCultureResources(answers));
    seen.push(yes());
  }
  const french = ["Oui", "fr-FR"];
  // The German file comes from the start, then French replaces it. The damaged Russian file, the
  // absent Czech one and the empty culture each leave French in place.
  expect(seen).toEqual([["Ja", "de-DE"], french, french, french, french]);
  expect(GlobalizationManager.LocalizableResources?.["Sys.MessageBox.Confirmation.Yes"]).toBe("Oui");
});

test("a phone that can't tell its locale ends the start with its reason", async () => {
  restore = replaceEnvironment({ callHost: (_success, failure) => failure?.({ code: 7, message: "no locale" }) });
  await expect(promised((answers) => HybridGlobalizationManager.initialize(answers as object))).rejects.toMatchObject({
    message: "Unknown globalization error",
    code: 7,
    internalMessage: "no locale",
  });
});
