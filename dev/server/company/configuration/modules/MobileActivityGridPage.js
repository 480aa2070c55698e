// Activities: everybody's own as a schedule, with the list one tap away. Those of a record are always a list.

Quovane.LastLoadedPageData = {
  controllerName: "Quovane.configuration.ActivityGridPageController",
  viewXClass: "Quovane.configuration.ActivityGridPageView",
};

Quovane.define("Quovane.configuration.store.ActivityGridPage", {
  also: "Quovane.configuration.ActivityGridPageStore",
  extend: "Quovane.store.BaseStore",
  options: { model: "Activity", controller: "Quovane.configuration.ActivityGridPageController" },
});

// Of the days that are drawn, all activities are read at once.
Quovane.define("Quovane.configuration.store.ActivitySchedule", {
  also: "Quovane.configuration.ActivityScheduleStore",
  extend: "Quovane.configuration.ActivityGridPageStore",
  options: { pageSize: Quovane.AllRecords },
});

Quovane.define("Quovane.configuration.view.ActivityGridPage", {
  also: "Quovane.configuration.ActivityGridPageView",
  extend: "Quovane.view.BaseGridPage.View",
  // Which of them the page shows is known once it is opened.
  options: { id: "ActivityGridPage", grid: false },
  dateBar: null,
  viewButton: null,

  getSchedule() {
    const grid = this.getGrid();
    return grid?.getDayList ? grid : null;
  },

  showList() {
    this.dateBar?.hide();
    this.getFilterPanel().show();
    this.setGrid({ xtype: "qvlist", store: "Quovane.configuration.ActivityGridPageStore" });
  },

  showSchedule(config) {
    this.getFilterPanel().hide();
    this.getDateBar().show();
    this.setGrid({
      xtype: "qvschedule",
      store: "Quovane.configuration.ActivityScheduleStore",
      enableHorizontalScrolling: true,
      preRenderedDaysCount: 7,
      startHour: 8,
      ...config,
    });
  },

  // Says which days are shown, and leads to others.
  getDateBar() {
    if (!this.dateBar) {
      const calendar = Quovane.create("Quovane.Calendar", {
        nextButton: true,
        previousButton: true,
        calendarPickerConfig: { component: { selectMode: "single" }, toolbar: false },
        scrollingDatesFn: this.moveDates.bind(this),
        listeners: { periodchanged: "onPeriodChange", scope: this },
      });
      this.dateBar = this.getTopContainer().add({ xtype: "container", cls: "x-filters-panel", items: [calendar] });
    }
    return this.dateBar;
  },

  // A week on or back, or a day.
  moveDates(start, due, isForward) {
    const { add } = Quovane.util.Date;
    const count = this.getSchedule().getVisibleDaysCount() * (isForward ? 1 : -1);
    return { startDate: add(start, "day", count), dueDate: add(due, "day", count) };
  },

  // Of a named period there may be room for a part only: today counts most.
  onPeriodChange(start, due, field) {
    const now = Date.now();
    const isPresent = now >= new Date(start).setHours(0, 0, 0, 0) && now < new Date(due).setHours(24, 0, 0, 0);
    this.fire("daychosen", field.getPeriod() !== null && isPresent ? new Date(now) : start);
  },

  writeDates({ start, due }) {
    const [calendar] = this.getDateBar().getItems();
    calendar.setDisplaySingleDate(start.getTime() === due.getTime());
    calendar.setDatePeriod(start, due);
  },

  // The button that leads from one view to the other.
  setViewButton(config) {
    const panel = this.getNavigationPanel();
    if (this.viewButton) panel.removeButton(this.viewButton);
    this.viewButton = config && panel.addButton(config);
  },

  // Over the schedule nothing but the sign itself is seen.
  showDelayedMask() {
    if (this.getSchedule()) this.getMask().setConfig({ indicator: true });
    else this.callBase();
  },

  // The list's filters come back when what was found is hidden.
  hideResultPanel() {
    this.callBase();
    if (this.getSchedule()) this.getFilterPanel().hide();
  },
});

Quovane.define("Quovane.configuration.controller.ActivityGridPage", {
  also: "Quovane.configuration.ActivityGridPageController",
  extend: "Quovane.controller.BaseGridPage",
  statics: { Model: Quovane.model.Activity },
  options: {
    refs: { view: "#ActivityGridPage" },
    control: { view: { daychosen: "showDay" } },
  },
  // The user's choices: "list" or "schedule", and how many minutes a row takes.
  choices: null,
  // The record that the last tap has marked.
  marked: null,
  // When an activity begins that is being made: its day stays in sight.
  begun: null,
  // The day to which the user comes back from the list, unless it is today.
  day: null,
  // When the activity begins whose page was opened last; and which one the schedule doesn't have yet.
  opened: null,
  awaited: null,

  getSchedule() {
    return this.getView()?.getSchedule();
  },

  // What was chosen last time decides what the page shows.
  loadProfileData(callback) {
    const loadFurther = this.callBase;
    const answers = { success: this.takeChoices, failure: () => this.takeChoices({}), scope: this };
    return new Promise((resolve) => {
      const keys = ["ActivityView", "ActivityTimeScale"];
      Quovane.MobileProfileManager.loadRecords({ keys, ...answers, callback: resolve });
    }).then(() => loadFurther(callback));
  },

  takeChoices({ ActivityView: view, ActivityTimeScale: timeScale }) {
    if (this.isClosed()) return;
    this.choices = { view: view?.get("Value") ?? "schedule", timeScale: Number(timeScale?.get("Value") ?? 30) };
    this.showRecords();
  },

  choose(key, value) {
    Quovane.MobileProfileManager.saveData({ key, value, failure: () => {} });
  },

  showRecords() {
    const view = this.getView();
    const isSchedule = this.choices.view === "schedule" && !this.isDetail();
    if (isSchedule) {
      this.showSchedule();
      // What is on its way doesn't hold up the user any more, but its sign stays.
      this.setMasked(view.isMasked());
    } else view.showList();
    const [title, iconCls] = isSchedule
      ? ["ActivityListTitle", "x-list-icon"]
      : ["ScheduleSectionTitle", "x-schedule-icon"];
    const accessibleName = LocalizableStrings[title];
    view.setViewButton(!this.isDetail() && { iconCls, accessibleName, handler: () => this.changeView() });
  },

  changeView() {
    const schedule = this.getSchedule();
    const day = schedule ? this.getMainDay(schedule) : this.getSelectedRecord()?.get("StartDate");
    if (day) this.day = Quovane.util.Date.areDatesEqual(day, new Date()) ? null : day;
    this.choices.view = schedule ? "list" : "schedule";
    this.choose("ActivityView", this.choices.view);
    this.showRecords();
    this.loadData();
  },

  // The schedule

  showSchedule() {
    this.opened = null;
    const { canCreate, canUpdate } = this.getChangeModes();
    this.getView().showSchedule({
      timeScale: this.choices.timeScale,
      readOnly: !canUpdate && !canCreate,
      period: this.getPeriod(this.day ?? new Date()),
      columnsBindingConfig: { status: this.getStatus, readOnly: () => !canUpdate },
    });
    const schedule = this.getSchedule();
    schedule.getStore().on("beforeload", () => void this.setMasked(true));
    schedule.getStore().on("load", () => this.setMasked(false));
    schedule.on("select", "onSelect", this);
    schedule.on("itemhold", "onItemHold", this);
    schedule.on("resize", "followWidth", this);
    schedule.on("createrecordwithvalues", "createActivity", this);
    schedule.on("itemvaluechange", "onActivityMove", this);
    schedule.on("timescalechange", "onTimeScaleChange", this);
    schedule.on("visibleperiodchanged", "onDaysScroll", this);
    this.getView().writeDates(schedule.getPeriod());
  },

  launch() {
    Quovane.SyncManager.on("syncfinish", "onSyncFinish", this);
    return this.callBase();
  },

  // The server, which is asked for the days, has what was changed on the device once it was sent.
  onSyncFinish(_queue, { runType }) {
    const isSent = runType === Quovane.SyncRunType.Export;
    if (isSent && !this.isClosed() && this.getSchedule()) this.loadData();
  },

  // Its own page may be open beside the schedule.
  onActivityMove() {
    Quovane.PageNavigator.refreshAllPages(null, this.getPageHistoryItem());
  },

  onTimeScaleChange(_schedule, scale) {
    this.choices.timeScale = scale;
    this.choose("ActivityTimeScale", scale);
  },

  // At the last days drawn, further ones are drawn around them.
  onDaysScroll(_schedule, start, due, isAtEnd) {
    if (isAtEnd) this.showPeriod({ start, due });
    else this.getView().writeDates({ start, due });
  },

  // A day on a phone and beside an open record, else the week.
  getPeriod(date) {
    const isPhone = Math.min(screen.width, screen.height) < 600;
    const width = this.getSchedule()?.element.getWidth() || this.getView().element.getWidth() || innerWidth;
    if (isPhone || width < 600) return { start: date, due: date };
    const monday = Quovane.util.Date.add(date, "day", -((date.getDay() + 6) % 7));
    return { start: monday, due: Quovane.util.Date.add(monday, "day", 6) };
  },

  showDay(date) {
    if (date) this.showPeriod(this.getPeriod(date));
  },

  showPeriod(period) {
    const schedule = this.getSchedule();
    const days = String([schedule.getFirstDate(), schedule.getLastDate()]);
    schedule.setPeriod(period);
    this.getView().writeDates(schedule.getPeriod());
    if (String([schedule.getFirstDate(), schedule.getLastDate()]) !== days) this.loadData();
  },

  // Of the days that are shown, the one that stays where there is room for a single one.
  getMainDay(schedule) {
    const { start, due } = schedule.getPeriod();
    const [selected] = schedule.getSelection();
    const end = Quovane.util.Date.add(due, "day", 1);
    const dates = [this.begun, selected?.get("StartDate"), new Date()];
    return dates.find((date) => date >= start && date < end) ?? start;
  },

  // The page has got more room, or less.
  followWidth() {
    const schedule = this.getSchedule();
    const period = this.getPeriod(this.getMainDay(schedule));
    const isDay = Quovane.util.Date.areDatesEqual(period.start, period.due);
    if (isDay === (schedule.getVisibleDaysCount() === 1)) return;
    this.begun = null;
    this.showPeriod(period);
  },

  getStatus(record) {
    const { New, Done, Overdue, Canceled } = Quovane.ScheduleItemStatus;
    switch (record.getLookupPrimaryColumnValue("Status")) {
      case "5563bc25-27f0-4a4c-a984-f794376834eb":
        return Done;
      case "2f6412be-e793-4531-aada-3f1b6bb62b41":
        return Canceled;
      case "c5be37ff-c317-4be3-ace0-075437b534c2":
      case "bfaa6419-070e-4c17-a091-aaf623553aab":
      case "f75fae68-344e-414c-aa87-2708ca926b37":
        return record.get("DueDate") < new Date() ? Overdue : New;
      default:
        return New;
    }
  },

  createActivity(_schedule, values) {
    if (this.getChangeModes().canCreate && !this.isRecordUnderWay()) this.beginActivity(values);
  },

  beginActivity(values) {
    this.getView().setActionsHidden(true);
    this.begun = values.StartDate;
    Quovane.util.openEditPage("Activity", { isStartRecord: true, defaultRecordData: values });
  },

  // What the button adds belongs to the days that are seen: on another one it begins at the hour that it would have today.
  openEditPage(recordId) {
    const period = recordId ? null : this.getSchedule()?.getPeriod();
    const now = new Date();
    const { add } = Quovane.util.Date;
    this.begun = period && now;
    if (!period || (period.start <= now && now < add(period.due, "day", 1))) return this.callBase(recordId);
    const quarter = Math.ceil((now.getHours() * 60 + now.getMinutes()) / 15) % (24 * 4);
    const { start: day } = period;
    const [year, month, date] = [day.getFullYear(), day.getMonth(), day.getDate()];
    const [start, due] = [quarter, quarter + 2].map((count) => new Date(year, month, date, 0, count * 15));
    this.beginActivity({ StartDate: start, DueDate: due });
  },

  // Beside the schedule somebody may be typing already.
  isRecordUnderWay() {
    return Quovane.PageNavigator.getLastPageController() instanceof Quovane.controller.BaseEditPage;
  },

  onSelect(record) {
    this.marked = record;
  },

  // Whoever has made an activity, or corrected its times beside the schedule, sees where it stands.
  markRecordBeside() {
    const schedule = this.getSchedule();
    if (!schedule) return this.callBase();
    // A new one is on the schedule only once that was read anew, and its page may be gone by then.
    const id = Quovane.PageNavigator.getRecordIdBeside(this.getPageHistoryItem()) ?? this.awaited;
    const record = id && schedule.getStore().getById(id);
    const item = record && schedule.getItemByRecord(record);
    const hours = schedule.getRects();
    this.awaited = item && hours ? null : id;
    const start = item?.getStartDate();
    if (this.awaited || !item || +start === +this.opened) return;
    this.opened = start;
    const place = item.element.dom.getBoundingClientRect();
    const { bottom } = schedule.element.dom.getBoundingClientRect();
    const isSeen = place.bottom > hours.top + hours.scrollPositionY && place.top < bottom;
    const hourBefore = Quovane.util.Date.add(start, "hour", -Math.min(1, start.getHours()));
    if (!item.getIsMultiDay() && !isSeen) schedule.scrollToDate(hourBefore);
  },

  // A long press shows that an activity can be moved, as a first tap does.
  onItemHold() {
    this.marked = null;
  },

  // The first tap marks an activity, so that it can be moved; the next one opens it.
  onItemTap(list, index, item, record, event) {
    if (!this.getSchedule()) return this.callBase(list, index, item, record, event);
    event.stop();
    if (this.marked === record) this.marked = null;
    else this.openPreviewPage(record.getId());
  },

  // What the page does with its list

  beforeInitializeGrid(grid) {
    if (!grid.getDayList) this.callBase(grid);
  },

  // In the section all activities are the user's own.
  getIsExtendedFiltersColumnAvailable(name, column) {
    return (name !== "Owner" || this.isDetail()) && this.callBase(name, column);
  },

  initializeQueryConfig() {
    this.callBase();
    this.getQueryConfig().addColumns(["Title", "StartDate", "DueDate", "Status"]);
    // A diary goes on with the hours; of a customer one wants to know what was last.
    const latestFirst = [{ column: "StartDate", orderType: Quovane.OrderTypes.DESC }];
    if (this.isDetail()) this.getQueryConfig().setConfig({ orderByColumns: latestFirst });
  },

  // On the schedule, what is chosen for the list doesn't count.
  getFilters() {
    const schedule = this.getSchedule();
    if (!schedule) return this.callBase();
    const { GreaterOrEqual, Less } = Quovane.ComparisonTypes;
    const end = Quovane.util.Date.add(schedule.getLastDate(), "day", 1);
    return Quovane.Filter.group([
      Quovane.sdk.Module.getConfig("Activity").filter,
      { property: "StartDate", compareType: Less, value: end },
      { property: "DueDate", compareType: GreaterOrEqual, value: schedule.getFirstDate() },
    ]);
  },

  // The user goes on planning while activities are read: the sign of it lets touches through.
  setMasked(isMasked) {
    const schedule = this.getSchedule();
    if (!schedule) return this.callBase(isMasked && { stopEvent: null });
    const view = this.getView();
    const indicator = view.isMasked() && view.getMask().getIndicator();
    this.callBase((isMasked || schedule.getStore().isLoading()) && { stopEvent: false, indicator });
  },

  refreshDirtyDataByOperationConfig(config) {
    if (!this.getSchedule()) return this.callBase(config);
    return this.loadData();
  },
});
