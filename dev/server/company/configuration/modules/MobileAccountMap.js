// Where the user's accounts are, and a way through those of one town.

// The pages need a screen.
if (Quovane.controller?.BasePage) {
  Quovane.define("Quovane.configuration.AccountMapView", {
    extend: "Quovane.view.BasePage",
    options: { id: "AccountMap", layout: "fit", navigationPanel: { menuButton: true } },
    initialize() {
      this.callBase();
      this.getNavigationPanel().addButton({
        iconCls: "x-position-icon",
        accessibleName: LocalizableStrings["Sys.Maps.CurrentLocation"],
        handler: () => this.map?.showCurrentPosition(),
      });
    },
    /** Needs the models of what it shows. */
    addMap() {
      const field = {
        ...{ xtype: "qvlookupedit", modelName: "City", markerValue: "RouteTown" },
        placeHolder: LocalizableStrings["RouteTownPlaceholder"],
        listeners: { change: () => this.fire("townchange") },
      };
      const bar = this.add({ xtype: "container", docked: "top", cls: "x-filters-panel", items: [field] });
      this.town = bar.getItems()[0];
      this.map = this.add({
        xtype: "qvmaps",
        ...{ provider: Quovane.MapProviders.Google, modelName: "Account" },
        ...{ latitudeColumn: "Latitude", longitudeColumn: "Longitude", balloonColumns: ["Name", "Address"] },
        addressFunc: this.writeAddress,
        balloonButtonConfig: {
          caption: LocalizableStrings["ShowAccountTitle"],
          handler: (/** @type {any} */ account) =>
            Quovane.util.openPreviewPage("Account", { recordId: account.getId() }),
        },
        listeners: {
          providerinitialized: () => this.explain(null),
          providererror: (/** @type {any} */ _map, /** @type {any} */ exception) =>
            this.explain(exception.getMessage(), true),
        },
      });
      this.explain(LocalizableStrings["Sys.DefaultMask.LoadingText"]);
      return this.map;
    },
    writeAddress(account) {
      const town = [account.get("PostalCode"), account.get("City")?.get("Name")].filter(Boolean).join(" ");
      return [account.get("Address"), town, account.get("Country")?.get("Name")].filter(Boolean).join(", ");
    },
    /** Has the map's service loaded, which may take its time. */
    startMap() {
      if (!this.map) return;
      this.explain(LocalizableStrings["Sys.DefaultMask.LoadingText"]);
      this.map.getProvider().initializeMap();
    },
    /** Says why there is no map yet. */
    explain(message, canRetry) {
      this.remove(this.reason);
      const retry = {
        ...{ xtype: "button", cls: "x-button-secondary" },
        text: LocalizableStrings["Sys.RetryConnectPage.RetryButton.Caption"],
        handler: () => this.startMap(),
      };
      this.reason =
        message &&
        this.add({
          xtype: "container",
          ...{ centered: true, layout: { type: "vbox", align: "center" } },
          items: [{ xtype: "label", text: message, height: 36 }, ...(canRetry ? [retry] : [])],
        });
    },
  });

  Quovane.define("Quovane.configuration.AccountMapController", {
    extend: "Quovane.controller.BasePage",
    options: { refs: { view: "#AccountMap" }, control: { view: { townchange: "loadData" } } },
    getDefaultTitle: () => LocalizableStrings["AccountMapTitle"],
    launch() {
      this.initializeNavigationTitle();
      this.loadData();
      Quovane.Application.on("online", "onOnline", this);
      return this.callBase();
    },
    /** Without a connection nothing new was drawn. */
    onOnline() {
      this.getView()?.startMap();
      this.loadData();
    },
    loadData() {
      this.setMasked(true);
      Quovane.StructureLoader.loadModelsWithDependencies({
        ...this.getAnswers(),
        modelNames: ["Account", "City", "Country"],
        success: () => this.loadAccounts(),
      });
      return Promise.resolve();
    },
    getAnswers() {
      const end = () => this.isDestroyed || this.setMasked(false);
      return {
        cancellationId: this.getCancellationId("loadData"),
        failure: (/** @type {any} */ exception) => {
          end();
          if (!this.isClosed()) Quovane.MessageBox.showException(exception);
        },
        cancelled: end,
      };
    },
    loadAccounts() {
      if (this.isClosed()) return;
      const view = this.getView();
      const map = view.map ?? view.addMap();
      const town = view.town.getRecord()?.getId();
      const own = { property: "Owner", value: Quovane.ValueMacros.CurrentUserContact, valueIsMacros: true };
      const inTown = { property: "City", value: town };
      const columns = ["Name", "Address", "PostalCode", "City", "Country", "Latitude", "Longitude"];
      const { failure, ...answers } = this.getAnswers();
      map.getStore().loadPage(1, {
        ...answers,
        filters: new Quovane.Filter({ type: Quovane.FilterTypes.Group, subfilters: town ? [own, inTown] : [own] }),
        // Who goes through a town begins in its west.
        queryConfig: new Quovane.QueryConfig({ modelName: "Account", columns, orderByColumns: ["Longitude"] }),
        callback: (/** @type {any} */ _accounts, /** @type {any} */ operation, /** @type {boolean} */ isRead) => {
          if (!isRead) return failure(operation.getError());
          this.setMasked(false);
          map.getProvider().clearRoute();
          if (town && map.getPointsData(map.getStore()).length > 1) map.showRoute();
        },
      });
    },
    /** Somebody has saved an account on another page. */
    refreshDirtyData() {
      return this.loadData();
    },
  });
}

Quovane.sdk.Application.addMenuAction({
  name: "accountMap",
  caption: "AccountMapTitle",
  iconCls: "x-map-icon",
  markerValue: "AccountMap",
  position: -10,
  actionClassName: "Quovane.PageMenuAction",
  actionClassConfig: {
    controllerName: "Quovane.configuration.AccountMapController",
    viewXClass: "Quovane.configuration.AccountMapView",
  },
});
