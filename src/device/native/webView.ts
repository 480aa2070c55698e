import { callHost } from "#device/plugins/bridge";

/**
 * What the phone's web view offers beside the native plugins, each a service of the host with its actions:
 *
 * - QVDevice: getInfo gives { model, system, version, orientation }.
 * - QVConnection: getType gives "none", "wifi", "ethernet", "2g", "3g", "4g", "cellular" or "unknown".
 * - QVLocale: getLocaleName gives { value: "en-GB" }, or fails with { code, message }.
 * - QVStatusBar: styleDefault, styleLightContent, show, hide.
 * - QVShare: share takes { message, subject, files, url, … }.
 * - QVLocalNotification: hasPermission, registerPermission, isScheduled(id), getAll, schedule(options), cancel(id),
 *   cancelAll; subscribe("click" or "clear") answers for every notification tapped or cleared.
 * - QVApplication: exit, hideSplashScreen; openAddress(address, isExternal) opens it, in the system's browser or in the
 *   application for such addresses when it is external.
 * - QVCamera: getPicture takes { sourceType: "camera" or "library", destinationType, quality, … } and gives an address;
 *   getFolders gives Android's { externalStorage, externalCache }.
 * - QVCameraPreview: startCamera shows what the camera sees; takePicture({ width, height, quality }) gives the address of
 *   the picture that the user takes then; stopCamera.
 */
export function callWebView<T = unknown>(service: WebViewService, action: string, ...args: unknown[]): Promise<T> {
  return callHost<T>(service, action, args);
}

export type WebViewService =
  | "QVDevice"
  | "QVConnection"
  | "QVLocale"
  | "QVStatusBar"
  | "QVShare"
  | "QVLocalNotification"
  | "QVApplication"
  | "QVCamera"
  | "QVCameraPreview";
