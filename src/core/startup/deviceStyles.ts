import { device, isAndroidMaterialDesignVersion, isIOSMaterialDesignVersion } from "#core/platform/device";
import { deviceInfo } from "#core/platform/deviceInfo";
import { platform } from "#core/platform/platform";
import { nativeUtils } from "#core/services/nativeUtils";
import { viewport } from "#core/services/viewport";

/** Phones without a home button, whose screen ends in a bar that the system keeps for itself. */
function hasHomeIndicator(): boolean {
  const model = deviceInfo()?.model;
  return Boolean(model) && (device.isIPhoneX || /iPhone1[12]/.test(model as string));
}

/** Adapts the look to the device. */
export function applyDeviceStyles(): void {
  if (isAndroidMaterialDesignVersion()) viewport().addCls("x-android-material-design");
  else if (hasHomeIndicator()) {
    viewport().addCls("qv-iphone-has-home-indicator");
    const area = document.createElement("div");
    area.className = "qv-iphone-home-indicator-area";
    viewport().element?.dom.append(area);
  } else if (isIOSMaterialDesignVersion()) viewport().addCls("x-ios-material-design");
  else if (platform.isWebKit) {
    document.body.classList.remove("x-desktop");
    document.body.classList.add("x-tablet");
  }

  nativeUtils()
    .getDisplayCutout()
    .then(
      (cutout) => {
        if (cutout?.hasCutout) viewport().addCls("qv-display-cutout-top-standard");
      },
      () => {},
    );
}
