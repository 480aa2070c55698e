// Totals over the records of a list. Which there are stands in records of the server, which also does the sums.

Quovane.define("Quovane.configuration.Summaries", {
  extend: "Quovane.core.AbstractSummariesData",
  getProfileKey: () => null,
  async getConfigs() {
    const place = { columnPath: "Position", orderDirection: Quovane.OrderDirection.Asc, orderPosition: 1 };
    this.configs ??= await this.select({
      rootSchemaName: "Summary",
      columns: ["Name", "Aggregate", "ColumnName", new Quovane.EntityQueryColumn(place)],
      filters: Quovane.QueryFilterConverter.convert({ property: "ModelName", value: this.modelName }, "Summary"),
    });
    return this.configs;
  },
  async getValues({ filters, useEmptyValues, proxyType }) {
    /** @type {Record<string, any>[]} */
    const configs = await this.getConfigs();
    const isAsked = configs.length > 0 && !useEmptyValues && proxyType !== Quovane.ProxyType.Offline;
    const columns = configs.map(
      ({ Aggregate, ColumnName }, place) =>
        new Quovane.FunctionQueryColumn({
          alias: `Total${place}`,
          columnPath: ColumnName,
          functionType: Quovane.QueryFunctionType.Aggregation,
          aggregationType: Quovane.QueryAggregationType[Aggregate === "sum" ? "Sum" : "Count"],
        }),
    );
    const query = { rootSchemaName: this.modelName, filters: this.leaveInactiveOut(filters), columns };
    const [totals] = isAsked ? await this.select(query) : [{}];
    return configs.map(({ Name, Aggregate }, place) => {
      const type = Quovane.DataValueType[Aggregate === "sum" ? "Money" : "Integer"];
      return { caption: Name, value: Quovane.Number.getFormattedValue(totals[`Total${place}`], { type }) };
    });
  },
  /** As the list does. */
  leaveInactiveOut(filters) {
    if (!Quovane.getModelClass(this.modelName).UseRecordDeactivation) return filters;
    const isActive = { property: "RecordInactive", value: false };
    return Quovane.DataUtils.mergeQueryFilters(filters, Quovane.QueryFilterConverter.convert(isActive, this.modelName));
  },
  select(query) {
    return new Promise((success, failure) => {
      Quovane.QueryExecutor.executeSelect({
        query: new Quovane.SelectQuery(query),
        success: (/** @type {any} */ { rows }) => success(rows),
        failure,
        cancelled: () => failure(new Quovane.AbortRequestException({})),
      });
    });
  },
});
Quovane.core.constants.SummariesDataClassName = "Quovane.configuration.Summaries";
