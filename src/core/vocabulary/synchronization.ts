/*
 * Names the steps, priorities, directions and queue places of a synchronization as plain numbers,
 * with a type derived from each table.
 */
import { enumeration, type OneOf } from "./enumeration";

export const SyncSteps = enumeration(["Quovane.core.enums.SyncSteps", "Quovane.Sync.SyncSteps"], {
  Structure: 0,
  ExportData: 1,
  ImportData: 2,
  ImportFile: 3,
  MergeData: 4,
  BatchExportData: 5,
  Feature: 6,
  ImportInitialData: 7,
  SystemSettings: 8,
  UpdateStructure: 9,
  SystemData: 10,
});
export type SyncStep = OneOf<typeof SyncSteps>;

export const SyncPriority = enumeration(["Quovane.core.enums.SyncPriority", "Quovane.SyncPriority"], {
  Minimum: 1,
  Normal: 5,
  Maximum: 10,
});
export type SyncPriority = OneOf<typeof SyncPriority>;

/**
 * Not a bit mask: Entire is a value of its own and not Import and Export combined, so compare for
 * equality.
 */
export const SyncRunType = enumeration(["Quovane.core.enums.SyncRunType", "Quovane.SyncRunType"], {
  Import: 0,
  Export: 1,
  Entire: 2,
});
export type SyncRunType = OneOf<typeof SyncRunType>;

export const QueuePosition = enumeration(["Quovane.core.enums.QueuePosition", "Quovane.QueuePosition"], {
  First: 1,
  Last: 9,
});
export type QueuePosition = OneOf<typeof QueuePosition>;
