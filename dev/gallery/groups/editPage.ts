/*
 * Sets up a small application in which a contact can be opened for editing or added. A start page
 * with two buttons stands for the list, and GalleryCard for the page that shows a contact. Pages
 * are found by name through pageCache, so the group fills the cache before it opens the start
 * page. The names in the published decorators, in classesOf and in the view references have to
 * agree.
 */
import { openEditPage, openPage } from "../../../src/core/application/pageOpening";
import { type CardViewMode, PagePosition, type PageType } from "../../../src/core/vocabulary/pages";
import type { BaseModel, BaseModelClass } from "../../../src/data/models/baseModel";
import { modelUtils } from "../../../src/data/models/modelUtils";
import { BasePage } from "../../../src/pages/base/basePage";
import { BasePageView } from "../../../src/pages/base/basePageView";
import { type PageClasses, pageCache } from "../../../src/pages/navigation/pageCache";
import { BaseRecordPage } from "../../../src/records/page/baseRecordPage";
import { BaseRecordPageView } from "../../../src/records/page/baseRecordPageView";
import { Button } from "../../../src/screen/button";
import { Container } from "../../../src/screen/container";
import { reference, references } from "../../../src/screen/references";
import { pageCode } from "../../../src/structure/revision/pageCode";
import { options } from "../../../src/toolkit/classes/options";
import { published } from "../../../src/toolkit/classes/publish";
import { root } from "../../../src/toolkit/classes/registry";
import { environment } from "../../../src/toolkit/environment";
import { companyRecord, resetCompany } from "../company";
import type { Group } from "../gallery";
import { showMainPage } from "../mainPage";

/** Stands for a list of contacts. */
@published("Quovane.controller.GalleryDesk")
export class GalleryDesk extends references(BasePage, { view: reference<BasePageView>("#GalleryDesk") }) {
  /**
   * The new title makes it visible that the page has loaded its data again. Without a view the
   * title is skipped, but the data is loaded all the same.
   */
  override loadData(): Promise<void> {
    this.getView()?.navigationPanel?.setConfig({ title: "Contacts, read anew" });
    return super.loadData();
  }
}

/** Stands for the page on which a contact is read: shows a record's values as the base of all such pages does. */
@published("Quovane.controller.GalleryCard")
export class GalleryCard extends references(BaseRecordPage, { view: reference<BaseRecordPageView>("#GalleryCard") }) {
  /**
   * The mode matches the ending of the key ContactPreview, under which the group caches this page.
   */
  override getViewMode(): CardViewMode {
    return "Preview";
  }

  /**
   * Reads the record at the time of the call; while there is none, the text would end in
   * "undefined".
   */
  override getDefaultTitle(): string {
    return `Contact ${this.record?.get("Name")}`;
  }

  /**
   * The order matters: the title is made from the record, so it is renewed after the base class
   * has taken the new one.
   */
  override doSetRecord(record: BaseModel): void {
    super.doSetRecord(record);
    this.initializeNavigationTitle();
  }
}

@published("Quovane.view.GalleryCard")
export class GalleryCardView extends options(BaseRecordPageView, { id: "GalleryCard" }) {}

@published("Quovane.view.GalleryDesk")
export class GalleryDeskView extends options(BasePageView, {
  id: "GalleryDesk",
  navigationPanel: { title: "Contacts" },
}) {
  override initialize(): void {
    super.initialize();
    // Read when the view is built, so the company's records have to be there before the page
    // opens.
    const recordId = companyRecord("Contact").getId();
    const change = { text: "Change Andrea", handler: () => openEditPage("Contact", { recordId }) };
    const add = { text: "New contact", handler: () => openEditPage("Contact", {}) };
    const items = [change, add].map((config) => Button.create({ ...config, cls: "x-button-secondary" }));
    this.add(Container.create({ cls: "gallery-buttons", items }));
  }
}

/**
 * Builds the names by which a page's two classes are published: GalleryDesk gives those ending in
 * controller.GalleryDesk and view.GalleryDesk.
 */
const classesOf = (page: string) => ({
  controllerName: `Quovane.controller.${page}`,
  viewXClass: `Quovane.view.${page}`,
});

/** Readies the generated page of a model, as loading its script does. */
export function cacheModelPage(modelName: string, pageType: PageType): void {
  // The script leaves its classes in root.LastLoadedPageData, one place for all pages, so they are
  // read directly after it and before another script runs. Contact and Edit are cached as
  // ContactEdit.
  environment.runScript(pageCode({ modelName, pageType }));
  pageCache.addItem(`${modelName}${pageType}`, root.LastLoadedPageData as PageClasses);
}

export const group: Group = {
  title: "A contact is changed and saved",
  page: () => {
    const page = showMainPage();
    companyRecord("Contact");
    resetCompany();
    for (const modelName of ["Contact", "Deal"]) cacheModelPage(modelName, "Edit");
    // Set here and not in the class, because the model is looked up by name when the group is
    // shown.
    GalleryCard.Model = modelUtils.getClass("Contact") as BaseModelClass;
    pageCache.addItem("ContactPreview", classesOf("GalleryCard"));
    // Comes last, as the buttons of this page lead to the pages cached above.
    openPage({ ...classesOf("GalleryDesk"), isStartPage: true, pagePosition: PagePosition.Primary });
    return page;
  },
};
