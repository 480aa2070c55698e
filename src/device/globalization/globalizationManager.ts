import { combinePath } from "#core/addresses/serverAddress";
import { type Exception, GlobalizationException } from "#core/failures/exceptions";
import { addedTextsOf } from "#core/texts/addedTexts";
import { readResourceFile } from "#core/texts/resourceFile";
import { applyTexts, type TextTable } from "#core/texts/texts";
import { currentUserInfo } from "#core/user/currentUserInfo";
import { callWebView } from "#device/native/webView";
import { type Answers, answer, promised } from "#toolkit/answer";
import { Base } from "#toolkit/classes/base";
import { published } from "#toolkit/classes/publish";
import { environment } from "#toolkit/environment";

export interface LocaleError {
  code?: unknown;
  message?: string;
}

/** What has been read, by file: the user's culture is mostly the device's. */
const tables = new Map<string, TextTable>();

async function readTable(path: string): Promise<TextTable> {
  const response = await environment.fetch(new URL(path, environment.address).href);
  if (!response.ok) throw new Error(`${path} can't be read`);
  return readResourceFile(await response.text());
}

/** Loads the texts of a culture: of the device's at first, then of the signed-in user's. */
@published("Quovane.Globalization.GlobalizationManager")
export class GlobalizationManager extends Base {
  /** The cultures that have texts. The first one of a language serves for the language's other regions. */
  static SupportedLocales: readonly string[] = [
    "ru-RU",
    "en-GB",
    "fr-FR",
    "de-DE",
    "pt-BR",
    "ro-RO",
    "uk-UA",
    "he-IL",
    "cs-CZ",
    "es-ES",
    "vi-VN",
  ];
  static DefaultLocaleByLanguage: Readonly<Record<string, string>> = { en: "en-GB" };
  static ResourcesDirectoryName = "resources";
  /** The table that was read last. It stands on this class, whatever subclass reads it. */
  static LocalizableResources: TextTable | undefined;

  static initialize(config: Answers): void {
    answer(config, async () => {
      const name = await promised<string>((answers) => this.getLocaleName(answers)).catch((error) => {
        throw this.createException(error as LocaleError);
      });
      await promised<void>((answers) => this.loadResourceFile(answers, name));
      return [];
    });
  }

  static loadUserCultureResources(config: Answers): void {
    const name = this.getUserLocalName();
    if (name) this.loadResourceFile(config, name);
    else answer(config, () => []);
  }

  /** The device's locale; each platform has its own way to know. */
  static getLocaleName(_config: Answers<[string]>): void {}

  static getUserLocalName(): string | null {
    return currentUserInfo.cultureName;
  }

  /** The file for a locale such as "en_US": of that culture, of its language, or else the English one. */
  static getScriptFileName(localeName?: string | null): string {
    const name = (localeName ?? "").replace("_", "-");
    const [language = ""] = name.split("-");
    const defaults = this.DefaultLocaleByLanguage;
    const ofLanguage = () =>
      Object.hasOwn(defaults, language) ? defaults[language] : this.findAcceptableLocale(language);
    const culture = this.SupportedLocales.includes(name) ? name : ofLanguage();
    return `${culture ?? defaults.en}.js`;
  }

  static findAcceptableLocale(language: string): string | undefined {
    return this.SupportedLocales.find((culture) => culture.startsWith(`${language}-`));
  }

  /** A file that can't be read leaves the texts as they are, and that is no failure. */
  static loadResourceFile(config: Answers, localeName: string): void {
    answer(config, async () => {
      const file = this.getScriptFileName(localeName);
      try {
        const table = tables.get(file) ?? (await readTable(combinePath(this.ResourcesDirectoryName, file)));
        tables.set(file, table);
        GlobalizationManager.LocalizableResources = table;
        const culture = file.replace(".js", "");
        applyTexts({ ...addedTextsOf(culture), ...table });
        environment.pageLanguage = culture;
      } catch {}
      return [];
    });
  }

  static createException({ code, message }: LocaleError): Exception {
    return GlobalizationException.create({
      message: "Unknown globalization error",
      code,
      internalMessage: message ?? null,
    });
  }
}

@published("Quovane.HybridGlobalizationManager")
export class HybridGlobalizationManager extends GlobalizationManager {
  static override getLocaleName(config: Answers<[string]>): void {
    answer(config, async () => [(await callWebView<{ value: string }>("QVLocale", "getLocaleName")).value]);
  }
}

@published("Quovane.WebKitGlobalizationManager")
export class WebKitGlobalizationManager extends GlobalizationManager {
  static override getLocaleName(config: Answers<[string]>): void {
    answer(config, () => [environment.locale]);
  }
}
