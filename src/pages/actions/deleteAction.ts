/*
 * Asks the user, erases the record under a busy mask and then brings the open pages into line with
 * the loss. Without optimistic editing the execution ends when the answer arrives; with it, it
 * ends once the request is sent, and a later failure has to undo what the pages were told. Both
 * ways share one pair of closures, end and finish, which see to it that success is reported once.
 * Where the user goes next depends on the type of page the action was started from.
 */
import { busyMask } from "#controls/masks/busyMask";
import { watchMasked } from "#controls/masks/patience";
import { messageBox } from "#controls/messages/messageBox";
import type { Exception } from "#core/failures/exception";
import { ODataDeleteConstraintException } from "#core/failures/exceptions";
import { askUser } from "#core/services/messageBox";
import { text } from "#core/texts/texts";
import type { ProxyType } from "#core/vocabulary/enums";
import { ActionIcons, ChangeModes, type PageType, PageTypes } from "#core/vocabulary/pages";
import { applicationUtils } from "#data/application/applicationUtils";
import type { BaseModel } from "#data/models/baseModel";
import { findHold } from "#data/models/holds";
import type { DataOperation } from "#data/proxies/dataOperation";
import { QueryConfig } from "#data/queries/queryConfig";
import { getOperationConfigByOperation } from "#data/utilities/recordUtils";
import { router } from "#device/router/router";
import { noteFilesOfDetails } from "#sync/erasedFiles";
import { options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import type { PageHistoryItem } from "../navigation/pageHistoryItem";
import { pageNavigator } from "../navigation/pageNavigator";
import { ActionBase } from "./action";

interface DeleteData {
  cancellationId?: string;
  isCancelable?: boolean;
  asyncQueueId?: string;
  pageType?: PageType;
  proxyType?: ProxyType;
  proxy?: string;
  /** Options of the query. */
  queryConfig?: object;
}

/** Erases the record, if the user is sure. */
@published("Quovane.core.action.ActionDelete", { also: ["Quovane.ActionDelete"] })
export class ActionDelete extends options(ActionBase, {
  title: "Sys.Action.Delete.Caption" as string | null,
  iconCls: ActionIcons.Delete as string,
  changeMode: ChangeModes.Delete as number,
  useMask: false,
  /** Whether other pages hear of it, and the record's own page is left. */
  autoNavigation: true,
}) {
  override execute(record: BaseModel, actionData?: object | null): void {
    super.execute(record, actionData);
    askUser({ message: text("Sys.MessageBox.Confirmation.ToDeleteRecord"), isLoss: true }, (isSure) => {
      if (isSure) void this.erase(record, actionData ?? {});
      else this.executionEnd(false);
    });
  }

  /** With optimistic editing the record counts as gone as soon as the request is sent. */
  private async erase(record: BaseModel, data: DeleteData): Promise<void> {
    const { cancellationId = null, isCancelable, asyncQueueId, proxyType, proxy } = data;
    // The caller's options come last and so can replace the model's name and the batch setting.
    const queryConfig = QueryConfig.create({ modelName: record.modelName, isBatch: true, ...data.queryConfig });
    if (proxyType) record.setProxyType(proxyType);
    else if (proxy) record.setProxy(proxy);
    const isOptimistic = applicationUtils.useOptimisticEditing();
    // The last page is noted before the request, because leave has to know later whether the user
    // is still there.
    const page = pageNavigator.getAllHistoryItems().at(-1);
    let isEnded = false;
    // Must not run before watch is declared below, as reading it earlier would throw. The end is
    // told before the mask goes, so listeners run while the screen is still covered.
    const end = (success: boolean) => {
      isEnded = true;
      watch.end();
      this.executionEnd(success);
      busyMask.hide();
    };
    // With optimistic editing this is called twice, after the request and again on success. The
    // second call finds isEnded set and returns, otherwise the user would be taken back two pages.
    const finish = (operation?: DataOperation) => {
      if (isEnded) return;
      end(true);
      if (this.autoNavigation) leave(record.getPrimaryColumnValue(), page, data.pageType, operation);
    };
    busyMask.show();
    const watch = watchMasked(() => findHold(record));
    await noteFilesOfDetails(record);
    // An optimistic erase can't be cancelled and gets no cancellationId, since its success has
    // been reported by the time a cancellation could come.
    record.erase({
      queryConfig,
      ...(asyncQueueId && { asyncQueueId }),
      ...(isOptimistic ? { isCancelable: false } : { isCancelable: isCancelable ?? false, cancellationId }),
      afterRequest: (operation) => {
        if (isOptimistic) finish(operation);
      },
      success: () => finish(),
      failure: (exception) => {
        // If the end has been told already, the marks are taken back and the lists read again; it
        // can't be told a second time. The exception is shown in either case.
        if (isEnded) {
          markGone(record.getPrimaryColumnValue(), false);
          readListsAnew();
        } else end(false);
        messageBox.showException(explained(exception));
      },
      cancelled: () => {
        if (!isEnded) end(false);
      },
    });
  }
}

/** Goes back from the page of the record, which is gone, unless the user has done so, and has the others follow. */
function leave(
  recordId: unknown,
  page: PageHistoryItem | undefined,
  pageType: PageType | undefined,
  operation?: DataOperation,
): void {
  const operationConfig = getOperationConfigByOperation(operation);
  markGone(recordId, true);
  // If the noted page has gone, the user has left by himself. Going back again would lead one page
  // too far, so the pages are merely refreshed.
  if (page && !pageNavigator.isPresent(page)) {
    pageNavigator.refreshAllPages(operationConfig);
    return;
  }
  // What was typed there goes with the record.
  for (const item of openingsOf(recordId)) pageNavigator.getControllerOf(item)?.dropInput?.();
  // The pages before are marked ahead of going back, so that the one arrived at already knows it
  // is out of date.
  pageNavigator.markPreviousPagesAsDirty(operationConfig);
  // On a list the way leads back only if the last page belongs to the erased record. Otherwise the
  // list stays and is refreshed below.
  if (pageType === PageTypes.Preview || (pageType === PageTypes.Grid && page?.recordId === recordId)) {
    router.back();
    return;
  }
  if (pageType === PageTypes.Grid) pageNavigator.refreshLastPage(operationConfig);
  pageNavigator.refreshListBeside(page);
}

/** The way back leads past the pages on which the record was read. */
function markGone(recordId: unknown, isRecordGone: boolean): void {
  // Passing false lifts the mark again, for a record whose erasure was refused after its page had
  // been left.
  for (const item of openingsOf(recordId)) item.isRecordGone = isRecordGone;
}

const openingsOf = (recordId: unknown): PageHistoryItem[] =>
  pageNavigator.getAllHistoryItems().filter((item) => item.recordId === recordId);

/** They have dropped a record that is still there. */
function readListsAnew(): void {
  for (const item of pageNavigator.getAllHistoryItems()) {
    if (item.rawConfig.type !== PageTypes.Grid) continue;
    // The operation noted for the refresh told of a deletion that didn't take place, so it is
    // cleared before the list is read.
    item.refreshOperationConfig = null;
    pageNavigator.refreshPageDirtyData(item, true);
  }
}

/** What the server says of records that refer to this one helps nobody. */
function explained(exception: Exception): Exception {
  if (!(exception instanceof ODataDeleteConstraintException)) return exception;
  const { response, rawResponse } = exception;
  // The new exception is made without the old message but keeps the old one as innerException,
  // together with its response, so the details aren't lost.
  return ODataDeleteConstraintException.create({ innerException: exception, response, rawResponse });
}
