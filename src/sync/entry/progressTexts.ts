/*
 * Puts into words what the user reads while a synchronization goes on: a text for the step, and
 * below it what has been done of one item. The texts before and during a step come from two tables
 * read through the same lookup, which ends at a general label, so a step without an entry still
 * has a text. An item's text is built from its title, a count and further details, joined by the
 * exported line break.
 */
import { type TextKey, text } from "#core/texts/texts";
import { type SyncStep, SyncSteps } from "#core/vocabulary/enums";

/** What a run tells of a step that counts what it does; names of models and records are text. */
export interface StepProgress {
  syncStep?: SyncStep | null;
  itemName?: string | null;
  itemCount?: number | null;
  itemsSynchronized?: number | null;
  additionalInfo?: string | null;
  /** The native side tells of several at once. */
  items?: readonly { itemName: string; itemsSynchronized?: number | null; totalItemCount?: number | null }[];
}

type Keys = Partial<Record<SyncStep, TextKey>>;

/** Lines are parted by this; whoever shows a progress takes all else for text. */
export const lineBreak = "<br>";

const prepared: Keys = {
  [SyncSteps.Structure]: "Sys.Synchronization.Structure.SyncStart.Label",
  [SyncSteps.ExportData]: "Sys.Synchronization.ExportData.SyncStart.Label",
  [SyncSteps.BatchExportData]: "Sys.Synchronization.ExportData.SyncStart.Label",
  [SyncSteps.ImportData]: "Sys.Synchronization.ImportData.SyncStart.Label",
  [SyncSteps.ImportInitialData]: "Sys.Synchronization.ImportData.SyncStart.Label",
  [SyncSteps.MergeData]: "Sys.Synchronization.MergeData.SyncStart.Label",
  [SyncSteps.SystemSettings]: "Sys.Synchronization.SystemSettings.Label",
  [SyncSteps.UpdateStructure]: "Sys.Synchronization.UpdateStructure.Label",
  [SyncSteps.SystemData]: "Sys.Synchronization.SystemData.Label",
};

/**
 * ImportFile has an entry only here; MergeData, SystemSettings, UpdateStructure and SystemData
 * have theirs only in the table above and get the general label while they run.
 */
const running: Keys = {
  [SyncSteps.Structure]: "Sys.Synchronization.Structure.SyncProgress.Label",
  [SyncSteps.ExportData]: "Sys.Synchronization.ExportData.SyncProgress.Label",
  [SyncSteps.BatchExportData]: "Sys.Synchronization.BatchExportData.SyncProgress.Label",
  [SyncSteps.ImportData]: "Sys.Synchronization.ImportData.SyncProgress.Label",
  [SyncSteps.ImportInitialData]: "Sys.Synchronization.ImportData.SyncProgress.Label",
  [SyncSteps.ImportFile]: "Sys.Synchronization.ImportFile.SyncProgress.Label",
};

/**
 * The cast lets a missing step through: null and undefined find no entry and end at the general
 * label, like a step that isn't listed.
 */
const keyOf = (keys: Keys, step: SyncStep | null | undefined): TextKey =>
  keys[step as SyncStep] ?? "Sys.Synchronization.Label";

export function prepareText(step: SyncStep | null | undefined): string {
  return text(keyOf(prepared, step));
}

export function stepText(itemName: string, step: SyncStep | null | undefined): string {
  return text(keyOf(running, step), itemName);
}

/** What a step has done of one item, below the step's own text. */
export function itemText(
  title: string,
  { itemsSynchronized, additionalInfo }: StepProgress,
  total: number | null | undefined,
  step: SyncStep | null | undefined,
): string {
  if (step === SyncSteps.BatchExportData) return title;
  const done = itemsSynchronized ?? 0;
  let count = "";
  // A total of 0 is still a total, so only null and undefined count as unknown. With 5 done of 20
  // the line is 5, the word between, 20.
  if (total !== null && total !== undefined) count = `${done}${text("Sys.Synchronization.ProcessFrom.Label")}${total}`;
  else if (step === SyncSteps.ImportData && done > 0)
    count = `${done}${text("Sys.Synchronization.ImportProgressItems")}`;
  // The count keeps its place even when it is empty: a title with additional info but no count has
  // an empty line between them.
  return [title, count, ...(additionalInfo ? [additionalInfo] : [])].join(lineBreak);
}
