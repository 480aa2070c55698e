/*
 * Answers which optional parts of the application are in use, by joining the server's feature
 * switches with the platform, the online mode and the server's version. The questions build on
 * each other: native import, export and metadata rest on native synchronization, while hybrid mode
 * and recents rest on the data service. Nothing is kept here, so the same question can get another
 * answer once the services behind it change.
 */
import { platform } from "#core/platform/platform";
import { applicationConfigService } from "#core/services/applicationConfig";
import { applicationUtilsService } from "#core/services/applicationUtils";
import { featuresService } from "#core/services/features";
import { serverInfo } from "#core/user/serverInfo";
import { Base } from "#toolkit/classes/base";
import { singleton } from "#toolkit/classes/publish";

const isOn = (code: string, defaultValue?: boolean) => Boolean(featuresService().getIsEnabled(code, defaultValue));
/**
 * A function, so that the platform is read when a question is asked and not while the module
 * loads.
 */
const isNative = () => !platform.isWebKit;

/**
 * What the server's switches mean here, with the platform, the mode and the server's version. The first condition that
 * fails ends a question: no further switch is asked.
 */
class FeatureUtils extends Base {
  /**
   * Needs the data service import too: with UseMobileHybridMode on but UseDataServiceImport off
   * the answer is false, and useRecents() is then false as well.
   */
  isHybridMode(): boolean {
    return (
      isOn("UseMobileHybridMode") &&
      this.useDataServiceImport() &&
      applicationUtilsService().isOnlineMode() &&
      !applicationConfigService().isHybridModeDisabled()
    );
  }

  useDataService(): boolean {
    return isOn("UseMobileDataService");
  }

  useDataServiceImport(): boolean {
    return this.useDataService() && isOn("UseDataServiceImport");
  }

  useDataServiceBatch(): boolean {
    return this.useDataService();
  }

  useDataServiceChangeOperations(): boolean {
    return this.useDataService() && isOn("UseMobileDataServiceChangeOperations") && isNative();
  }

  useFolderFilters(): boolean {
    return isOn("UseMobileFolders") && this.useDataService() && applicationUtilsService().isOnlineMode();
  }

  useAsyncAppStructureLoading(): boolean {
    return isOn("UseMobileAsyncAppStructureLoading");
  }

  useInternalCamera(): boolean {
    return isOn("UseMobileInternalCamera");
  }

  useRecents(): boolean {
    return this.isHybridMode() && isOn("UseMobileRecents") && serverInfo.isGreaterThanOrEqual("7.13.4");
  }

  useNativeRequestManager(): boolean {
    return isNative() && isOn("UseMobileNativeRequestExceptionResolving");
  }

  /**
   * The version comes before the switch, so the default of true can't turn this on for a server
   * below 7.14.3.
   */
  useNativeSynchronization(): boolean {
    return isNative() && serverInfo.isGreaterThanOrEqual("7.14.3") && isOn("UseMobileNativeSynchronization", true);
  }

  useNativeImport(): boolean {
    return this.useNativeSynchronization() && isOn("UseMobileNativeImport");
  }

  useNativeExport(): boolean {
    return (
      this.useNativeSynchronization() && isOn("UseMobileNativeExport") && serverInfo.isGreaterThanOrEqual("7.15.2")
    );
  }

  useNativeFeatures(): boolean {
    return this.useNativeSynchronization() && serverInfo.isGreaterThanOrEqual("7.15.3");
  }

  useNativeMetadataSync(): boolean {
    return (
      this.useNativeSynchronization() &&
      isOn("UseMobileNativeSyncMetadata") &&
      serverInfo.isGreaterThanOrEqual("7.16.0")
    );
  }

  useNativeLogout(): boolean {
    return isOn("UseMobileMainMenuServiceLogout", true);
  }

  /**
   * Doesn't build on useNativeSynchronization(), so this can be true while that is false.
   */
  useNativeFullSynchronization(): boolean {
    return isNative() && serverInfo.isGreaterThanOrEqual("7.16.0") && isOn("UseMobileNativeFullSynchronization");
  }

  /** The same switch as the native side holds it, whether this page's switches are loaded or not. Never rejects. */
  async loadUseNativeFullSynchronization(): Promise<boolean> {
    if (!isNative()) return false;
    try {
      // The await has to stay inside the try: a promise returned without it would carry its
      // rejection past the catch to the caller.
      return Boolean(await featuresService().getFeatureState("UseMobileNativeFullSynchronization"));
    } catch {
      return false;
    }
  }
}

export const featureUtils = singleton(FeatureUtils, "Quovane.FeatureUtils");
