/*
 * Runs three pages that lead to one another: a list of contacts, a single contact and a form for
 * editing. One function opens them all, deriving the published names of controller and view from a
 * short name. The record travels along as recordId, which the controllers read back from the
 * page's history item and use as a position in the shared array. A common base class supplies
 * titles and actions.
 */
import { List } from "../../../src/controls/list/list";
import { openPage } from "../../../src/core/application/pageOpening";
import { PagePosition } from "../../../src/core/vocabulary/pages";
import { BasePage } from "../../../src/pages/base/basePage";
import { BasePageView } from "../../../src/pages/base/basePageView";
import type { PageSettings } from "../../../src/pages/pageSettings";
import { Button } from "../../../src/screen/button";
import { Container } from "../../../src/screen/container";
import { TextField } from "../../../src/screen/fields/textField";
import { reference, references } from "../../../src/screen/references";
import { options } from "../../../src/toolkit/classes/options";
import { published } from "../../../src/toolkit/classes/publish";
import { Store } from "../../../src/toolkit/records/store";
import { Contact, makeContacts } from "../contacts";
import type { Group } from "../gallery";
import { showMainPage } from "../mainPage";

const contacts = makeContacts(60);
const { Primary, Secondary } = PagePosition;

/** Opens a page after the present one, or as a section. */
function open(name: string, config: PageSettings): void {
  const classes = { controllerName: `Quovane.controller.Gallery${name}`, viewXClass: `Quovane.view.Gallery${name}` };
  openPage({ ...classes, ...config });
}

/** What the pages have in common: a title, and actions that open the page for editing. */
class GalleryPage extends BasePage {
  /**
   * Subclasses override this to offer actions. The form for editing doesn't, and so has none.
   */
  getPossibleActions(): string[] {
    return [];
  }

  override initializeActionManagerItems(): void {
    for (const name of this.getPossibleActions()) {
      // The name serves as title too, and in lower case as part of the icon's class: "Phone" gives
      // x-action-phone.
      this.addActionIfExecutable({ name, title: name, iconCls: `x-action-${name.toLowerCase()}`, useMask: false });
    }
  }

  /**
   * Doesn't ask which action was started, so even "Delete" only opens the form, for the same
   * record. On the list of contacts "Add" has no record to pass on, and the form opens with
   * position 0.
   */
  override onActionExecutionStart(): void {
    open("Edit", { recordId: this.getRecordId(), pagePosition: Secondary });
  }

  /**
   * Without a history item, or without an id in it, the result is 0, the first contact.
   */
  getRecordId(): number {
    return Number(this.getPageHistoryItem()?.recordId ?? 0);
  }

  /**
   * The position must lie between 0 and 59. Beyond that there is no contact, and the title would
   * read "undefined".
   */
  override getDefaultTitle(): string {
    return String(contacts[this.getRecordId()]?.get("Name"));
  }

  /**
   * The title is set before the base class launches the page. It depends on the history item,
   * which therefore has to exist by now.
   */
  override launch(): Promise<void> {
    this.initializeNavigationTitle();
    return super.launch();
  }
}

@published("Quovane.controller.GalleryContacts")
export class GalleryContacts extends references(GalleryPage, { view: reference<BasePageView>("#GalleryContacts") }) {
  override getPossibleActions(): string[] {
    return ["Add"];
  }

  override getDefaultTitle(): string {
    return "Contacts";
  }
}

@published("Quovane.view.GalleryContacts")
export class GalleryContactsView extends options(BasePageView, { id: "GalleryContacts", layout: { type: "fit" } }) {
  override initialize(): void {
    super.initialize();
    const store = Store.create({ model: Contact, data: contacts });
    const list = List.create({ store, primaryColumn: "Name", subtitleColumns: ["JobTitle"], imageColumn: "Photo" });
    // What arrives here is later used as a position in contacts, so the store must keep the order
    // of that array.
    list.on("itemtap", (_list, recordId) => {
      open("Contact", { recordId, isStartRecord: true, pagePosition: Secondary });
    });
    this.add(list);
  }

  /**
   * The list scrolls, not the page around it, so its scroller is passed off as the page's own.
   * Before the list is added the answer is null.
   */
  override getScroller() {
    return this.down<List>("list")?.scrollable ?? null;
  }
}

@published("Quovane.controller.GalleryContact")
export class GalleryContact extends references(GalleryPage, { view: reference<BasePageView>("#GalleryContact") }) {
  override getPossibleActions(): string[] {
    return ["Phone", "Email", "Edit", "Copy", "Delete"];
  }
}

@published("Quovane.view.GalleryContact")
export class GalleryContactView extends options(BasePageView, { id: "GalleryContact" }) {
  override initialize(): void {
    super.initialize();
    const colleague = {
      text: "Next contact",
      // A fixed position: the eighth contact opens, whichever one is on show.
      handler: () => open("Contact", { recordId: 7, pagePosition: Secondary }),
    };
    const others = { text: "Colleagues", handler: () => open("Contacts", { pagePosition: Primary }) };
    const items = [colleague, others].map((config) => Button.create({ ...config, cls: "x-button-secondary" }));
    this.add(Container.create({ cls: "gallery-buttons", items }));
  }
}

/**
 * Adds nothing to the base class, so its title is the name of the contact being edited.
 */
@published("Quovane.controller.GalleryEdit")
export class GalleryEdit extends references(GalleryPage, { view: reference<BasePageView>("#GalleryEdit") }) {}

@published("Quovane.view.GalleryEdit")
export class GalleryEditView extends options(BasePageView, { id: "GalleryEdit" }) {
  override initialize(): void {
    super.initialize();
    const items = ["Name", "Telephone", "City"].map((label) => TextField.create({ label }));
    this.add(Container.create({ cls: "gallery-buttons", items }));
  }
}

export const group: Group = {
  title: "Pages that open each other",
  // The main page has to be there first, since the list of contacts opens within it as the start
  // page.
  page: () => {
    const page = showMainPage();
    open("Contacts", { isStartPage: true });
    return page;
  },
};
