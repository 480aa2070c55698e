// Readings that drivers take on the way. They stay on the device, so the server has no such model.

Quovane.define("OdometerReading", {
  extend: "Quovane.model.BaseModel",
  statics: {
    ColumnConfigs: new Quovane.KeyedCollection(),
    PrimaryColumnName: "Id",
    PrimaryDisplayColumnName: "Kilometres",
  },
  inheritedStatics: { IsSystem: true },
  options: { idProperty: "Id", fields: ["Id", "Kilometres", "ReadOn"] },
  defined(model) {
    model.ColumnConfigs.add("Id", { columnType: Quovane.ColumnTypes.guid });
    model.ColumnConfigs.add("Kilometres", { columnType: Quovane.ColumnTypes.number });
    model.ColumnConfigs.add("ReadOn", { columnType: Quovane.ColumnTypes.datetime });
    model.initFields();
    Quovane.configuration.SystemModels.push(model);
  },
});
