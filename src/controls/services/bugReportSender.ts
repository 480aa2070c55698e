import { service } from "#toolkit/classes/service";

export interface BugReportSenderService {
  /** Calls back when the user has the report before them. */
  send(body: string, callback: () => void, scope?: unknown): void;
  /** Writes down how the application was used, for the user to send. */
  sendUsageStatistics(): void;
}

declare module "#toolkit/classes/service" {
  interface Services {
    "Quovane.BugReportSender": BugReportSenderService;
  }
}

export const bugReportSenderService = service("Quovane.BugReportSender", {
  send: (_body, callback) => callback(),
  sendUsageStatistics: () => {},
});
