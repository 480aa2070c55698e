import type { List } from "#controls/list/list";
import { busyMask } from "#controls/masks/busyMask";
import { getMainController, openEditPage, openPreviewPage } from "#core/application/pageOpening";
import type { Exception } from "#core/failures/exception";
import type { PageConfig } from "#core/services/screenApplication";
import type { BaseModel } from "#data/models/baseModel";
import { RecordUpdater } from "#data/utilities/recordUpdater";
import type { OperationConfig } from "#data/utilities/recordUtils";
import { router } from "#device/router/router";
import type { ActionSettings } from "#pages/actions/action";
import { loadDetailDefaults, withOwner } from "#pages/defaults/detailRecord";
import { canLeave } from "#pages/navigation/leaving";
import { pageNavigator } from "#pages/navigation/pageNavigator";
import type { Gesture } from "#screen/gestures";
import type { ListRow } from "#screen/lists/listRow";
import { gridPage } from "#sdk/gridPage";
import { applicationConfig } from "#structure/applicationConfig";
import { Base, type ConfigOf } from "#toolkit/classes/base";
import { find, isOrDerives } from "#toolkit/classes/registry";
import { deepMerge } from "#toolkit/objects";
import type { ListPage } from "./listPage";
import type { Grid } from "./listPageView";

const columnOptions = [
  "primaryColumn",
  "secondaryColumn",
  "secondaryColumnLabel",
  "subtitleColumns",
  "groupColumns",
  "imageColumn",
  "defaultImage",
] as const;

/** The rows of the list: what they show, what a touch on them does, and how they follow what other pages have saved. */
export class ListRows extends Base {
  /** The list is about to make its rows. */
  beforeInitializeGrid(this: ListPage, grid: Grid): void {
    const config = gridPage.getConfig(this.modelClass);
    const columns = Object.fromEntries(columnOptions.map((name) => [name, config[name]]));
    // Without any columns the rows would be empty.
    columns.primaryColumn ??= this.modelClass.PrimaryDisplayColumnName ?? undefined;
    grid.setConfig({ ...columns, actions: this.getRecordActions(this.getActions()) } as ConfigOf<List>);
  }

  getRecordActions(this: ListPage, actions: readonly ActionSettings[]): ActionSettings[] {
    return actions.filter(({ isRecordAction }) => isRecordAction === true);
  }

  getSelectedRecord(this: ListPage): BaseModel | undefined {
    return this.getView()?.grid?.getSelection?.()[0] as BaseModel | undefined;
  }

  /** Marks the record that is shown beside the list, whatever led there. */
  markRecordBeside(this: ListPage): void {
    const list = this.getList();
    const id = pageNavigator.getRecordIdBeside(this.getPageHistoryItem());
    const record = id ? list?.store?.getById(id) : null;
    if (record) list?.select(record, false, true);
    else list?.deselectAll(true);
  }

  /** Shows what a record's own page has read, but for what is on its way to the server from here. */
  followRecord(this: ListPage, record: BaseModel): void {
    const row = this.getStore()?.getById(record.getId()) as BaseModel | undefined;
    if (!row) return;
    const columns = Object.keys(row.data).filter((column) => !row.isModified(column));
    RecordUpdater.create().update(row, record, columns);
  }

  // Touches

  /** False leaves the row as it is: the user hasn't decided yet what becomes of the page beside the list. */
  onItemTap(this: ListPage, list: List, _index: number, _row: ListRow, record: BaseModel, event: Gesture): boolean {
    event.stop();
    const id = record.getId();
    if (this.getSelectedRecord()?.getId() === id) return true;
    const open = () => {
      this.openPreviewPage(id);
      list.selectByTap(record);
      this.markRecordBeside();
    };
    if (!canLeave(pageNavigator.getChildrenHistoryItems(), open)) return false;
    this.openPreviewPage(id);
    return true;
  }

  onGridActionButtonTap(this: ListPage): void {}

  onGridDisclosureTap(this: ListPage, _list: List, actions: readonly ActionSettings[], record: BaseModel): void {
    this.getView()?.showActionsPicker(actions.map((action) => ({ ...action, record })));
  }

  onViewSwipeLeft(this: ListPage, { direction = "left" }: Gesture): void {
    getMainController()?.getView()?.toggleInDirection(direction);
  }

  /** Leads back from the list of a detail. */
  onViewSwipeRight(this: ListPage, { direction = "right" }: Gesture): void {
    if (this.isDetail()) router.leave();
    else getMainController()?.getView()?.toggleInDirection(direction);
  }

  // Pages of single records

  openPreviewPage(this: ListPage, recordId: unknown, modelName?: string | null, previewConfig?: PageConfig): void {
    const model = modelName || this.getModelName();
    if (!applicationConfig.getModelConfig(model).Preview) return;
    // What isn't a list opens records by itself.
    const open = () => this.openPreviewPage(recordId, modelName, previewConfig);
    if (!canLeave(pageNavigator.getChildrenHistoryItems(), open)) return;
    busyMask.show();
    this.getView()?.setActionsHidden(true);
    let isWaiting = true;
    // The page also calls each time that the user comes back to it.
    const uncover = () => {
      if (isWaiting) busyMask.hide();
      isWaiting = false;
    };
    const ends = { onPageLoaded: uncover, onPageGivenUp: uncover };
    openPreviewPage(model, deepMerge({ recordId, isStartRecord: true, ...ends }, previewConfig));
  }

  /** Without an identifier it is a new record's page. */
  openEditPage(this: ListPage, recordId?: unknown): void {
    this.getView()?.setActionsHidden(true);
    const detail = this.getDetailConfig();
    if (!detail || recordId) {
      openEditPage(this.getModelName(), { isStartRecord: true, recordId });
      return;
    }
    const turn = this.additions.begin();
    loadDetailDefaults(detail, {
      success: turn.only((data) => this.onDefaultDataLoaded(data)),
      failure: turn.only((exception: Exception) => {
        // The user stays here, and may try again.
        this.getView()?.setActionsHidden(false);
        this.onViewError(exception);
      }),
    });
  }

  /** The new record of a detail refers to the one from which the list was opened. */
  onDefaultDataLoaded(this: ListPage, data: Record<string, unknown>): void {
    const defaultRecordData = withOwner(data, this.getDetailConfig());
    openEditPage(this.getModelName(), { isStartRecord: true, defaultRecordData });
  }

  /** Beside the list, a record may be under way already. */
  executeAddAction(this: ListPage): void {
    const editPage = find("Quovane.controller.BaseEditPage");
    const last = pageNavigator.getLastPageController();
    if (editPage && last && isOrDerives(last, editPage)) return;
    const open = () => this.openEditPage();
    if (canLeave(pageNavigator.getChildrenHistoryItems(), open)) open();
  }

  // After a save or a deletion on another page

  updateRows(this: ListPage, { action, record, modifiedColumns }: OperationConfig): void {
    const store = this.getStore();
    if (!store || !record) return;
    if (action === "update") {
      const updater = RecordUpdater.create();
      for (const row of store.getRange()) updater.update(row as BaseModel, record, modifiedColumns);
    }
    if (record.modelName !== this.getModelName()) return;
    if (action === "create") {
      store.insert(0, record);
      this.getView()?.grid?.select?.(record, false, true);
    } else if (action === "destroy") {
      const row = store.getById(record.getId());
      if (row) store.remove(row);
    }
    this.markRecordBeside();
  }
}
