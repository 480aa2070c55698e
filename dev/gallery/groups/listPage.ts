/*
 * Runs a section's list page on records in memory. The controller and the view are published under
 * names, and the group passes the same names to openPage. The view brings the store of the list,
 * while the controller brings folders and summaries. List and totals draw on one array of
 * contacts, made once when the module loads.
 */
import { openPage } from "../../../src/core/application/pageOpening";
import { FolderType, type PageType, PageTypes } from "../../../src/core/vocabulary/pages";
import {
  AbstractFoldersData,
  AbstractSummariesData,
  type FolderFiltersConfig,
  type SummaryItem,
} from "../../../src/data/application/listProviders";
import type { BaseModelClass } from "../../../src/data/models/baseModel";
import { BaseStore } from "../../../src/data/stores/baseStore";
import { AbstractFoldersStore, type FavoritesConfig } from "../../../src/data/stores/foldersStore";
import { ListPage } from "../../../src/records/list/listPage";
import { ListPageView } from "../../../src/records/list/listPageView";
import { reference, references } from "../../../src/screen/references";
import { actions } from "../../../src/sdk/actions";
import { gridPage } from "../../../src/sdk/gridPage";
import { options } from "../../../src/toolkit/classes/options";
import { published } from "../../../src/toolkit/classes/publish";
import { Contact, makeContacts } from "../contacts";
import type { Group } from "../gallery";
import { showMainPage } from "../mainPage";
import { MemoryProxy } from "../memoryProxy";

const contacts = makeContacts(240);

/** Totals over all contacts, one of which nobody knows. */
class Totals extends AbstractSummariesData {
  override getProfileKey() {
    return undefined;
  }

  /**
   * Captions and values come together here, so both requests are answered with the same items.
   */
  override async getConfigs() {
    return this.getValues();
  }

  /**
   * Adds up the calls anew at each request. A single contact whose Calls is no number would turn
   * the sum into NaN. The last item has a caption but no value, which is how an unknown total is
   * expressed.
   */
  override async getValues(): Promise<SummaryItem[]> {
    const calls = contacts.reduce((sum, contact) => sum + Number(contact.get("Calls")), 0);
    return [{ caption: "Contacts", value: contacts.length }, { caption: "Calls", value: calls }, { caption: "Visits" }];
  }
}

class FoldersStore extends AbstractFoldersStore {
  /**
   * There are no favorites to fetch, but the callback must still run, since the caller learns from
   * it that loading is over.
   */
  override loadFavorites({ callback }: FavoritesConfig): void {
    callback();
  }
}

/** One folder at the top level, in which all contacts are. */
class Folders extends AbstractFoldersData {
  override getFolderModel(): BaseModelClass {
    return Contact as BaseModelClass;
  }

  override getStore(): AbstractFoldersStore {
    // The order counts: the store has to exist before it can create the folder's record, and the
    // proxy needs that record. So the store starts without a proxy and gets it last.
    const store = FoldersStore.create({ autoSetProxy: false });
    const Folder = Contact.create({ Id: "all" });
    const folder = store.createRecord({ Id: "all", Name: "Everybody", FolderType: FolderType.Static, Folder });
    return store.setConfig({ proxy: MemoryProxy.create({ records: [folder] }) as never });
  }

  /**
   * Null stands for no filter at all, which is why the folder holds every contact.
   */
  override getFilters({ success }: FolderFiltersConfig): void {
    success?.(null);
  }
}

/** A section with all that a list page offers. It forgets what is chosen. */
@published("Quovane.controller.GalleryPeople")
export class GalleryPeople extends references(ListPage, { view: reference<ListPageView>("#GalleryPeople") }) {
  static override Model = Contact as BaseModelClass;

  override getDefaultTitle(): string {
    return "Contacts";
  }

  override getIsExtendedFiltersEnabled(): boolean {
    return true;
  }

  override shouldUseFolderFilters(): boolean {
    return true;
  }

  /**
   * Made at the first call and kept in the field, so later calls get the same instance.
   */
  override getFoldersDataInstance(): AbstractFoldersData {
    this.foldersDataInstance ??= Folders.create();
    return this.foldersDataInstance;
  }

  override shouldUseSummaries(): boolean {
    return true;
  }

  override getSummariesDataInstance(): AbstractSummariesData {
    this.summariesDataInstance ??= Totals.create();
    return this.summariesDataInstance;
  }

  /**
   * Hands over an empty profile and waits for the callback, so the promise settles after the work
   * done there. As saving does nothing, each opening starts from the defaults.
   */
  override async loadProfileData(callback: Parameters<ListPage["loadProfileData"]>[0]): Promise<void> {
    await callback({});
  }

  override saveProfileData(): void {}
}

@published("Quovane.view.GalleryPeople")
export class GalleryPeopleView extends options(ListPageView, {
  id: "GalleryPeople",
  pageType: PageTypes.Grid as PageType | null,
}) {
  /**
   * The grid's settings come after the spread and so replace any that were passed in. They must be
   * complete before the base class takes the configuration. Each view gets its own store and proxy
   * over the shared contacts.
   */
  override initConfig(config: Record<string, unknown>): void {
    const proxy = MemoryProxy.create({ records: contacts });
    const store = BaseStore.create({ model: Contact, proxy: proxy as never, autoSetProxy: false });
    super.initConfig({ ...config, grid: { id: "people", store } });
  }
}

function configure(): void {
  gridPage.setSubtitleColumns(Contact, ["JobTitle", "Account"]);
  gridPage.setImageColumn(Contact, "Photo");
  gridPage.setSearchColumns(Contact, ["Name"]);
  actions.add(Contact, { name: "Call", title: "Call", isVisibleInGrid: true, isRecordAction: true });
}

export const group: Group = {
  title: "A section's list page",
  // The columns and the action are registered first, so that they are in place when the list is
  // built. The main page comes next, because the start page opens inside it.
  page: () => {
    configure();
    const classes = { controllerName: "Quovane.controller.GalleryPeople", viewXClass: "Quovane.view.GalleryPeople" };
    const page = showMainPage(classes.controllerName);
    openPage({ ...classes, isStartPage: true });
    return page;
  },
};
