/*
 * Declares a lookup of boolean settings by name; the implementation given here ignores the name
 * and hands back the caller's default value.
 */
import { service } from "#toolkit/classes/service";

/** The server's settings for its applications. */
export interface WebAppSettingsService {
  getBooleanValue(name: string, defaultValue: boolean): boolean;
}

declare module "#toolkit/classes/service" {
  interface Services {
    "Quovane.WebAppSettings": WebAppSettingsService;
  }
}

export const webAppSettingsService = service("Quovane.WebAppSettings", {
  getBooleanValue: (_name, defaultValue) => defaultValue,
});
