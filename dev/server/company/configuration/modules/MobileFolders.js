// Contacts lie in folders. Each is a record, with the filter that selects what is in it.

Quovane.defineModel({
  name: "Folder",
  primaryDisplayColumnName: "Name",
  isVirtual: true,
  columns: [
    { name: "Id", columnType: Quovane.ColumnTypes.guid },
    { name: "Name", columnType: Quovane.ColumnTypes.string },
    { name: "ModelName", columnType: Quovane.ColumnTypes.string },
    { name: "FolderType", columnType: Quovane.ColumnTypes.number },
    { name: "Parent", columnType: Quovane.ColumnTypes.lookup, modelName: "Folder" },
    { name: "Filter", columnType: Quovane.ColumnTypes.string },
  ],
});

// The store sets no proxy by itself: readFolders builds the query and has to run before load. It
// also needs foldersOf, which limits the query to the folders of one model.
Quovane.define("Quovane.configuration.FoldersStore", {
  extend: "Quovane.store.AbstractFoldersStore",
  options: { autoSetProxy: false, pageSize: Quovane.AllRecords, foldersOf: null },
  /** Has the store read folders that meet a condition. */
  readFolders(filter) {
    const ofModel = { property: "ModelName", value: this.getFoldersOf() };
    const { Count } = Quovane.QueryAggregationType;
    // The subquery counts the folders that have this one as their parent, so one request also
    // tells which folders can be opened further.
    const query = new Quovane.SelectQuery({
      rootSchemaName: "Folder",
      columns: [
        ...["Id", "Name", "FolderType"],
        new Quovane.SubQueryColumn({ alias: "Folders", columnPath: "[Folder:Parent].Id", aggregationType: Count }),
      ],
      filters: Quovane.QueryFilterConverter.convert({ type: 1, subfilters: [ofModel, filter] }, "Folder"),
    });
    this.setProxy(new Quovane.QueryProxy({ query, createRecordFn: this.makeFolder.bind(this) }));
  },
  // Turns a row of the query into a record of the store. Favorites get group 0, others group 1. A
  // row with Folders 3 gets HasChildren true, one with 0 gets false. It is bound to the store
  // above because it calls createRecord.
  makeFolder({ Id, Name, FolderType, Folders }) {
    const Folder = Quovane.getModelClass("Folder").create({ Id, Name, FolderType });
    const Group = FolderType === Quovane.FolderType.Favorite ? 0 : 1;
    return this.createRecord({ Id, Name, FolderType, Folder, Group, HasChildren: Folders > 0 });
  },
  loadFavorites({ cancellationId, callback, cancelled }, scope) {
    // A second store does the reading, so this one keeps its own proxy and the condition set with
    // it.
    const favorites = new Quovane.configuration.FoldersStore({ foldersOf: this.getFoldersOf() });
    favorites.readFolders({ property: "FolderType", value: Quovane.FolderType.Favorite });
    favorites.load({
      cancellationId,
      cancelled,
      // The error is handed on beside the records, so the caller's one callback has to look at
      // both.
      callback: (/** @type {any[]} */ records, /** @type {any} */ operation) =>
        callback.call(scope, records, operation.getError()),
    });
  },
});

Quovane.define("Quovane.configuration.Folders", {
  extend: "Quovane.core.AbstractFoldersData",
  getFolderModel: () => Quovane.getModelClass("Folder"),
  getStore(folderId) {
    const store = new Quovane.configuration.FoldersStore({ foldersOf: this.modelName });
    const isOrdinary = { property: "FolderType", compareType: "ne", value: Quovane.FolderType.Favorite };
    // Without a folder id the condition becomes Parent null, which selects the folders at the top.
    const isHere = { property: "Parent", value: folderId || null };
    store.readFolders({ type: 1, subfilters: [isOrdinary, isHere] });
    return store;
  },
  getFilters({ folderId, cancellationId, success, failure, cancelled, scope }) {
    Quovane.DataUtils.loadRecords({
      modelName: "Folder",
      columns: ["Filter"],
      filters: new Quovane.Filter({ property: "Id", value: folderId }),
      cancellationId,
      // Looking for an id gives one folder or none. A folder that has been deleted since is
      // reported through failure, like a failed request, so the caller always gets an answer.
      success: ([folder]) => {
        if (folder) success.call(scope, Quovane.QueryFilterFactory.create(JSON.parse(folder.get("Filter"))));
        else failure.call(scope, new Quovane.ItemNotFoundException({}));
      },
      failure,
      cancelled,
      scope,
    });
  },
});
// The class is found by this string, so it has to change together with the name in the definition
// above.
Quovane.core.constants.FoldersDataClassName = "Quovane.configuration.Folders";
