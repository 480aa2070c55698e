// How sales go: what the user has won and what may come, counted from the deals that can be read at the moment.

/** What a chart shows of one thing. @typedef {{ name: string, y: number | null }} Point */
/** A deal as charts count it. @typedef {{ amount: number, stage: string, position: number, isOpen: boolean, isWon: boolean, chance: number, created: Date, closes: Date | null, account: string, industry: string }} CountedDeal */

Quovane.define("Quovane.configuration.SalesFigures", {
  /** Reads the user's deals, and how much they are to sell in a month. */
  load({ success, scope, ...answers }) {
    const owner = { property: "Owner", value: Quovane.ValueMacros.CurrentUserContact, valueIsMacros: true };
    const filters = new Quovane.Filter(owner);
    const loadDeals = (/** @type {any[]} */ [target]) => {
      this.target = target?.get("Amount") ?? 0;
      const columns = ["Amount", "Stage", "Stage.Position", "Stage.IsFinal", "Probability", "CloseDate", "CreatedOn"];
      Quovane.DataUtils.loadRecords({
        ...{ modelName: "Deal", columns: [...columns, "Account", "Account.Industry.Name"], filters, ...answers, scope },
        success: (/** @type {any[]} */ deals) => {
          this.deals = deals.map(this.readDeal);
          success.call(scope);
        },
      });
    };
    const loadTarget = () =>
      Quovane.DataUtils.loadRecords({
        ...{ modelName: "SalesTarget", columns: ["Amount"], filters, ...answers, scope, success: loadDeals },
      });
    const modelNames = ["Deal", "DealStage", "Account", "Industry", "SalesTarget"];
    Quovane.StructureLoader.loadModelsWithDependencies({ modelNames, ...answers, scope, success: loadTarget });
  },
  readDeal(deal) {
    const position = deal.get("Stage.Position") ?? 0;
    return {
      amount: deal.get("Amount") ?? 0,
      stage: deal.get("Stage")?.get("Name") ?? "",
      position,
      isOpen: !deal.get("Stage.IsFinal"),
      isWon: position === 3,
      chance: (deal.get("Probability") ?? 0) / 100,
      created: deal.get("CreatedOn"),
      closes: deal.get("CloseDate"),
      account: deal.get("Account")?.get("Name") ?? "",
      industry: deal.get("Account.Industry.Name") ?? "",
    };
  },
  /** The names of so many months from the given one on, counted from this month, and what `count` makes of each. */
  byMonth(first, months, count) {
    const today = new Date();
    const format = new Intl.DateTimeFormat(document.documentElement.lang || "en", { month: "short" });
    return Array.from({ length: months }, (_, index) => {
      const start = new Date(today.getFullYear(), today.getMonth() + first + index, 1);
      const end = new Date(start.getFullYear(), start.getMonth() + 1, 1);
      const isIn = (/** @type {Date | null} */ date) => date !== null && date >= start && date < end;
      return { name: format.format(start), y: count(isIn) };
    });
  },
  add(/** @type {CountedDeal[]} */ deals, part = (/** @type {CountedDeal} */ deal) => deal.amount) {
    return deals.reduce((sum, deal) => sum + part(deal), 0);
  },
  /** In whole thousands, which is as much as a chart can say. */
  sum(/** @type {CountedDeal[]} */ deals, /** @type {any} */ part = undefined) {
    return Math.round(this.add(deals, part) / 1000);
  },
  /** The greatest sums by a name, and on demand what the others come to. */
  byName(
    /** @type {CountedDeal[]} */ deals,
    /** @type {"account" | "industry"} */ key,
    /** @type {number} */ count,
    others = "",
  ) {
    const names = [...new Set(deals.map((deal) => deal[key]))].filter(Boolean);
    const sums = names.map((name) => ({ name, sum: this.add(deals.filter((deal) => deal[key] === name)) }));
    sums.sort((one, other) => other.sum - one.sum);
    const rest = this.add(deals) - sums.slice(0, count).reduce((total, { sum }) => total + sum, 0);
    const points = [...sums.slice(0, count), ...(others && rest > 0 ? [{ name: others, sum: rest }] : [])];
    return points.map(({ name, sum }) => ({ name, y: Math.round(sum / 1000) }));
  },
  /** The charts of the dashboard, by name: title and options. */
  describeCharts(months) {
    /** @type {CountedDeal[]} */
    const deals = this.deals;
    const { Area, Bar, Column, Gauge, Line, Pie, Pipeline, Scatter, Spline } = Quovane.ChartType;
    const today = new Date();
    const firstOfMonth = (/** @type {number} */ month) => new Date(today.getFullYear(), today.getMonth() + month, 1);
    const isInYear = (/** @type {Date | null} */ date) => date && date >= firstOfMonth(-11) && date < firstOfMonth(1);
    const won = deals.filter(({ isWon, closes }) => isWon && isInYear(closes));
    const open = deals.filter(({ isOpen }) => isOpen);
    const stages = [...new Set(open.map(({ position }) => position))].sort();
    const past = (/** @type {any} */ count) => this.byMonth(1 - months, months, count);
    const year = this.byMonth(-11, 12, (/** @type {any} */ isIn) => this.sum(won.filter(({ closes }) => isIn(closes))));
    const reached = this.target ? Math.round((this.add(won) * 100) / (12 * this.target)) : 0;
    const text = LocalizableStrings;
    const { forecastMonths } = Quovane.ApplicationConfig.getSettings();
    const coming = (/** @type {any} */ part = undefined) =>
      this.byMonth(0, forecastMonths + 1, (/** @type {any} */ isIn) =>
        this.sum(
          open.filter(({ closes }) => isIn(closes)),
          part,
        ),
      );
    return {
      Target: {
        title: text["TargetReachedTitle"],
        series: [{ type: Gauge, name: "%", data: [{ name: "", y: reached }] }],
        yAxis: {
          tickPositions: [0, 50, 80, 120],
          plotBands: [{ color: "#e6848f" }, { color: "#f3c069" }, { color: "#5db88a" }],
        },
      },
      Won: {
        title: text["WonEachMonthTitle"],
        series: [
          { type: Column, name: text["WonLabel"], color: "#3a6bd6", data: year.slice(-months) },
          { type: Line, name: text["TargetLabel"], color: "#d8556d", data: past(() => this.target / 1000) },
        ],
      },
      Stages: {
        title: text["OpenByStageTitle"],
        series: [
          {
            type: Pipeline,
            name: text["DealSectionTitle"],
            data: stages.map((stage) => {
              const here = open.filter(({ position }) => position === stage);
              return { name: here[0]?.stage ?? "", y: here.length };
            }),
          },
        ],
      },
      ...(forecastMonths && {
        Forecast: {
          title: text["ForecastTitle"],
          series: [
            {
              type: Area,
              name: text["LikelyLabel"],
              color: "#16a394",
              data: coming((/** @type {CountedDeal} */ { amount, chance }) => amount * chance),
            },
            { type: Area, name: text["PossibleLabel"], color: "#9db8ee", data: coming() },
          ],
        },
      }),
      Customers: {
        title: text["BestCustomersTitle"],
        series: [{ type: Bar, name: text["WonLabel"], color: "#7d62cc", data: this.byName(won, "account", 5) }],
      },
      Industries: {
        title: text["WonByIndustryTitle"],
        series: [{ type: Pie, name: text["WonLabel"], data: this.byName(won, "industry", 5, text["OthersLabel"]) }],
      },
      Pace: {
        title: text["NewAndWonTitle"],
        series: [
          {
            type: Spline,
            name: text["NewLabel"],
            color: "#f0a33c",
            data: past((/** @type {any} */ isIn) => deals.filter(({ created }) => isIn(created)).length),
          },
          {
            type: Spline,
            name: text["WonLabel"],
            color: "#3a6bd6",
            data: past((/** @type {any} */ isIn) => won.filter(({ closes }) => isIn(closes)).length),
          },
        ],
      },
      Largest: {
        title: text["LargestDealsTitle"],
        series: [
          {
            type: Scatter,
            name: text["WonLabel"],
            color: "#e37b45",
            data: past((/** @type {any} */ isIn) => {
              const amounts = won.filter(({ closes }) => isIn(closes)).map(({ amount }) => amount);
              return amounts.length > 0 ? Math.round(Math.max(...amounts) / 1000) : null;
            }),
          },
        ],
      },
    };
  },
});

// The pages need a screen.
if (Quovane.controller?.BasePage) {
  Quovane.define("Quovane.configuration.SalesDashboardView", {
    extend: "Quovane.configuration.OverviewView",
    options: { id: "SalesDashboard" },
    initialize() {
      this.callBase();
      this.grid = this.add({ xtype: "qvgridlayout", scrollable: true, rowHeight: "260px" });
      this.grid.on("resize", () => this.show());
    },
    /** Charts stand side by side where there is room for them. */
    show(given) {
      const figures = given ?? this.figures;
      this.figures = figures;
      const width = this.grid.element.getWidth();
      if (!figures || !width) return;
      const columns = width < 640 ? 1 : 2;
      const charts = Object.entries(figures.describeCharts(width < 900 ? 6 : 12));
      const present = this.grid.getItems();
      if (this.columns === columns && present.getCount() === charts.length) {
        for (const [name, { series }] of charts) this.change(present.get(name).down("chart"), series);
        return;
      }
      this.columns = columns;
      this.grid.setItems(
        charts.map(([itemId, { title, ...chart }], index) => ({
          row: Math.floor(index / columns),
          column: (index % columns) * (24 / columns),
          colSpan: 24 / columns,
          item: {
            xtype: "fieldset",
            ...{ itemId, title, layout: "fit" },
            items: [{ xtype: "qvchart", itemId: "chart", title: { text: title }, ...chart, listeners: this.taps }],
          },
        })),
      );
    },
    /** A touched point stands out until the chart is touched beside its points. */
    taps: {
      chartpointtap: (chart, index) => chart.selectPoint(index),
      charttap: (chart) => chart.deselectAllPoints(),
    },
    /** The chart moves on to the new values. */
    change(chart, series) {
      for (const [index, { data }] of series.entries()) chart.getSeries()[index].data = data;
      chart.refresh();
    },
  });

  Quovane.define("Quovane.configuration.SalesDashboardController", {
    extend: "Quovane.configuration.OverviewController",
    options: { refs: { view: "#SalesDashboard" } },
    getDefaultTitle: () => LocalizableStrings["DashboardSectionTitle"],
    readRecords({ success, ...answers }) {
      const figures = new Quovane.configuration.SalesFigures();
      figures.load({ ...answers, success: () => success(figures) });
    },
    showRecords(figures) {
      this.getView().show(figures);
    },
  });
}

Quovane.sdk.Application.addMenuAction({
  name: "salesDashboard",
  caption: "DashboardSectionTitle",
  iconCls: "x-dashboard-icon",
  markerValue: "SalesDashboard",
  position: -30,
  actionClassName: "Quovane.PageMenuAction",
  actionClassConfig: {
    controllerName: "Quovane.configuration.SalesDashboardController",
    viewXClass: "Quovane.configuration.SalesDashboardView",
  },
});
