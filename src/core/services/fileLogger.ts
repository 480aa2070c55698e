/*
 * Declares the service that takes log lines with a severity and a message; its default discards
 * them.
 */
import { service } from "#toolkit/classes/service";

/** Writes the log file. */
export interface FileLoggerService {
  log(line: { severityLevel: number; message: string }): void;
}

declare module "#toolkit/classes/service" {
  interface Services {
    "Quovane.nativeApi.FileLogger": FileLoggerService;
  }
}

export const fileLoggerService = service("Quovane.nativeApi.FileLogger", { log: () => {} });
