// Where the user's accounts are, and a way through those of one town.

// The pages need a screen.
if (Quovane.controller?.BasePage) {
  // A field for the town is docked above the map. The view doesn't load anything itself: it fires
  // `townchange`, and the controller reads the accounts anew.
  Quovane.define("Quovane.configuration.AccountMapView", {
    extend: "Quovane.configuration.OverviewView",
    options: { id: "AccountMap" },
    ofUser: { property: "Owner", value: Quovane.ValueMacros.CurrentUserContact, valueIsMacros: true },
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
      // Who chooses the same town again wants to be led back to it.
      let isOther = false;
      const change = () => {
        isOther = true;
        this.fire("townchange");
      };
      // Another town raises `change` first, which fires and sets the flag, so the tap that follows
      // only resets it. The same town raises no `change`, and the tap itself has to fire. Without
      // the flag a new town would be loaded twice.
      const itemtap = () => {
        if (!isOther) this.fire("townchange");
        isOther = false;
      };
      const field = {
        ...{ xtype: "qvlookupedit", modelName: "City", markerValue: "RouteTown" },
        pickerTitle: LocalizableStrings["RouteTownPlaceholder"],
        placeHolder: LocalizableStrings["RouteTownPlaceholder"],
        ...{ listeners: { change }, defaultPickerConfig: { listeners: { itemtap } } },
      };
      const bar = this.add({ xtype: "container", docked: "top", cls: "x-filters-panel", items: [field] });
      this.town = bar.getItems()[0];
      // Elsewhere there is nothing to see.
      this.town.addFilter(
        new Quovane.Filter({
          ...{ operation: Quovane.FilterOperations.Any, modelName: "Account", assocProperty: "City" },
          ...this.ofUser,
        }),
      );
      // Made once and kept in `this.map`, by which the controller sees whether it still has to
      // call `addMap`.
      this.map = this.add({
        xtype: "qvmaps",
        ...{ provider: Quovane.MapProviders.Google, modelName: "Account" },
        store: new Quovane.BaseStore({ model: "Account", pageSize: Quovane.AllRecords }),
        ...{ latitudeColumn: "Latitude", longitudeColumn: "Longitude", balloonColumns: ["Name", "Address"] },
        addressFunc: this.writeAddress,
        balloonButtonConfig: {
          caption: LocalizableStrings["ShowAccountTitle"],
          handler: (/** @type {any} */ account) =>
            Quovane.util.openPreviewPage("Account", { recordId: account.getId() }),
        },
        listeners: {
          providerinitialized: () => this.explain("map", null),
          providererror: (/** @type {any} */ _map, /** @type {any} */ exception) =>
            this.explain("map", exception.getMessage(), true),
        },
      });
      this.explain("map", LocalizableStrings["Sys.DefaultMask.LoadingText"]);
      return this.map;
    },
    writeAddress(account) {
      // City and Country are records, hence the second `get`. "12345" and "Berlin" become "12345
      // Berlin", and parts that are missing leave no stray comma or space.
      const town = [account.get("PostalCode"), account.get("City")?.get("Name")].filter(Boolean).join(" ");
      return [account.get("Address"), town, account.get("Country")?.get("Name")].filter(Boolean).join(", ");
    },
    /** Has the map's service loaded, which may take its time. */
    startMap() {
      // The connection can come back before the first records have been read, and then there is no
      // map yet.
      if (!this.map) return;
      this.explain("map", LocalizableStrings["Sys.DefaultMask.LoadingText"]);
      this.map.getProvider().initializeMap();
    },
  });

  Quovane.define("Quovane.configuration.AccountMapController", {
    extend: "Quovane.configuration.OverviewController",
    options: { refs: { view: "#AccountMap" }, control: { view: { retry: "tryAgain", townchange: "loadData" } } },
    getDefaultTitle: () => LocalizableStrings["AccountMapTitle"],
    launch() {
      // A connection that returns takes the same way as the user's own retry.
      Quovane.Application.on("online", "tryAgain", this);
      return this.callBase();
    },
    /** Without a connection nothing new was drawn. */
    tryAgain() {
      this.getView()?.startMap();
      return this.callBase();
    },
    readRecords(answers) {
      const modelNames = ["Account", "City", "Country"];
      // The models arrive later, when the user may have left the page; a closed one is not touched
      // any more.
      const success = () => this.isClosed() || this.readAccounts(answers);
      Quovane.StructureLoader.loadModelsWithDependencies({ ...answers, modelNames, success });
    },
    // Takes `success` and `failure` out, because `loadPage` reports to a single callback that
    // chooses between them. The rest is handed on as it came. With a town chosen the accounts must
    // be the user's and lie in it; otherwise all of the user's are read.
    readAccounts({ success, failure, ...answers }) {
      const view = this.getView();
      const map = view.map ?? view.addMap();
      const town = view.town.getRecord()?.getId();
      const subfilters = town ? [view.ofUser, { property: "City", value: town }] : [view.ofUser];
      // The way would begin where the phone is, and the map stay there.
      if (town) map.getProvider().currentLocationPoint = null;
      const columns = ["Name", "Address", "PostalCode", "City", "Country", "Latitude", "Longitude"];
      map.getStore().loadPage(1, {
        ...answers,
        filters: new Quovane.Filter({ type: Quovane.FilterTypes.Group, subfilters }),
        // Who goes through a town begins in its west.
        queryConfig: new Quovane.QueryConfig({ modelName: "Account", columns, orderByColumns: ["Longitude"] }),
        // Success tells whether a town was chosen, as only then a route makes sense.
        callback: (/** @type {any} */ _accounts, /** @type {any} */ operation, /** @type {boolean} */ isRead) =>
          isRead ? success(Boolean(town)) : failure(operation.getError()),
      });
    },
    /** The map has placed them already. */
    showRecords(isRoute) {
      const { map } = this.getView();
      map.getProvider().clearRoute();
      // The old route has to go first, or it would stay when the new town has fewer than two
      // places. A single point needs no way.
      if (isRoute && map.getPointsData(map.getStore()).length > 1) map.showRoute();
    },
  });
}

// Stands outside the condition, so the action is registered even where the pages are not defined.
// It names its classes as texts, which don't have to exist yet.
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
