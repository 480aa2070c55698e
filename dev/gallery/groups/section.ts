/*
 * Builds on the preview group, whose pages it needs so that a record can open from the list, and
 * then opens the contacts' grid as the start page.
 */
import { openGridPage } from "../../../src/core/application/pageOpening";
import { type PageClasses, pageCache } from "../../../src/pages/navigation/pageCache";
import { applicationConfig } from "../../../src/structure/applicationConfig";
import { pageCode } from "../../../src/structure/revision/pageCode";
import { root } from "../../../src/toolkit/classes/registry";
import { environment } from "../../../src/toolkit/environment";
import type { Group } from "../gallery";
import { group as previewPage } from "./previewPage";

export const group: Group = {
  title: "Contacts, whose records open from their list",
  page: () => {
    const shown = previewPage.page?.();
    Object.assign(applicationConfig.getModelConfig("Contact"), { Grid: "ContactGrid" });
    environment.runScript(pageCode({ modelName: "Contact", pageType: "Grid" }));
    // Taken right after the script has run, since the page's classes are picked up from this one
    // shared place.
    pageCache.addItem("ContactGrid", root.LastLoadedPageData as PageClasses);
    openGridPage("Contact", { isStartPage: true });
    return shown as Element;
  },
};
