/*
 * Publishes two singletons, for background running and for local notifications, whose methods are
 * made from the names in `calls`. Start-up binds their implementations by the published names, so
 * these must agree with `bindings`.
 */
import { singleton } from "#toolkit/classes/publish";
import { objectFacade } from "./facade";

interface BackgroundMode {
  start(): void;
  stop(): void;
}

/** Lets the application go on while it is in the background. */
export const backgroundMode = singleton(
  class extends objectFacade<BackgroundMode>({ calls: ["start", "stop"] }) {},
  "Quovane.BackgroundMode",
);

/**
 * Gives the types alone: a method added here also needs its name in `calls` below.
 */
interface LocalNotification {
  hasPermission(config: object): void;
  promptForPermission(config: object): void;
  isScheduled(config: object): void;
  getAllScheduledItems(config: object): void;
  add(config: object): void;
  cancel(id: unknown): void;
  cancelAll(): void;
  onClick(handler: unknown): void;
  onClear(handler: unknown): void;
}

/** Notifications that the device itself shows at their time. */
export const localNotification = singleton(
  class extends objectFacade<LocalNotification>({
    calls: [
      "hasPermission",
      "promptForPermission",
      "isScheduled",
      "getAllScheduledItems",
      "add",
      "cancel",
      "cancelAll",
      "onClick",
      "onClear",
    ],
  }) {},
  "Quovane.LocalNotification",
);
