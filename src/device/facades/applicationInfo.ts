import { Version } from "#core/values/version";
import { type Answers, answer, promised, run } from "#toolkit/answer";
import { published } from "#toolkit/classes/publish";
import { AppStore } from "./appStore";
import { staticFacade } from "./facade";

interface AddressCheck extends Answers<[string]> {
  url: string;
  timeout?: number;
}

export interface ApplicationInfoManager {
  getIsActive(config: Answers<[boolean]>): void;
  /** Answers the version as text. */
  getVersion(config: Answers<[string]>): void;
  getSystemFeatures(config: Answers<[Record<string, boolean>]>): void;
  getApplicationProperties(config: Answers<[Record<string, unknown>]>): void;
  validateUrl(config: AddressCheck): void;
  getCarrierCountryCode(config: Answers<[string]>): void;
}

const addressTimeout = 30_000;

interface Operations extends Omit<ApplicationInfoManager, "getVersion"> {
  getVersion(config?: Answers<[string | null]>): VersionParts | null;
}

type VersionParts = Pick<Version, "major" | "minor" | "patch" | "build" | "value">;

/** The installed application and what its device can do. The launchers load it before anything else. */
@published("Quovane.nativeApi.ApplicationInfo", { also: ["Quovane.ApplicationInfo"] })
export class ApplicationInfo extends staticFacade<Operations>({
  calls: [
    "getIsActive",
    "getVersion",
    "getSystemFeatures",
    "getApplicationProperties",
    "validateUrl",
    "getCarrierCountryCode",
  ],
}) {
  static Version: Version | null = null;
  /** System features by code, such as "telephony"; empty when they couldn't be loaded. */
  static Features: Record<string, boolean> | null = null;
  /** What the native shell tells, such as "RootAppDirectory"; empty when it couldn't be loaded. */
  static Properties: Record<string, unknown> | null = null;

  /** Loads version, features and properties in turn; the first failure ends it. */
  static initialize(config: Answers): void {
    answer(config, async () => {
      await promised<void>((answers) => this.initializeVersion(answers));
      await promised<void>((answers) => this.initializeSystemFeatures(answers));
      await promised<void>((answers) => this.loadProperties(answers));
      return [];
    });
  }

  static initializeVersion(config: Answers): void {
    answer(config, async () => {
      const text = await promised<string | null>((answers) => super.getVersion(answers));
      this.Version = new Version(text ?? "");
      return [];
    });
  }

  static initializeSystemFeatures(config: Answers): void {
    answer(config, async () => {
      this.Features = {};
      this.Features = await promised<Record<string, boolean>>((answers) => this.getSystemFeatures(answers));
      return [];
    });
  }

  static loadProperties(config: Answers): void {
    answer(config, async () => {
      this.Properties = {};
      this.Properties = await promised<Record<string, unknown>>((answers) => this.getApplicationProperties(answers));
      return [];
    });
  }

  /** The parts of the version; its text also goes to `success`. Null until it is loaded. */
  static override getVersion(config?: Answers<[string | null]>): VersionParts | null {
    if (config) run(config.success, config.scope, [this.Version?.value ?? null]);
    if (!this.Version) return null;
    const { major, minor, patch, build, value } = this.Version;
    return { major, minor, patch, build, value };
  }

  static getIsSystemFeatureEnabled(code: string): boolean {
    return this.Features?.[code] === true;
  }

  static getProperty(name: string): unknown {
    return this.Properties?.[name];
  }

  static arePropertiesInitialized(): boolean {
    return this.Properties !== null;
  }

  /** Asks whether a server answers at an address; `success` gets the address that did. */
  static override validateUrl(config: AddressCheck): void {
    super.validateUrl({ ...config, timeout: config.timeout ?? addressTimeout });
  }

  static checkAppStoreVersion(config: Answers<[boolean]>): void {
    AppStore.checkForUpdate(config);
  }
}
