/*
 * Answers questions about the phone: its model, how it is held, and what its system version can
 * do. `device` copies the model from the device information when it is initialized, whereas the
 * functions read `system`, `platform` and the environment at each call, so they follow a later
 * `platform.init()`. The functions are registered as replaceable under "Quovane.util".
 */
import { viewportService } from "#core/services/viewport";
import { Base } from "#toolkit/classes/base";
import { singleton } from "#toolkit/classes/publish";
import { replaceable } from "#toolkit/classes/replaceable";
import { environment } from "#toolkit/environment";
import { deviceInfo } from "./deviceInfo";
import { platform } from "./platform";
import { system } from "./system";

const iPhoneXModels = ["iPhone10,3", "iPhone10,6"];

/** The phone's model, known once the device is ready. */
class Device extends Base {
  /**
   * Null until `initialize` has run, and empty when the phone gave no model.
   */
  ModelName: string | null = null;
  isIPhoneX = false;

  initialize(): void {
    // The model comes first, because the name is derived from `isIPhoneX`. Both need the device
    // information to be loaded; before that the result is false and "".
    this.initializeModel();
    this.initializeModelName();
  }

  initializeModel(): void {
    this.isIPhoneX = iPhoneXModels.includes(deviceInfo()?.model ?? "");
  }

  initializeModelName(): void {
    this.ModelName = this.isIPhoneX ? "iPhoneX" : (deviceInfo()?.model ?? "");
  }
}

export const device = singleton(Device, "Quovane.nativeApi.Device", { also: ["Quovane.Device"] });

export type Orientation = "portrait" | "landscape";

export const {
  getOrientation,
  isWebKitLoginAutomated,
  isAndroidMaterialDesignVersion,
  isIOSMaterialDesignVersion,
  isAnimationBuggy,
} = replaceable("Quovane.util", {
  /** Tablets with Android 5 measure their page wrongly while they turn: there the screen itself tells. */
  getOrientation(): Orientation {
    const { screen } = globalThis as { screen?: { orientation?: { type?: string } } };
    const type = screen?.orientation?.type;
    if (system.name === "Android" && system.major === 5 && system.isTablet && type) {
      // "landscape-primary" gives "landscape". A type of another form falls through to the
      // viewport's answer.
      const [, orientation] = /^(portrait|landscape)-(?:primary|secondary)$/.exec(type) ?? [];
      if (orientation) return orientation as Orientation;
    }
    return viewportService().getOrientation();
  },

  /** A browser can sign in by itself with the anti-forgery value that the page's address gives it. */
  isWebKitLoginAutomated(): string | false | undefined {
    if (!platform.isWebKit) return false;
    // False means that this is no browser variant, undefined that the address has no such
    // parameter.
    return new URL(environment.address).searchParams.get("ORVCSRF") ?? undefined;
  },

  isAndroidMaterialDesignVersion(): boolean {
    // Compares major and minor as numbers: 4.4 and 5.0 pass, 4.3 doesn't.
    return system.name === "Android" && (system.major > 4 || (system.major === 4 && system.minor >= 4));
  },

  isIOSMaterialDesignVersion(): boolean {
    return system.name === "iOS" && system.major >= 7;
  },

  /** Some versions of Android stumble over animations. */
  isAnimationBuggy(): boolean {
    if (system.name !== "Android") return false;
    // Exact versions: 4.2.2 on any device, 4.3 just where the user agent names HTC.
    return system.version === "4.2.2" || (system.version === "4.3" && environment.userAgent.includes("HTC"));
  },
});

replaceable("Quovane.util", {
  isWebKitPlatform: () => platform.isWebKit,
  isIOSPlatform: () => platform.isIOS,
  isAndroidPlatform: () => platform.isAndroid,
  isWindowsPlatform: () => false,
  isWindows10Platform: () => false,
  isDesktopWindowsPlatform: () => false,
  isPortraitOrientation: () => getOrientation() === "portrait",
  isLandscapeOrientation: () => getOrientation() === "landscape",
});
