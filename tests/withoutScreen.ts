import { vi } from "vitest";

/**
 * Unit tests run without a page, where these controls can't be made. In their place stands what a test has published under
 * their names, or nothing happens.
 */
vi.mock("#controls/masks/busyMask", async () => ({
  busyMask: standIn((await import("#core/services/busyMask")).busyMaskService),
}));
vi.mock("#controls/messages/messageBox", async () => ({
  messageBox: standIn((await import("#core/services/messageBox")).messageBoxService),
}));

const standIn = <T extends object>(service: () => T): T =>
  new Proxy({} as T, { get: (_target, name) => service()[name as keyof T] });
