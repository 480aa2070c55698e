import { database } from "./database";
import type { Service } from "./service";

/** The native services that the device answers, by name. */
export const services: Record<string, Service> = {
  QVDBEnginePlugin: database,
};
