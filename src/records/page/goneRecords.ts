import { busyMask } from "#controls/masks/busyMask";
import { checkDbSystemError } from "#core/failures/create";
import type { Exception } from "#core/failures/exception";
import { ItemNotFoundException, ODataItemNotFoundException, SqlProxyException } from "#core/failures/exceptions";
import { DBSystemError } from "#core/vocabulary/server";
import type { BaseModel } from "#data/models/baseModel";
import { findAgain } from "#data/utilities/readAgain";
import { isMissingRecord } from "#database/proxy/changeLog";
import type { PageHistoryItem } from "#pages/navigation/pageHistoryItem";
import { pageNavigator } from "#pages/navigation/pageNavigator";
import { isSilence } from "#toolkit/answer";

/** Whether a save was refused since something that it changes isn't there: the record, or one of its details. */
export function isMissed(exception: Exception): boolean {
  const { innerException } = exception;
  if (exception instanceof SqlProxyException) return innerException !== null && isMissingRecord(innerException);
  return exception instanceof ItemNotFoundException || exception instanceof ODataItemNotFoundException;
}

/** Whether a save was refused since something to which it refers isn't there: what was added to a record may have lost that. */
export const isOwnerMissed = (exception: Exception): boolean =>
  checkDbSystemError(DBSystemError.ForeignKey, exception.getMessage() ?? "");

/** Asks whether a record is gone. Where nobody answers, nothing is known. */
export async function isGone(record: BaseModel): Promise<boolean> {
  busyMask.show();
  try {
    return !(await findAgain(record, { columns: [record.getIdProperty()], proxyType: record.getProxyType() }));
  } catch (error) {
    if (isSilence(error)) throw error;
    return false;
  } finally {
    busyMask.hide();
  }
}

/** The openings of pages that have shown a record. */
export const findOpenings = (modelName: string, recordId: unknown): PageHistoryItem[] =>
  pageNavigator
    .getAllHistoryItems()
    .filter(({ record }) => record?.modelName === modelName && record.getId() === recordId);

/** Has pages show a record as the device has it now. The given opening may not have shown it yet. */
export function readOpeningsAnew(modelName: string, recordId: unknown, opening: PageHistoryItem): void {
  const openings = [opening, ...findOpenings(modelName, recordId)];
  const others = pageNavigator.getAllHistoryItems().filter((item) => !openings.includes(item));
  pageNavigator.refreshAllPages(null, others);
}

/** The way back leads past the pages on which the record is read, and no list goes on showing it. */
export function leaveOut(modelName: string, recordId: unknown): void {
  for (const item of findOpenings(modelName, recordId)) item.isRecordGone = true;
  pageNavigator.markPreviousPagesAsDirty();
  pageNavigator.refreshListBeside(pageNavigator.getPresentItem());
}
