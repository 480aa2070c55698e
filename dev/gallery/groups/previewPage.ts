import { openPreviewPage } from "../../../src/core/application/pageOpening";
import { type PageClasses, pageCache } from "../../../src/pages/navigation/pageCache";
import { pageCode } from "../../../src/structure/revision/pageCode";
import { root } from "../../../src/toolkit/classes/registry";
import { environment } from "../../../src/toolkit/environment";
import { companyRecord } from "../company";
import type { Group } from "../gallery";
import { group as editPage } from "./editPage";

export const group: Group = {
  title: "A contact is read, and changed in place",
  page: () => {
    const shown = editPage.page?.();
    environment.runScript(pageCode({ modelName: "Contact", pageType: "Preview" }));
    pageCache.addItem("ContactPreview", root.LastLoadedPageData as PageClasses);
    openPreviewPage("Contact", { recordId: companyRecord("Contact").getId() });
    return shown as Element;
  },
};
