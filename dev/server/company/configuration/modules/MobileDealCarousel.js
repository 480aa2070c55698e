// The open deals that have to be decided soonest, to go through one by one.

// The pages need a screen.
if (Quovane.controller?.BasePage) {
  // Each call of show replaces the whole carousel instead of updating it, so whatever has to
  // outlive a reload must be read from the old one first. The id in the options is what the
  // controller's view reference selects by.
  Quovane.define("Quovane.configuration.DealCarouselView", {
    extend: "Quovane.configuration.OverviewView",
    options: { id: "DealCarousel" },
    /** Shows deals; who was looking at one goes on doing so. */
    show(/** @type {any[]} */ deals) {
      const titles = deals.map((deal) => deal.get("Name"));
      const items = deals.map((deal) => this.describeDeal(deal));
      // Read before the old carousel is removed, as it can't be asked afterwards. On the first
      // call there is none, and seen stays undefined.
      const seen = this.carousel?.getActiveItem()?.getItemId();
      this.remove(this.carousel);
      this.carousel = this.add({ xtype: "qvcarousel", indicator: { titles }, items });
      const present = this.carousel.getItem(seen ?? "");
      // A deal that has meanwhile been won, or is no longer among the twelve that are read, isn't
      // found, and the new carousel is left as it was made.
      if (present) this.carousel.setActiveItem(present);
    },
    // Returns a configuration, not a component. Its itemId is the record's id, by which show finds
    // the deal again after a reload.
    describeDeal(deal) {
      const recordId = deal.getId();
      const field = (/** @type {string} */ name) => {
        const { caption: label, columnType: type } = Quovane.model.Deal.ColumnConfigs.get(name);
        return { xtype: "qvviewfield", label, type, value: deal.get(name) };
      };
      // Four positions bound three intervals, 0 to 25, 25 to 60 and 60 to 100, one for each colour
      // below. A probability of 40 lies in the second. Both lists have to change together.
      const limits = { tickPositions: [0, 25, 60, 100] };
      const bands = ["#e6848f", "#f3c069", "#5db88a"].map((color) => ({ color }));
      return {
        xtype: "container",
        ...{ itemId: recordId, scrollable: true, layout: { type: "vbox", align: "center" } },
        // On a tablet a line as wide as the page is hard to follow.
        defaults: { width: "calc(min(100%, 640px) - 32px)" },
        items: [
          {
            xtype: "fieldset",
            title: Quovane.model.Deal.ColumnConfigs.get("Probability").caption,
            items: [
              {
                xtype: "qvchart",
                ...{ height: 180, yAxis: { ...limits, plotBands: bands } },
                series: [{ type: Quovane.ChartType.Gauge, data: [{ name: "", y: deal.get("Probability") ?? 0 }] }],
              },
            ],
          },
          {
            xtype: "fieldset",
            items: [
              ...["Account", "Stage", "Amount", "CloseDate"].map(field),
              {
                xtype: "button",
                ...{ cls: "x-button-secondary", text: LocalizableStrings["ShowDealTitle"] },
                handler: () => Quovane.util.openPreviewPage("Deal", { recordId }),
              },
            ],
          },
        ],
      };
    },
  });

  Quovane.define("Quovane.configuration.DealCarouselController", {
    extend: "Quovane.configuration.OverviewController",
    options: { refs: { view: "#DealCarousel" } },
    getDefaultTitle: () => LocalizableStrings["DealCarouselTitle"],
    // The base controller's loadData passes in its callbacks and the cancellation id. The model
    // comes first, because the view takes captions and types from its column configurations.
    readRecords(answers) {
      const filters = new Quovane.Filter({
        type: Quovane.FilterTypes.Group,
        subfilters: [
          { property: "Owner", value: Quovane.ValueMacros.CurrentUserContact, valueIsMacros: true },
          { property: "Stage.IsFinal", value: false },
        ],
      });
      // Whatever describeDeal shows has to be named here as well.
      const columns = ["Name", "Account", "Stage", "Amount", "Probability", "CloseDate"];
      Quovane.StructureLoader.loadModelsWithDependencies({
        ...answers,
        modelNames: ["Deal"],
        // Standing after the spread, this replaces the page's own success, which the inner call
        // gets back through answers. So the page hears of success once the deals are read, but of
        // failure from either step.
        success: () =>
          Quovane.DataUtils.loadRecords({
            ...{ ...answers, modelName: "Deal", columns, orderByColumns: ["CloseDate"], filters, pageSize: 12 },
          }),
      });
    },
    showRecords(deals) {
      this.getView().show(deals);
    },
  });
}

Quovane.sdk.Application.addMenuAction({
  name: "dealCarousel",
  caption: "DealCarouselTitle",
  iconCls: "x-carousel-icon",
  markerValue: "DealCarousel",
  position: -20,
  actionClassName: "Quovane.PageMenuAction",
  actionClassConfig: {
    controllerName: "Quovane.configuration.DealCarouselController",
    viewXClass: "Quovane.configuration.DealCarouselView",
  },
});
