// The contact list, which leads to the firm of each contact, too.

Quovane.LastLoadedPageData = {
  controllerName: "Quovane.configuration.ContactGridPageController",
  viewXClass: "Quovane.configuration.ContactGridPageView",
};

Quovane.define("Quovane.configuration.store.ContactGridPage", {
  also: "Quovane.configuration.ContactGridPageStore",
  extend: "Quovane.store.BaseStore",
  options: { model: "Contact", controller: "Quovane.configuration.ContactGridPageController" },
});

Quovane.define("Quovane.configuration.view.ContactGridPage", {
  also: "Quovane.configuration.ContactGridPageView",
  extend: "Quovane.view.BaseGridPage.View",
  options: { id: "ContactGridPage", grid: { store: "Quovane.configuration.ContactGridPageStore" } },
});

// The controller finds its view by the id "ContactGridPage", which the view sets in its options;
// both have to change together.
Quovane.define("Quovane.configuration.controller.ContactGridPage", {
  also: "Quovane.configuration.ContactGridPageController",
  extend: "Quovane.controller.BaseGridPage",
  statics: { Model: Quovane.model.Contact },
  options: { refs: { view: "#ContactGridPage" } },
  // ShowAccount is set up in the contact's model config without an action class, so its work is
  // done here and the base class isn't called for it. Other actions go on to the base class.
  onActionExecutionStart(action) {
    if (action.getName() !== "ShowAccount") return this.callBase(action);
    const recordId = action.getRecord().getLookupPrimaryColumnValue("Account");
    // For a contact without an account nothing opens.
    if (recordId) Quovane.util.openPreviewPage("Account", { recordId, isStartRecord: true });
  },
});
