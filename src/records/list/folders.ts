/*
 * Joins a list page to its folders: picker records become plain descriptions that can be saved,
 * and descriptions become records again. The methods run with the page as `this` and share its
 * `folder`, `folderChoice` and `foldersDataInstance`. Choosing is left to `folderChoice`, which
 * calls back to have the conditions asked for and the folder saved. The picker gets one list for
 * each level on the way to the chosen folder; a list is read when the picker turns to it while it
 * is still empty, and the folder on that way is then selected.
 */
import type { FoldersPicker } from "#controls/filters/foldersPicker";
import type { List } from "#controls/list/list";
import { messageBox } from "#controls/messages/messageBox";
import { featureUtils } from "#core/application/featureUtils";
import type { Exception } from "#core/failures/exception";
import { ServerException } from "#core/failures/exceptions";
import { cancellableOperationManager } from "#core/operations/cancellableOperationManager";
import { serializer } from "#core/serializing/serializer";
import { constants } from "#core/vocabulary/constants";
import type { FolderType } from "#core/vocabulary/pages";
import { type AbstractFoldersData, makeProvider } from "#data/application/listProviders";
import type { BaseModel } from "#data/models/baseModel";
import { builtInModels } from "#data/models/systemModels";
import type { DataOperation } from "#data/proxies/dataOperation";
import type { AbstractFoldersStore } from "#data/stores/foldersStore";
import { Base } from "#toolkit/classes/base";
import type { LoadCallback } from "#toolkit/records/store";
import type { FolderDescription } from "./folderChoice";
import type { ListPage } from "./listPage";

const FolderItem = builtInModels["Quovane.model.FoldersModel"];

/** The folders of a list: where the user finds them, and what scripts call and replace of them. */
export class ListFolders extends Base {
  shouldUseFolderFilters(this: ListPage): boolean {
    return featureUtils.useFolderFilters() && this.filterPanelHasAnyModule();
  }

  getFoldersDataInstance(this: ListPage): AbstractFoldersData {
    // Made at the first use and kept on the page, so later calls share one provider.
    this.foldersDataInstance ??= makeProvider<AbstractFoldersData>(constants.FoldersDataClassName, this.getModelName());
    return this.foldersDataInstance;
  }

  /** The device can't tell what lies in a folder: what is read there isn't chosen by one. */
  hasFolderFilters(this: ListPage): boolean {
    // A folder without an id counts as none here.
    return Boolean(this.folder?.id) && !this.getUseCache();
  }

  getFolderFilters(this: ListPage): unknown {
    return this.folderFilters;
  }

  initializeFolderFilters(this: ListPage): Promise<Exception | null> {
    return this.folderChoice.askForFilters();
  }

  saveFolderProfileData(this: ListPage): void {
    // Null is passed on as it is, not as serialized text, when no folder is chosen.
    this.saveProfileData("FolderData", this.folder && serializer.serialize(this.folder));
  }

  /** Takes a folder of the picker, or null for none. */
  onFolderChange(this: ListPage, item: BaseModel | null): Promise<void> {
    this.getView()?.getFoldersPicker().hide();
    return this.folderChoice.choose(item && this.getFolderDataConfigFromRecord(item));
  }

  // Folders as they are kept, and as the picker has them

  getFolderDataConfigFromRecord(this: ListPage, item: BaseModel): FolderDescription {
    // A record of the picker wraps the folder: name and parent are on the item, id and type on the
    // nested record. The recursion over `Parent` keeps the whole chain up to the top level, which
    // is what later lets the picker open at the right depth without asking the server.
    const folder = item.get("Folder") as BaseModel;
    const parent = item.get("Parent") as BaseModel | null;
    return {
      id: folder.get("Id"),
      name: String(item.get("Name")),
      type: folder.get("FolderType") as FolderType,
      parent: parent && this.getFolderDataConfigFromRecord(parent),
    };
  }

  getRecordFromFolderDataConfig(this: ListPage, { id, name, type, parent }: FolderDescription): BaseModel {
    // The folder model gets its parent as a mere id, while the picker item below gets a full
    // record, which `pathTo` climbs.
    const values = { Id: id, Parent: parent?.id ?? null, FolderType: type };
    return FolderItem.create({
      Name: name,
      FolderType: type,
      Folder: this.getFoldersDataInstance().getFolderModel()?.create(values),
      Parent: parent && this.getRecordFromFolderDataConfig(parent),
    }) as BaseModel;
  }

  // The picker

  onFolderButtonTap(this: ListPage): void {
    this.showFolders();
  }

  /** Opens at the level of the chosen folder, from which the user can climb. */
  showFolders(this: ListPage): void {
    const view = this.getView();
    const picker = view?.getFoldersPicker();
    picker?.clearListCollection();
    picker?.on("listitemchanged", "onFoldersPickerListItemChanged", this);
    const chosen = this.folder && this.getRecordFromFolderDataConfig(this.folder);
    // The chosen folder itself is cut off, since it is to be seen among its siblings. With C
    // chosen in A > B > C the levels are A and B, so the lists are the top one, that of A and that
    // of B, and the last is activated. For a folder of the top level nothing is left, and `??
    // null` activates the top list.
    const levels: (BaseModel | null)[] = chosen ? pathTo(chosen).slice(0, -1) : [];
    for (const level of [null, ...levels]) this.addFoldersList(level, level === (levels.at(-1) ?? null));
    view?.showFoldersPicker();
  }

  addFoldersList(this: ListPage, item: BaseModel | null, shouldActivate: boolean): void {
    const store = this.getFoldersStore(item);
    if (store) this.getView()?.addFoldersList(store, item, shouldActivate);
  }

  getFoldersStore(this: ListPage, item: BaseModel | null): AbstractFoldersStore | undefined {
    // No item means the top level, for which the id is undefined.
    const store = this.getFoldersDataInstance().getStore(item ? folderIdOf(item) : undefined);
    return store?.setConfig({ parentRecord: item }).on("load", "onFoldersStoreLoad", this);
  }

  onFolderExpanded(this: ListPage, _list: List, item: BaseModel): void {
    this.addFoldersList(item, true);
  }

  onFoldersPickerListItemChanged(this: ListPage, _picker: FoldersPicker, item: BaseModel | null, list: List): void {
    // A list that already has records isn't read again. One without a store gives undefined here,
    // not 0, and is left alone too.
    if (list.store?.getCount() === 0) this.loadFoldersListStore(list, item);
  }

  /** The way to the chosen folder is marked on each level. */
  loadFoldersListStore(this: ListPage, list: List, item: BaseModel | null): void {
    const store = list.store as AbstractFoldersStore;
    // The id of the level's folder is part of the key, so cancelling the read of one level leaves
    // that of another running.
    const cancellationId = `${this.getCancellationId("foldersList")}${item?.getPrimaryColumnValue() ?? ""}`;
    const explain = (failure: unknown) =>
      list.explainAbsence(failure as Exception, () => this.loadFoldersListStore(list, item));
    const cancelled = (toldFailure?: unknown) => {
      if (list.isDestroyed) return;
      list.setMasked(false);
      // A plain cancellation just takes the mask away; the list gives a reason only when a failure
      // came with it.
      if (toldFailure !== undefined) explain(toldFailure);
    };
    const callback: LoadCallback = (_records, operation, successful) => {
      // The answer may come after the picker has dropped this list.
      if (list.isDestroyed) return;
      if (!successful) explain((operation as DataOperation).getError());
      if (!this.folder) return;
      // Holds the ids of the whole way, so that every level finds its own: with C chosen in A > B
      // > C the top list selects A, the list of A selects B, and that of B selects C.
      const ids = pathTo(this.getRecordFromFolderDataConfig(this.folder)).map(folderIdOf);
      const marked = store.getRange().find((record) => ids.includes(folderIdOf(record as BaseModel)));
      if (marked) list.select(marked);
    };
    list.on("destroy", () => cancellableOperationManager.cancel(cancellationId));
    store.clearData();
    // Favorites are asked for at the top level alone, where there is no item.
    store.load({ cancellationId, shouldLoadFavorites: !item, isCancelable: true, callback, cancelled });
  }

  onFoldersStoreLoad(
    this: ListPage,
    _store: AbstractFoldersStore,
    _records: unknown,
    success: boolean,
    operation: DataOperation,
  ): void {
    if (success) return;
    const exception = operation.getError() as Exception;
    // Other exceptions have no response to look into. Their text then becomes "undefined", which
    // doesn't match below, so the user is told of them.
    const response = exception instanceof ServerException ? (exception.response as { responseText?: unknown }) : null;
    if (!String(response?.responseText).includes("ItemNotFoundException")) messageBox.showException(exception);
  }
}

function folderIdOf(item: BaseModel): unknown {
  return (item.get("Folder") as BaseModel | null)?.get("Id");
}

/** The folder and those in which it lies, from the top level down. */
function pathTo(item: BaseModel): BaseModel[] {
  const parent = item.get("Parent") as BaseModel | null;
  // The parents come first and the item last, which `showFolders` relies on when it cuts off the
  // end.
  return [...(parent ? pathTo(parent) : []), item];
}
