import { Base } from "#toolkit/classes/base";
import { singleton } from "#toolkit/classes/publish";
import { namespace, root } from "#toolkit/classes/registry";
import { environment } from "#toolkit/environment";
import { detectSystem, system } from "./system";

/** Models that present themselves as phones and are tablets. */
const tabletModels = ["PMT5777_3G"];

/**
 * Which variant of the client runs: "hybrid" in the phone's native shell, "webkit" in a plain browser. The flags of the
 * operating systems are all false in a browser; `system` tells the real one.
 */
class Platform extends Base {
  Name: string | null = null;
  isWebKit: boolean | null = null;
  isDesktopWindows: boolean | null = null;
  isIOS: boolean | null = null;
  isAndroid: boolean | null = null;
  isWindows = false;
  isWindows8 = false;
  isWindows10 = false;

  /** Decides; done once, as soon as the object exists. */
  init(): void {
    Object.assign(system, detectSystem(environment.userAgent));
    const defined = root.PlatformDefinedProperties;
    if (defined) Object.assign(this, defined);
    else this.initDefaultsProperties();
    this.initDeviceSpecificProperties();
    namespace("Quovane.core").Platform = this.Name;
  }

  initDefaultsProperties(): void {
    const query = new URL(environment.address).search.toLowerCase();
    this.Name = new URLSearchParams(query).get("platform") || "hybrid";
    this.isWebKit = this.Name === "webkit";
    this.isDesktopWindows = system.name === "Windows" && !this.isWebKit;
    this.isIOS = system.name === "iOS" && !this.isWebKit;
    this.isAndroid = system.name === "Android" && !this.isWebKit;
  }

  initDeviceSpecificProperties(): void {
    if (!tabletModels.some((model) => environment.userAgent.includes(model))) return;
    Object.assign(system, { isPhone: false, isTablet: true, isDesktop: false });
  }
}

export const platform = singleton(Platform, "Quovane.core.Platform", { also: ["Quovane.Platform"] });
platform.init();
