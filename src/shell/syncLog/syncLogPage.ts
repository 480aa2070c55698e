/*
 * Runs the page that lists what the server refused, beside the logged changes. loadData fills both
 * lists, and each load then fetches the model classes that its rows lack; the end of an export
 * starts it again. A tap on an error row narrows the actions to those that apply and shows them in
 * a picker, each carrying its row. The chosen one arrives in onActionExecutionStart, which calls
 * the method for its name. An error may have lost its logged change, so several methods fall back
 * on the data kept with the error.
 */
import type { List } from "#controls/list/list";
import { busyMask } from "#controls/masks/busyMask";
import { messageBox } from "#controls/messages/messageBox";
import { checkConnection } from "#core/addresses/connectivity";
import { openPreviewPage } from "#core/application/pageOpening";
import { checkExceptionConfigProperty } from "#core/failures/configs";
import type { Exception } from "#core/failures/exception";
import { logger } from "#core/log/logger";
import { type TextKey, text } from "#core/texts/texts";
import { isValidGuid } from "#core/values/guid";
import { settingOf } from "#core/values/systemSettings";
import { LogActions, SyncRunType } from "#core/vocabulary/enums";
import { ActionIcons } from "#core/vocabulary/pages";
import { Filter } from "#data/filters/filter";
import type { RecordNamed } from "#data/models/typedRecords";
import { QueryConfig } from "#data/queries/queryConfig";
import type { BaseStore } from "#data/stores/baseStore";
import { emailManager } from "#device/facades/emailManager";
import type { ActionBase, ActionSettings } from "#pages/actions/action";
import { BasePage, type PageEvent } from "#pages/base/basePage";
import { pageNavigator } from "#pages/navigation/pageNavigator";
import type { ListRow } from "#screen/lists/listRow";
import { hears, reference, references } from "#screen/references";
import { applicationConfig } from "#structure/applicationConfig";
import { structureLoader } from "#structure/loading/structureLoader";
import { appStructureLoader, type StoredStructure } from "#structure/revision/structureReader";
import { LogManager, type LogRecord } from "#sync/changeLog/logManager";
import { ErrorLogManager } from "#sync/errorLog/errorLogManager";
import type { SyncQueueItem } from "#sync/queue/queueItem";
import { syncManager } from "#sync/queue/syncManager";
import type { RefusalData } from "#sync/refusals/judgement";
import { fetchRestoredFiles } from "#sync/restoredFiles";
import { isSilence, promised } from "#toolkit/answer";
import { published } from "#toolkit/classes/publish";
import { find } from "#toolkit/classes/registry";
import type { RecordModel } from "#toolkit/records/record";
import { tellOfRefusals } from "../mainPage/catchingUp";
import { BugReportSender } from "../reports/bugReportSender";
import type { SyncLogPageView } from "./syncLogPageView";

type ErrorRow = RecordNamed<"SysMobileSyncErrorLog">;

/**
 * The dotted names are read through the reference to the logged change. AdditionalData lies on the
 * error itself, so it still answers when that change is gone.
 */
const errorColumns = [
  "Title",
  "Text",
  "SysMobileLog",
  ...["ModelName", "RecordId", "ColumnNames", "Action"].map((name) => `SysMobileLog.${name}`),
  "AdditionalData",
];
const changeColumns = ["ModelName", "RecordId", "RecordPrimaryDisplayValue"];

/**
 * Names are compared whole, so an exception with any other name, even a related one, doesn't count
 * as a lack of rights.
 */
const rightsExceptions = ["Quovane.ODataSecurityException", "com.lumera.core.service.ServiceSecurityException"];

/** Lets the user mend, take back or report what the server refused. */
@published("Quovane.controller.MobileSyncLogPage")
@hears({ view: { refresh: "onViewRefresh" } })
export class SyncLogPage extends references(BasePage, { view: reference<SyncLogPageView>("#MobileSyncLogPage") }) {
  override loadData(): Promise<void> {
    const view = this.getView();
    if (!view) return Promise.resolve();
    // The old errors go before new ones are asked for, so that none can be acted on while the load
    // runs.
    view.getErrorListStore().clearData();
    this.loadRows(view.getErrorList(), "SysMobileSyncErrorLog", errorColumns, (rows) => this.noteRead(rows));
    this.loadRows(view.getExportDataList(), "SysMobileLog", changeColumns);
    // The promise is resolved at once. Both loads answer later through their callbacks, so whoever
    // awaits loadData can't count on the rows being there.
    return Promise.resolve();
  }

  /** What is read anew while the user is on another page, they haven't seen. */
  private noteRead(rows: readonly RecordModel[]): void {
    if (rows.length > 0 && pageNavigator.isPresent(this.getPageHistoryItem())) void ErrorLogManager.markRead(rows);
  }

  private loadRows(
    list: List,
    modelName: string,
    columns: readonly string[],
    loaded?: (rows: readonly RecordModel[]) => void,
  ): void {
    const queryConfig = QueryConfig.create({ modelName, columns, orderByColumns: ["CreatedOn"], isLogged: false });
    // The rows and the classes loaded for them share this id, so they can be cancelled together.
    const cancellationId = this.getCancellationId(modelName);
    // A null in place of rows is treated as an empty list.
    const callback = (rows: readonly RecordModel[] | null) => {
      this.nameModels(list, rows ?? [], cancellationId);
      loaded?.(rows ?? []);
    };
    (list.store as BaseStore).load({ queryConfig, isCancelable: true, cancellationId, callback });
  }

  /** A model is called by its caption, which only its class knows: other pages may not have needed that so far. */
  private nameModels(list: List, rows: readonly RecordModel[], cancellationId: string | null): void {
    // Changes carry ModelName and errors SysMobileLog.ModelName; an error without its change has
    // the name only in its kept data.
    const nameOf = (row: RecordModel) =>
      String(row.get("ModelName") || row.get("SysMobileLog.ModelName") || this.getData(row as ErrorRow)?.modelName);
    const isMissing = (name: string) => structureLoader.hasSchema(name) && !find(name);
    // Each class is asked for once, however many rows need it. With rows of Contact, Contact and
    // Picture, and Contact already registered, only Picture is loaded. Names without a schema are
    // left out.
    const modelNames = [...new Set(rows.map(nameOf))].filter(isMissing);
    if (modelNames.length > 0) {
      // captionOf gives the bare model name until the class is registered, so the rows are drawn
      // again once it is.
      structureLoader.loadModels({ modelNames, cancellationId, success: () => list.refresh() });
    }
  }

  override initializeActionManagerItems(): void {
    // These actions come without a mask. Reverting raises its own, but only after the user has
    // agreed.
    const add = (name: string, title: TextKey, iconCls: string) =>
      this.addActionIfExecutable({ name, title, iconCls, useMask: false });
    add("revertChanges", "Sys.SyncLogPage.RevertChangesActionTitle", ActionIcons.Undo);
    add("sendReport", "Sys.SyncLogPage.Send.Label", ActionIcons.SendLog);
    add("openRecordPage", "Sys.SyncLogPage.OpenRecord.Label", ActionIcons.OpenRecord);
    add("requestPermissions", "Sys.SyncLogPage.RequestPermissions.Label", "qv-action-request-permissions");
  }

  /** Each row has its own actions, and the page none. */
  override initializeView(view: SyncLogPageView): void {
    const list = view.getErrorList();
    list.on("itemtap", "onErrorListItemTap", this);
    list.on("disclosuretap", "onErrorListDisclosureTap", this);
    list.on("beforeitemupdate", "onBeforeErrorListItemUpdate", this);
    // The list keeps the actions, and the handlers for taps and row updates read them back from
    // it.
    list.setConfig({ actions: this.getActions() });
    // Failure counts as well as success, since a failed export may have left errors to show.
    for (const event of ["syncfinish", "syncfailed"]) syncManager.on(event, this.onSyncEnd, this);
  }

  /** Each export writes the log anew. */
  private onSyncEnd(_queue: unknown, { runType }: SyncQueueItem): void {
    if (runType === SyncRunType.Export) void this.loadData();
  }

  override onActionExecutionStart({ name, record }: ActionBase): void {
    // getAvailableActionsForRecord has put the row on the action; without it the methods below
    // would have nothing to work on.
    const row = record as ErrorRow;
    if (name === "revertChanges") this.revertChanges(row);
    else if (name === "sendReport") this.sendReport(row);
    else if (name === "openRecordPage") this.openRecordPage(row);
    else if (name === "requestPermissions") this.requestPermissions(row);
    else logger.warn(`Action '${name}' is not supported`);
  }

  override getAnalyticsEventProperties(config?: PageEvent | null): Required<PageEvent> {
    const event = super.getAnalyticsEventProperties(config);
    // Event and properties are copied, so the inherited objects stay unchanged while the active
    // tab is added.
    return { ...event, properties: { ...event.properties, TargetName: this.getView()?.getActiveTabId() } };
  }

  override async launch(): Promise<void> {
    await super.launch();
    await this.loadData();
  }

  // What can be done with a row

  /** Takes the user's change back, after a question. */
  revertChanges(row: ErrorRow): void {
    messageBox.showConfirmation({
      message: text("Sys.SyncLogPage.RevertChangesConfirmation"),
      isLoss: true,
      // The connection is checked after the answer, not before the question, as it may change
      // while the question stands. Without a connection nothing is reverted.
      yesCallback: () =>
        checkConnection((isConnected) => {
          if (isConnected) void this.revert(row);
        }),
    });
  }

  private async revert(row: ErrorRow): Promise<void> {
    busyMask.showImmediately();
    try {
      // The stored structure comes first because it names the models. The classes of all of them
      // are loaded before the revert starts, and a failure in any awaited step skips the rest.
      const { appMetadata } = await promised<StoredStructure>((answers) => appStructureLoader.load(answers));
      const modelNames = appMetadata.models;
      await promised<void>((answers) => structureLoader.loadModels({ modelNames, ...answers }));
      const logRecord = row.get("SysMobileLog") as unknown as LogRecord;
      const columns = ["Action", "ModelName", "RecordId"] as const;
      // Read before the revert, so that nothing later depends on the state in which it leaves the
      // log record. The action decides whether files are fetched: taking back a creation leaves no
      // record that could have any.
      const [action, modelName, recordId] = columns.map((name) => logRecord.get(name)) as [string, string, string];
      await promised<void>((answers) => LogManager.create().revert({ logRecord, ...answers }));
      // This happens before the pages are refreshed, so that they are drawn from the new state.
      ErrorLogManager.clearConflictedRecords();
      // Others than this one may show the record, too.
      pageNavigator.refreshAllPages();
      void tellOfRefusals();
      // Until its files are here, they are read at the server: nobody need wait.
      if (action !== LogActions.Create) void fetchRestoredFiles(modelName, recordId);
    } catch (error) {
      // Such an error is passed on without a message; the finally block still takes the mask away.
      if (isSilence(error)) throw error;
      messageBox.showException(error as Exception);
    } finally {
      busyMask.hide();
    }
  }

  sendReport(row: ErrorRow): void {
    // The filter limits the report to this one row; if it yields several messages, they are joined
    // into one text.
    ErrorLogManager.getSyncErrorMessages({
      filters: Filter.create({ property: "Id", value: row.getId() }),
      success: (messages) => BugReportSender.send(messages.join("\r\n")),
      failure: (exception) => void messageBox.showException(exception),
    });
  }

  openRecordPage(row: ErrorRow): void {
    // Relies on isApplicableOpenRecordPageAction, which offers the action only if there is a model
    // name with a preview page.
    openPreviewPage(String(row.get("SysMobileLog.ModelName")), { recordId: row.get("SysMobileLog.RecordId") });
  }

  requestPermissions(row: ErrorRow): void {
    const data = this.getData(row);
    // The change's own columns win, and the kept data fills the gaps. With the name Roof and the
    // id 42 the mail says "Roof (42)", without a name just "42".
    const name = row.get("SysMobileLog.RecordPrimaryDisplayValue") || data?.primaryDisplayValue;
    const id = row.get("SysMobileLog.RecordId") || data?.recordId;
    const to = settingOf("MobileEmailForPermissionRequests") as string | undefined;
    emailManager.sendEmail({
      to,
      subject: text("Sys.SyncLogPage.RequestPermissions.EmailSubject"),
      body: text("Sys.SyncLogPage.RequestPermissions.EmailTemplate", row.get("Title"), name ? `${name} (${id})` : id),
    });
  }

  // Which of it applies

  isApplicableAction({ name }: ActionSettings, row: ErrorRow): boolean {
    // A name that isn't listed here never applies, so a new action needs a branch here as well as
    // in onActionExecutionStart.
    if (name === "revertChanges") return this.isApplicableRevertChangesAction(row);
    if (name === "sendReport") return this.isApplicableSendReportAction(row);
    if (name === "openRecordPage") return this.isApplicableOpenRecordPageAction(row);
    return name === "requestPermissions" && this.isApplicableRequestPermissionsAction(row);
  }

  isApplicableRevertChangesAction(row: ErrorRow): boolean {
    // Without a valid id there is no logged change that could be taken back.
    return isValidGuid(row.get("SysMobileLog.Id") as string | null);
  }

  /** Of some failures support needn't hear. */
  isApplicableSendReportAction(row: ErrorRow): boolean {
    const type = this.getExceptionType(row);
    // A native type has no class in the registry, so its name is passed on as it is. If a type
    // can't be found at all, the report stays available.
    const exception = this.isNativeException(type) ? type : find<typeof Exception>(type);
    return !exception || !checkExceptionConfigProperty(exception, "showReportButton", false);
  }

  isApplicableOpenRecordPageAction(row: ErrorRow): boolean {
    const modelName = row.get("SysMobileLog.ModelName");
    // A deleted record can't be opened, and neither can one whose model name is lost along with
    // its change.
    const isErased = row.get("SysMobileLog.Action") === LogActions.Delete;
    return !isErased && Boolean(modelName) && applicationConfig.hasPreviewPage(String(modelName));
  }

  isApplicableRequestPermissionsAction(row: ErrorRow): boolean {
    return this.isSecurityException(this.getExceptionType(row));
  }

  private getData(row: ErrorRow): Partial<RefusalData> | null | undefined {
    // The text is parsed anew at each call. The result can be undefined without a view or null for
    // unreadable data, so callers must use optional access.
    return this.getView()?.parseAdditionalData(row.get("AdditionalData"));
  }

  private getExceptionType(row: ErrorRow): string {
    // Callers get text in every case and can search it without a check for null.
    return this.getData(row)?.exceptionType ?? "";
  }

  isSecurityException(typeName: string): boolean {
    return rightsExceptions.includes(typeName);
  }

  /** Whether the device's own synchronization has reported it. */
  isNativeException(typeName: string): boolean {
    return typeName.includes("com.lumera");
  }

  /** The actions that apply to a row, each for this row. */
  getAvailableActionsForRecord(row: ErrorRow, actions: readonly ActionSettings[]): ActionSettings[] {
    // Each action is copied before it gets its row. The list's action objects serve all its rows,
    // and writing to them would tie them to the row tapped last.
    return actions
      .filter((action) => this.isApplicableAction(action, row))
      .map((action) => ({ ...action, record: row }));
  }

  showRecordActions(row: ErrorRow, actions: readonly ActionSettings[]): void {
    const available = this.getAvailableActionsForRecord(row, actions);
    // Where no action applies, no empty picker opens.
    if (available.length > 0) this.getView()?.showActionsPicker(available);
  }

  // The lists

  onErrorListItemTap(list: List, _index: number, _row: ListRow, record: ErrorRow): void {
    this.showRecordActions(record, list.actions as ActionSettings[]);
  }

  onErrorListDisclosureTap(_list: List, actions: readonly ActionSettings[], record: ErrorRow): void {
    this.showRecordActions(record, actions);
  }

  onBeforeErrorListItemUpdate(list: List, row: ListRow, index: number): void {
    const record = list.store?.getAt(index) as ErrorRow | null;
    const actions = (list.actions ?? []) as ActionSettings[];
    // The row gets its disclosure mark only if at least one action applies, the same test that
    // fills the picker. A missing record or a list without actions gives no mark.
    row.setConfig({ disclosure: actions.some((action) => record && this.isApplicableAction(action, record)) });
  }

  onViewRefresh(): void {
    void this.loadData();
  }
}
