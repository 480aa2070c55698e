/*
 * Opens the edit group's page first, then caches the preview pages of contacts and deals and opens
 * a contact's preview.
 */
import { openPreviewPage } from "../../../src/core/application/pageOpening";
import { companyRecord } from "../company";
import type { Group } from "../gallery";
import { cacheModelPage, group as editPage } from "./editPage";

export const group: Group = {
  title: "A contact is read, and changed in place",
  page: () => {
    const shown = editPage.page?.();
    for (const modelName of ["Contact", "Deal"]) cacheModelPage(modelName, "Preview");
    openPreviewPage("Contact", { recordId: companyRecord("Contact").getId() });
    // Still the element that the edit group answered.
    return shown as Element;
  },
};
