/*
 * Marks the viewport or the body with CSS classes that suit the device, taking the first case that
 * fits. A display cutout is asked for separately, and its class follows after the function has
 * returned.
 */
import { device, isAndroidMaterialDesignVersion, isIOSMaterialDesignVersion } from "#core/platform/device";
import { deviceInfo } from "#core/platform/deviceInfo";
import { platform } from "#core/platform/platform";
import { nativeUtilsService } from "#core/services/nativeUtils";
import { viewportService } from "#core/services/viewport";

/** Phones without a home button, whose screen ends in a bar that the system keeps for itself. */
function hasHomeIndicator(): boolean {
  const model = deviceInfo()?.model;
  // A model such as "iPhone12,1" matches the pattern, "iPhone13,2" doesn't; without a model the
  // answer is false even if the device flag is set.
  return Boolean(model) && (device.isIPhoneX || /iPhone1[12]/.test(model as string));
}

/** Adapts the look to the device. */
export function applyDeviceStyles(): void {
  if (isAndroidMaterialDesignVersion()) viewportService().addCls("x-android-material-design");
  else if (hasHomeIndicator()) {
    // Tested before the iOS case, so such a phone doesn't get the Material class as well.
    viewportService().addCls("qv-iphone-has-home-indicator");
    const area = document.createElement("div");
    area.className = "qv-iphone-home-indicator-area";
    viewportService().element?.dom.append(area);
  } else if (isIOSMaterialDesignVersion()) viewportService().addCls("x-ios-material-design");
  else if (platform.isWebKit) {
    document.body.classList.remove("x-desktop");
    document.body.classList.add("x-tablet");
  }

  nativeUtilsService()
    .getDisplayCutout()
    .then(
      (cutout) => {
        if (cutout?.hasCutout) viewportService().addCls("qv-display-cutout-top-standard");
      },
      () => {},
    );
}
