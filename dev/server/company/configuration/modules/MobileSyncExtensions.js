// Visits are written on the way and read in the office: they are sent, but never fetched.
Quovane.define("Quovane.configuration.SyncHandler", {
  extend: "Quovane.Sync.Handler",
  shouldImportModel(modelName) {
    return modelName !== "Visit" && this.callBase(modelName);
  },
});
Quovane.AppSyncModule.setHandler(new Quovane.configuration.SyncHandler());

// Readings older than a year are of no use to anybody.
Quovane.SyncUtils.addSyncModule("OldReadings", {
  synchronize({ success, failure, scope }) {
    const sqls = ["DELETE FROM [OdometerReading] WHERE [ReadOn] < datetime('now', '-1 year')"];
    Quovane.Sql.DBExecutor.executeSql({ sqls, success, failure, scope });
  },
});
