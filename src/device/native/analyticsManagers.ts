import { platform } from "#core/platform/platform";
import { buildSettings } from "#core/startup/buildSettings";
import { startup } from "#core/startup/startup";
import { systemInfo } from "#core/user/systemInfo";
import type { AnalyticsEvent } from "#device/facades/analytics";
import { callPlugin } from "#device/plugins/bridge";
import { type Answers, answer, run } from "#toolkit/answer";
import { Base } from "#toolkit/classes/base";
import { published } from "#toolkit/classes/publish";
import { find } from "#toolkit/classes/registry";
import { deepMerge } from "#toolkit/objects";

type Properties = Record<string, unknown>;
const tell = ({ callback, scope }: AnalyticsEvent) => run(callback, scope, []);

/** A service that takes usage events. Each call keeps its own event, also while the service is being readied. */
@published("Quovane.BaseHybridAnalyticsManager")
export class BaseHybridAnalyticsManager extends Base {
  static initialized = false;
  static apiKey = "";
  /** For developer mode; else the other one serves there, too. */
  static devApiKey = "";

  /** What is known of the device counts more than what an event says of it. */
  static getAllProperties({ properties }: AnalyticsEvent): Properties {
    return deepMerge({}, properties, HybridAnalyticsManager.techInfo);
  }

  static init(config: Answers & { apiKey: string }): void {
    answer(config, () => []);
  }

  static doTrackEvent(event: AnalyticsEvent): void {
    tell(event);
  }

  static trackEvent(event: AnalyticsEvent): void {
    if (this.initialized) return this.doTrackEvent(event);
    this.init({
      apiKey: (startup.isDevMode() && this.devApiKey) || this.apiKey,
      success: () => {
        this.initialized = true;
        this.doTrackEvent(event);
      },
      failure: () => tell(event),
    });
  }
}

@published("Quovane.HybridAmplitudeAnalyticsManager")
export class HybridAmplitudeAnalyticsManager extends BaseHybridAnalyticsManager {
  static override apiKey = buildSettings.analyticsKey;
  static override devApiKey = buildSettings.analyticsDeveloperKey;

  static override init({ apiKey, ...answers }: Answers & { apiKey: string }): void {
    answer(answers, async () => {
      await callPlugin("QVAmplitude", "init", apiKey);
      return [];
    });
  }

  static override doTrackEvent(event: AnalyticsEvent): void {
    const told = () => tell(event);
    callPlugin("QVAmplitude", "logEventWithParameters", event.eventName, this.getAllProperties(event)).then(told, told);
  }
}

/** Adds to each event what is known of the device, and hands it to all services that take some. */
@published("Quovane.HybridAnalyticsManager")
export class HybridAnalyticsManager extends Base {
  static initialized = false;
  static techInfo: Properties | null = null;
  static providerClassNames = ["Quovane.HybridAmplitudeAnalyticsManager"];
  static windowsPlatformProviderClassNames = ["Quovane.HybridAmplitudeAnalyticsManager"];

  private static loading: Promise<void> | null = null;

  /** Loads once for all who wait: where loading fails, that is an event, too. */
  static init(callback: () => void): void {
    this.loading ??= new Promise((loaded) => {
      const callback = (techInfo: unknown) => {
        this.techInfo = techInfo as Properties;
        this.initialized = true;
        this.loading = null;
        loaded();
      };
      void systemInfo.getTechData({ returnAsObject: true, callback });
    });
    void this.loading.then(callback);
  }

  static trackEvent(event: AnalyticsEvent): void {
    if (!this.initialized) return this.init(() => this.trackEvent(event));
    const names = platform.isWindows ? this.windowsPlatformProviderClassNames : this.providerClassNames;
    for (const name of names) find<typeof BaseHybridAnalyticsManager>(name)?.trackEvent(event);
  }
}
