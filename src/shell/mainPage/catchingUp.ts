import { areDatesEqual } from "#core/dates/calendar";
import { SyncException, SyncExceptionTypes } from "#core/failures/exceptions";
import { logger } from "#core/log/logger";
import { currentUserInfo } from "#core/user/currentUserInfo";
import { SyncRunType } from "#core/vocabulary/enums";
import { applicationUtils } from "#data/application/applicationUtils";
import { isDeviceAlone } from "#data/proxies/deviceOrServer";
import { mobileSettingsManager, type SettingsRow } from "#database/settings/settingsManager";
import { Connection } from "#device/facades/connection";
import { type SyncRecord, syncService } from "#device/facades/syncService";
import { pageCache } from "#pages/navigation/pageCache";
import type { PageHistoryItem } from "#pages/navigation/pageHistoryItem";
import { pageNavigator } from "#pages/navigation/pageNavigator";
import { ListPage } from "#records/list/listPage";
import { BaseRecordPage } from "#records/page/baseRecordPage";
import { BasePreviewPage } from "#records/preview/basePreviewPage";
import { whenNotTyping } from "#screen/focus";
import { lookupCache } from "#structure/loading/lookupCache";
import { syncServiceProgress } from "#sync/background/syncServiceProgress";
import { areConflictsShown, showNotification, withdrawConflicts } from "#sync/entry/outcomes";
import { ErrorLogManager } from "#sync/errorLog/errorLogManager";
import { takeNews } from "#sync/errorLog/news";
import type { SyncQueueItem } from "#sync/queue/queueItem";
import { isSilence, promised } from "#toolkit/answer";
import { environment } from "#toolkit/environment";
import { core } from "../launch/core";

/**
 * Reads anew what a synchronization in the background has changed under the open pages, but no list while the user types there.
 * The page of a record waits for that by itself.
 */
export async function readAllAnew(): Promise<void> {
  try {
    ErrorLogManager.clearConflictedRecords();
    await promised<void>((answers) => core.updateSettings(answers));
    await promised<void>((answers) => applicationUtils.loadSysSettings(answers));
    const modelNames = lookupCache.cache;
    lookupCache.clear();
    await promised<void>((answers) => lookupCache.load({ modelNames, ...answers }));
  } catch (error) {
    if (!isSilence(error)) logger.error(error as Error);
  }
  readPagesAnew();
}

/** For a user who comes back: the phone may have synchronized by itself meanwhile, or is still at it. */
export async function catchUp(): Promise<void> {
  void tellOfRefusals();
  try {
    const { isStarted, isCancelable } = await promised<SyncRecord>((answers) => syncService.getSyncData(answers));
    if (isStarted && !isCancelable) return syncServiceProgress.observe();
    const row = await promised<SettingsRow | null>((answers) => mobileSettingsManager.load(answers));
    if (!row || Number(row.get("LastSyncDate")) === Number(currentUserInfo.lastSyncDate)) return;
  } catch (error) {
    if (!isSilence(error)) logger.warn(error);
    return;
  }
  await readAllAnew();
}

/** The day of the start, or of the last return: lists may have been read for that. */
let readDay = new Date(environment.now());

/**
 * What belonged to today may be yesterday's by now. Nobody has asked for that: where the server can't be reached yet, the pages
 * stay as they are instead of giving way to the one that says so.
 */
export function readListsOfNewDay(): void {
  const isRead = () => areDatesEqual(new Date(environment.now()), readDay);
  const read = () => {
    if (isRead()) return;
    readDay = new Date(environment.now());
    for (const page of findPages()) {
      const view = page instanceof ListPage && page.getView();
      if (view) whenNotTyping(view.element.dom, () => void (page.isClosed() || page.loadData()));
    }
  };
  if (isRead()) return;
  if (!applicationUtils.isOnlineMode() || isDeviceAlone()) read();
  else Connection.ping({ success: read });
}

const findPages = () => pageNavigator.getAllHistoryItems().map((item) => pageNavigator.getControllerOf(item));

/** What others have done to the records that are open, the device's copies don't have. */
export function followServer(): void {
  Connection.updateConnectionInfo(() => {
    const pages = findPages().filter((page) => page instanceof BaseRecordPage);
    // Several pages may show a record, and hear of its changes together.
    const byRecord = new Map(pages.map((page) => [page.recordId, page]));
    for (const page of byRecord.values()) void page.followServer();
  });
}

/** The server can be asked again: it gets what was written in place meanwhile. */
export function sendUnheard(): void {
  for (const page of findPages()) if (page instanceof BasePreviewPage) page.sendUnheard();
}

/** A full run within this page tells of its end in its own way. */
export function onExportEnd(_queue: unknown, { runType }: SyncQueueItem): void {
  if (runType === SyncRunType.Export) void tellOfRefusals();
}

/**
 * Tells of what the server refused of changes that were sent without the user: who made them has gone on long ago. What the user
 * has heard in another way is no news.
 */
export async function tellOfRefusals(): Promise<void> {
  const { count, undone } = await takeNews();
  if (undone > 0) readPagesAnew();
  if (count > 0) showNotification(SyncException.create({ type: SyncExceptionTypes.ExportConflict }));
  else if (areConflictsShown() && !(await ErrorLogManager.hasLogs())) withdrawConflicts();
}

function readPagesAnew(): void {
  pageNavigator.refreshAllPages(null, pageNavigator.getAllHistoryItems().filter(isTypedIn));
}

function isTypedIn({ pageSchemaName, record }: PageHistoryItem): boolean {
  if (record) return false;
  const field = document.activeElement;
  const view = pageCache.getItem(pageSchemaName)?.view;
  return Boolean(field?.matches("input, textarea, [contenteditable]") && view?.element.dom.contains(field));
}
