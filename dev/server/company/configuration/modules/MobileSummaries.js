// Totals over the records of a list: how many there are, and what deals come to.

/** The number of records, or the sum of a column. @typedef {{ caption?: string, column?: string }} Total */

Quovane.define("Quovane.configuration.Summaries", {
  extend: "Quovane.core.AbstractSummariesData",
  /** The conditions of the list and its order, from which the device finds its own records. */
  listFilters: null,
  listOrder: null,
  getProfileKey() {
    return `Summaries${this.modelName}`;
  },
  async getConfigs() {
    const { ContactSectionTitle, DealSectionTitle, AmountLabel } = LocalizableStrings;
    /** @type {Record<string, Total[]>} */
    const totals = {
      Contact: [{ caption: ContactSectionTitle }],
      Deal: [{ caption: DealSectionTitle }, { caption: AmountLabel, column: "Amount" }],
    };
    return totals[this.modelName] ?? [];
  },
  async getValues({ filters, useEmptyValues, proxyType }) {
    /** @type {Total[]} */
    const configs = await this.getConfigs();
    if (useEmptyValues || configs.length === 0) return configs;
    const isOffline = proxyType === Quovane.ProxyType.Offline;
    const values = await (isOffline ? this.addUp(configs) : this.ask(configs, filters));
    return configs.map(({ caption, column }, index) => {
      const type = column ? Quovane.DataValueType.Money : Quovane.DataValueType.Integer;
      return {
        caption,
        value: Quovane.util.Number.getFormattedValue(values[index], { type, hideZeroDecimalPlaces: true }),
      };
    });
  },
  /** Has the server work them out. */
  async ask(/** @type {Total[]} */ configs, filters) {
    const { Count, Sum } = Quovane.QueryAggregationType;
    const columns = configs.map(({ column }, index) => {
      const aggregationType = column ? Sum : Count;
      const functionType = Quovane.QueryFunctionType.Aggregation;
      return new Quovane.FunctionQueryColumn({
        ...{ alias: `Total${index}`, columnPath: column ?? "Id", functionType, aggregationType },
      });
    });
    const listed = { rootSchemaName: this.modelName, filters: this.leaveInactiveOut(filters) };
    const query = new Quovane.SelectQuery({ ...listed, columns });
    const { rows } = await new Promise((success, failure) => {
      const cancelled = () => failure(new Quovane.AbortRequestException({}));
      Quovane.QueryExecutor.executeSelect({ query, success, failure, cancelled });
    });
    return configs.map((_, index) => rows[0][`Total${index}`] ?? 0);
  },
  /** As the list does. */
  leaveInactiveOut(filters) {
    if (!Quovane.getModelClass(this.modelName).UseRecordDeactivation) return filters;
    const isActive = { property: "RecordInactive", value: false };
    return Quovane.DataUtils.mergeQueryFilters(filters, Quovane.QueryFilterConverter.convert(isActive, this.modelName));
  },
  /** The device doesn't run the server's queries. */
  async addUp(/** @type {Total[]} */ configs) {
    const columns = configs.map(({ column }) => column ?? "Id");
    const { modelName, listFilters: filters, listOrder: orderByColumns } = this;
    const proxyType = Quovane.ProxyType.Offline;
    const records = await Quovane.DataUtils.load({ modelName, columns, filters, orderByColumns, proxyType });
    return configs.map(({ column }) => {
      let sum = 0;
      for (const record of records) sum += column ? (record.get(column) ?? 0) : 1;
      return sum;
    });
  },
});
Quovane.core.constants.SummariesDataClassName = "Quovane.configuration.Summaries";

// Where there is no screen there are no lists.
if (Quovane.controller?.BaseGridPage) {
  Quovane.override("Quovane.controller.BaseGridPage", {
    getSummariesQueryFilters() {
      // Those that were viewed recently are told from others by their order alone.
      const listOrder = this.getQueryConfig().orderByColumns;
      Object.assign(this.getSummariesDataInstance(), { listFilters: this.getFilters(), listOrder });
      return this.callBase();
    },
  });
}
