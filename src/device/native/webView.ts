import { callHost } from "#device/plugins/bridge";
import { environment } from "#toolkit/environment";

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
 * - QVPush: hasPermission gives whether notifications may be shown, requestPermission asks the user. Two answer again and
 *   again: tokenRefresh with the token by which the server reaches the device, notificationOpen with the data of each
 *   notification that the user opens. One that nobody has heard of waits for who subscribes next.
 * - QVLinks: openEvent answers for every link that leads into the application, and keeps one likewise; unsubscribe ends that;
 *   openInBrowser(address) shows a page although the application would take its address.
 * - QVCalendar: hasReadWritePermission, requestReadWritePermission, createCalendar(name), listCalendars;
 *   findEvents(event), createEvent(event) and modifyEvent(event, changes) with { title, location, notes, startDate, endDate,
 *   options }; deleteEvent(id).
 * - QVCameraPreview: startCamera shows what the camera sees; takePicture({ width, height, quality }) gives the address of
 *   the picture that the user takes then; stopCamera.
 */
export function callWebView<T = unknown>(service: WebViewService, action: string, ...args: unknown[]): Promise<T> {
  return callHost<T>(service, action, args);
}

/** Hears each answer of an action that answers again and again. */
export function followWebView<T>(
  service: WebViewService,
  action: string,
  hear: (value: T) => void,
  failure?: (error: unknown) => void,
): void {
  environment.callHost(hear as (value?: unknown) => void, failure, service, action, []);
}

export type WebViewService =
  | "QVDevice"
  | "QVConnection"
  | "QVLocale"
  | "QVStatusBar"
  | "QVShare"
  | "QVLocalNotification"
  | "QVApplication"
  | "QVPush"
  | "QVLinks"
  | "QVCalendar"
  | "QVCamera"
  | "QVCameraPreview";
