import { service } from "#toolkit/classes/service";
import { environment } from "#toolkit/environment";

/** Subscribes to what the device raises on the document. */
export const documentEvents = service<{
  subscribe(name: string, handler: (event: Event) => void, isCapturing: boolean): void;
}>("Quovane.DocumentEventManager", {
  subscribe: (name, handler, isCapturing) => environment.deviceEvents.addEventListener(name, handler, isCapturing),
});
