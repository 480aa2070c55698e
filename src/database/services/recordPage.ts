import { service } from "#toolkit/classes/service";

/** How the record pages of a model are configured. */
export interface RecordPageService {
  getColumnSetConfig(modelName: string, name: string): { pagingConfig?: { top?: number } };
}

declare module "#toolkit/classes/service" {
  interface Services {
    "Quovane.sdk.RecordPage": RecordPageService;
  }
}

export const recordPageService = service("Quovane.sdk.RecordPage", { getColumnSetConfig: () => ({}) });
