/*
 * Builds the screen of a list of records and turns each touch on it into an event for the
 * controller. Two containers are made on demand: one fills the page and holds the grid, the other
 * is docked at its top and takes the search strip, the panel of results, the totals and a
 * failure's message. Config values pass through apply methods, which make or reuse a component,
 * then through update methods, which put it in place. The search strip and the panel of results
 * share the top: showing the results hides the strip unless it narrows the list itself. The two
 * pickers lie in the viewport, so the page destroys them itself.
 */
import { TitleBar, type ToolButton } from "#controls/bars/titleBar";
import { ExtendedFiltersPicker } from "#controls/filters/extendedFiltersPicker";
import type { FilterColumns, FilterValues } from "#controls/filters/filterColumn";
import { FilterPanel } from "#controls/filters/filterPanel";
import { FoldersPicker } from "#controls/filters/foldersPicker";
import { type Failure, List, makeRetryButton, reasonOf } from "#controls/list/list";
import { StateButton } from "#controls/states/stateButton";
import { StateInformationPanel } from "#controls/states/stateInformationPanel";
import { SummariesPanel } from "#controls/states/summariesPanel";
import { text } from "#core/texts/texts";
import { PageState, type PageType, PageTypes } from "#core/vocabulary/pages";
import type { BaseModel } from "#data/models/baseModel";
import type { BaseStore } from "#data/stores/baseStore";
import type { AbstractFoldersStore } from "#data/stores/foldersStore";
import type { ActionSettings } from "#pages/actions/action";
import { BaseModelPageView } from "#pages/base/baseModelPageView";
import { images } from "#remote/files/images";
import { Button } from "#screen/button";
import type { Component } from "#screen/component";
import { Container } from "#screen/container";
import type { Gesture } from "#screen/gestures";
import { controlUtils } from "#screen/helpers/controlUtils";
import { Label } from "#screen/label";
import { type Made, makeGiven, type Setting } from "#screen/make";
import type { LoadMask } from "#screen/masks/loadMask";
import type { Scroller } from "#screen/scroller";
import { viewport } from "#screen/viewport";
import { further } from "#toolkit/classes/base";
import { option, options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import { isPlainObject } from "#toolkit/objects";
import type { RecordModel } from "#toolkit/records/record";

/** What shows the records: a list, or another component with a store that a page puts in its place. */
export interface Grid extends Component {
  /**
   * May be absent or null, so whoever binds listeners to it has to ask first, as ListPage does
   * when the grid is initialized.
   */
  readonly store?: BaseStore | null;
  /**
   * Selection is optional, since a component that stands in for the list needn't know it; callers
   * check that the method exists before they call it.
   */
  getSelection?(): RecordModel[];
  select?(record: RecordModel, keepExisting?: boolean, suppressEvent?: boolean): void;
  deselectAll?(): void;
}

/**
 * Spells out four method names, such as onResultPanelClearButtonTap, so that a misspelt handler
 * passed to stopping fails when types are checked.
 */
type ResultPanelHandler = `onResultPanel${"Extended" | "Folder" | "Summary" | "Clear"}ButtonTap`;

/** The names of the buttons in the panel of results. */
const buttonIds = { filters: "extendedFiltersButton", folder: "folderButton", summary: "summaryButton" };
/**
 * Shared by the folder and summary buttons and the filters button of the panel of results, the
 * ones that showResultPanel gives a number as text.
 */
const indicator = "qv-button-indicator-label";

/**
 * The page of a list: the strip in which the user searches, or in its place what was chosen to narrow the list, then totals,
 * and the records. It tells its controller of every touch.
 */
@published("Quovane.view.BaseGridPage.View", { also: ["Quovane.BaseGridPageView"] })
export class ListPageView extends options(BaseModelPageView, {
  pageType: PageTypes.Grid as PageType | null,
  layout: { type: "fit" },
  filterPanel: option<FilterPanel, Setting<FilterPanel>>(true),
  grid: option<Grid | null, Setting<List>>({ xtype: "qvlist" }),
  addButton: { cls: "x-button-primary", iconCls: "x-add" } as ToolButton,
  stateButton: option<StateButton | null, Setting<StateButton>>(null),
  state: PageState.None as PageState | null,
  defaultFolderButtonConfig: {
    cls: `qv-grid-folder-button ${indicator}`,
    iconCls: "qv-grid-folder-button-icon",
  } as ToolButton,
  folderButton: option<Button | null, Setting<Button>>(false),
  summaryButton: option<Button | null, Setting<Button>>(false),
}) {
  /**
   * Null until getWrappedContainer is first called; reach it through that method, not through the
   * field.
   */
  private wrappedContainer: Container | null = null;
  private topContainer: Container | null = null;
  private resultPanel: TitleBar | null = null;
  private summariesPanel: SummariesPanel | null = null;
  private extendedFiltersPicker: ExtendedFiltersPicker | null = null;
  private foldersPicker: FoldersPicker | null = null;
  private stateInformationPanel: StateInformationPanel | null = null;
  /**
   * Used when the grid isn't a List, since a List shows the failure itself.
   */
  private absence: Container | null = null;
  /**
   * Kept so that showAddButton can take away the button it added before.
   */
  private shownAddButton: Button | null = null;

  override initialize(): void {
    super.initialize();
    this.addCls("x-grid-page");
  }

  /**
   * Made on the first call and kept, so the grid and the top container share one parent whichever
   * of them comes first.
   */
  getWrappedContainer(): Container {
    this.wrappedContainer ??= this.add(Container.create({ layout: "fit" }));
    return this.wrappedContainer;
  }

  /**
   * Docked at the top, it takes its height from what it holds and leaves the rest to the grid.
   * Asking for it also creates the wrapped container.
   */
  getTopContainer(): Container {
    this.topContainer ??= this.getWrappedContainer().insert(0, Container.create({ docked: "top", layout: "vbox" }));
    return this.topContainer;
  }

  // Records

  applyGrid(setting: Setting<List>): Grid | null {
    // What the caller gives is spread first, so pullRefresh and the two listeners below win over
    // the same keys in it; the caller's other listeners are kept.
    return makeGiven<List>(setting, List, ({ listeners, ...config }) => ({
      ...config,
      pullRefresh: true,
      listeners: {
        ...listeners,
        // Fired before the grid is initialized, so the controller can still change it;
        // initializegrid follows, and there ListPage binds its taps and store events.
        beforeinitialize: (grid: Grid) => void this.fire("beforeinitializegrid", grid),
        initialize: (grid: Grid) => {
          this.addCls("qv-grid-list");
          this.fire("initializegrid", grid);
        },
      },
    })) as Grid | null;
  }

  /**
   * The old grid goes before the new one is added, so two never fill the container together. With
   * null the place stays empty.
   */
  updateGrid(grid: Grid | null, old?: Grid | null): void {
    old?.destroy();
    if (grid) this.getWrappedContainer().add(grid);
  }

  /**
   * Tells a real list from another component in its place. Callers that need what List alone
   * offers go through here and handle null.
   */
  getList(): List | null {
    return this.grid instanceof List ? this.grid : null;
  }

  /**
   * Does nothing where the grid isn't a List.
   */
  setGridTitle(title: string | null): void {
    this.getList()?.setConfig({ title });
  }

  /** Says that records come only after a search, in their place. */
  setSearchOnlyText(isSearchOnly: boolean): void {
    // The same flag shows the message and hides the grid, so the two don't lie over each other in
    // the container.
    controlUtils.showSearchNeededMessage(isSearchOnly, this.getWrappedContainer());
    this.grid?.setConfig({ hidden: isSearchOnly });
  }

  /** Says why there are no records, and offers another try. What isn't a list has that above it. */
  explainAbsence(exception: Failure, retry: () => void): void {
    const list = this.getList();
    if (list) list.explainAbsence(exception, retry);
    else {
      // The earlier message goes first; otherwise two failed tries in a row would leave two
      // messages and two retry buttons.
      this.hideAbsence();
      const items = [Label.create({ text: reasonOf(exception) }), makeRetryButton(retry)];
      this.absence = this.getTopContainer().add(Container.create({ cls: "qv-absence", items }));
    }
  }

  /**
   * Can be called when nothing is shown. It removes just the message above a grid that isn't a
   * List; a List looks after its own.
   */
  hideAbsence(): void {
    this.absence?.destroy();
    this.absence = null;
  }

  /** Stands above the message of an empty list. */
  showSectionIcon(address: string | null): void {
    // The class alone says whether an icon is known. With null or an empty address it is taken
    // off, while the style property keeps its last value.
    this.element.toggleCls("qv-section-known", Boolean(address));
    if (address)
      this.element.dom.style.setProperty("--section-icon", `url(${images.formatUrlForBackgroundImage(address)})`);
  }

  /**
   * The page scrolls with its grid; without a grid, or with one that can't scroll, there is no
   * scroller.
   */
  override getScroller(): Scroller | null {
    return this.grid?.scrollable ?? null;
  }

  /** While the list is read, the user can go on searching. */
  override addMask(mask: LoadMask): void {
    // The mask covers just the list, which leaves the search strip free. Another kind of grid gets
    // the mask over the page.
    const list = this.getList();
    if (list) list.addMask(mask);
    else super.addMask(mask);
  }

  // Search

  applyFilterPanel(setting: Setting<FilterPanel>, old?: FilterPanel): FilterPanel | null {
    // A plain object given to an existing panel changes that panel and returns it, so what the
    // user has typed there isn't lost with a new one. Anything else goes to makeGiven.
    if (old && isPlainObject(setting)) return old.setConfig(setting);
    const panel = makeGiven<FilterPanel>(setting, FilterPanel);
    return panel?.on("extendedbuttontap", "onFilterPanelExtendedButtonTap", this) ?? null;
  }

  updateFilterPanel(panel: FilterPanel): void {
    // Goes in at the very top, above totals or a message that may already be there.
    this.getTopContainer().insert(0, panel);
  }

  onFilterPanelExtendedButtonTap(): void {
    this.fire("extendedfiltersselect", this);
  }

  /** How many records there are; null where that couldn't be found out. */
  setFoundResultCount(count: number | null): void {
    // Zero is a known count and gets the caption with 0; null falls back to the general title of
    // the filters.
    const isKnown = typeof count === "number";
    const title = isKnown ? text("Sys.GridPage.RecordsFound.Caption", count) : text("Sys.ExtendedFiltersPicker.Title");
    this.getResultPanel().setConfig({ title });
  }

  // The buttons beside the search

  getFolderButtonConfig(): ToolButton {
    // The name comes before the default config, which may replace it; the listeners come after, so
    // the tap always reaches onFolderButtonTap unless a caller overrides them.
    const accessibleName = text("Sys.FoldersPicker.DefaultTitle");
    return {
      accessibleName,
      ...this.defaultFolderButtonConfig,
      listeners: { tap: this.stopping("onFolderButtonTap") },
    };
  }

  getSummaryButtonConfig(): ToolButton {
    return {
      cls: `qv-grid-summary-button ${indicator}`,
      iconCls: "qv-grid-summary-button-icon",
      iconAlign: "center",
      accessibleName: text("Sys.GridPage.Summaries.Caption"),
      listeners: { tap: this.stopping("onSummaryButtonTap") },
    };
  }

  applyFolderButton(setting: Setting<Button>): Button | null {
    // Here the given config is spread last, so a page can replace the icon, class or listeners of
    // the default button.
    return makeGiven<Button>(setting, Button, (config) => ({ ...this.getFolderButtonConfig(), ...config }));
  }

  updateFolderButton(button: Button | null, old?: Button | null): void {
    this.replacePanelButton(button, old);
  }

  applySummaryButton(setting: Setting<Button>): Button | null {
    return makeGiven<Button>(setting, Button, (config) => ({ ...this.getSummaryButtonConfig(), ...config }));
  }

  updateSummaryButton(button: Button | null, old?: Button | null): void {
    this.replacePanelButton(button, old);
  }

  /**
   * Each new button is inserted first in the strip, so of the folder and summary buttons the one
   * set later stands before the other. The filter panel has to exist by then.
   */
  private replacePanelButton(button: Button | null, old?: Button | null): void {
    old?.destroy();
    if (button) this.filterPanel.getButtonsContainer().insert(0, button);
  }

  /** Answers the tap on a button that lies on something else that can be tapped. */
  private stopping(operation: "onFolderButtonTap" | "onSummaryButtonTap" | ResultPanelHandler | "onStateButtonTap") {
    // The panel of results listens for taps on its whole element, so the event is stopped before
    // the handler runs; otherwise a tap on the clear button would count as a tap on the title too.
    // The method is looked up at the tap, so an override in a subclass is used.
    return (button: Button, event: Gesture) => {
      event.stop();
      this[operation](button);
    };
  }

  onFolderButtonTap(_button?: Button): void {
    this.fire("folderbuttontap", this);
  }

  onSummaryButtonTap(button: Button): void {
    this.fire("summarybuttontap", button);
  }

  // The panel of results

  getResultPanelConfig(): Made<TitleBar> {
    // Read once, when the panel is first made. The folder and summary buttons get a counterpart
    // here if they are set at that moment, so they have to be configured before the first call of
    // getResultPanel.
    const left = { align: "left" };
    const filters: ToolButton = {
      ...left,
      itemId: buttonIds.filters,
      cls: `qv-extended-filter-button ${indicator}`,
      iconCls: "qv-extended-filter-icon",
      accessibleName: text("Sys.ExtendedFiltersPicker.Title"),
      listeners: { tap: this.stopping("onResultPanelExtendedButtonTap") },
    };
    // The listeners come last and replace the tap from the button beside the search, so each place
    // has its own handler, though both fire folderbuttontap.
    const folder: ToolButton = {
      ...this.getFolderButtonConfig(),
      ...left,
      itemId: buttonIds.folder,
      listeners: { tap: this.stopping("onResultPanelFolderButtonTap") },
    };
    const summary: ToolButton = {
      ...this.getSummaryButtonConfig(),
      ...left,
      itemId: buttonIds.summary,
      listeners: { tap: this.stopping("onResultPanelSummaryButtonTap") },
    };
    const clear: ToolButton = {
      align: "right",
      iconCls: "qv-extended-filter-clear-icon",
      accessibleName: text("Sys.Picker.Button.Clear"),
      listeners: { tap: this.stopping("onResultPanelClearButtonTap") },
    };
    const toolItems = [
      filters,
      ...(this.folderButton ? [folder] : []),
      ...(this.summaryButton ? [summary] : []),
      clear,
    ];
    return { cls: "qv-filters-result-panel", toolItems };
  }

  /**
   * The config counts on the call that creates the panel; later calls return the same panel and
   * ignore it. The panel isn't on the page until showResultPanel inserts it.
   */
  getResultPanel(config?: Made<TitleBar>): TitleBar {
    if (!this.resultPanel) {
      this.resultPanel = TitleBar.create({ ...this.getResultPanelConfig(), ...config });
      this.resultPanel.element.on("tap", "onResultPanelTitleTap", this);
      this.own(() => this.resultPanel?.destroy());
    }
    return this.resultPanel;
  }

  /**
   * Takes the number for each button. For showResultPanel(2, null, 3) the filters button reads "2"
   * and the summary button "3", while the folder button keeps the text it had. A zero is a number
   * and is shown as "0".
   */
  showResultPanel(filtersCount: number, foldersCount?: number | null, summariesCount?: number | null): TitleBar {
    const panel = this.getResultPanel({ title: text("Sys.DefaultMask.LoadingText") });
    const counts = {
      [buttonIds.filters]: filtersCount,
      [buttonIds.folder]: foldersCount,
      [buttonIds.summary]: summariesCount,
    };
    for (const [id, count] of Object.entries(counts)) {
      // Finds nothing for a folder or summary button that the panel was made without; its count is
      // then passed over.
      const button = panel.toolItems.find(({ itemId }) => itemId === id);
      if (typeof count === "number") button?.setConfig({ text: String(count) });
    }
    // Inserted once, above the search strip; after that the panel is just hidden and shown.
    if (!panel.parent) this.getTopContainer().insert(0, panel);
    // What narrows the list as well has to be seen.
    this.filterPanel.setConfig({ hidden: !this.filterPanel.isNarrowing() });
    panel.show();
    return panel;
  }

  /**
   * The search strip comes back even if showResultPanel had hidden it. The panel itself is kept
   * with its buttons for the next time.
   */
  hideResultPanel(): void {
    this.resultPanel?.hide();
    this.filterPanel.show();
  }

  onResultPanelExtendedButtonTap(): void {
    this.fire("extendedfiltersselect", this);
  }

  onResultPanelFolderButtonTap(): void {
    this.fire("folderbuttontap", this);
  }

  onResultPanelSummaryButtonTap(button: Button): void {
    this.fire("summarybuttontap", button);
  }

  onResultPanelClearButtonTap(): void {
    this.fire("resultpanelclearbuttontap");
  }

  onResultPanelTitleTap(): void {
    this.fire("resultpaneltitletap");
  }

  // Totals

  /** One stands beside the search, the other among the results: the user sees now this one, now that. */
  getSummaryButtons(): readonly (Button | null | undefined)[] {
    // Either entry can be null or undefined, as when no panel of results has been made yet, so
    // callers have to skip the gaps. Looking here doesn't create the panel.
    return [
      this.summaryButton,
      this.resultPanel?.toolItems.find(({ itemId }) => itemId === buttonIds.summary) as Button,
    ];
  }

  /**
   * Added hidden after what the top container holds, and so below the search strip; whoever fills
   * it has to show it.
   */
  getSummariesPanel(): SummariesPanel {
    this.summariesPanel ??= this.getTopContainer().add<SummariesPanel>(SummariesPanel.create({ hidden: true }));
    return this.summariesPanel;
  }

  // The filters' form

  getExtendedFiltersPicker(columnConfigs: FilterColumns, values: FilterValues | null): ExtendedFiltersPicker {
    // The form is made once and reused. The new columns are set in a call of their own, so that
    // they are in place when the values that belong to them arrive.
    if (this.extendedFiltersPicker) {
      this.extendedFiltersPicker.component.setConfig({ columnConfigs });
      this.extendedFiltersPicker.component.setConfig({ values });
      return this.extendedFiltersPicker;
    }
    this.extendedFiltersPicker = ExtendedFiltersPicker.create({
      title: text("Sys.ExtendedFiltersPicker.Title"),
      // It stays open under the pickers of single values.
      popup: { ignoreBack: false },
      component: { columnConfigs, values },
      listeners: { initialize: (picker: Component) => void this.fire("extendedfilterspickerinitialize", picker) },
    });
    // The choice comes back through onExtendedFiltersPickerChoose, which reads filters and values
    // from the form.
    this.extendedFiltersPicker.on("choose", "onExtendedFiltersPickerChoose", this);
    return this.extendedFiltersPicker;
  }

  /**
   * The picker joins the viewport at its first opening. The form's search field is emptied before
   * it is shown, so an old search doesn't hide columns at the next opening.
   */
  showExtendedFiltersPicker(columnConfigs: FilterColumns, values: FilterValues | null): void {
    const picker = this.getExtendedFiltersPicker(columnConfigs, values);
    if (!picker.parent) viewport.add(picker);
    picker.component.clearSearchField();
    picker.show();
  }

  /**
   * Filters and raw values travel together: the first narrow the list, the second let the form be
   * filled in again when it is reopened.
   */
  onExtendedFiltersPickerChoose({ component: form }: ExtendedFiltersPicker): void {
    this.fire("extendedfilterschange", this, form.getFilters(), form.getItemValues());
  }

  /**
   * Two nulls in the same event mean that no conditions are left, so the controller needs no
   * separate event for clearing.
   */
  onExtendedFilterClearButtonTap(): void {
    this.fire("extendedfilterschange", this, null, null);
  }

  // Folders

  getFoldersPicker(): FoldersPicker {
    // Made once, with its three listeners bound in the same step, so that reopening it doesn't
    // bind them twice.
    if (!this.foldersPicker) {
      this.foldersPicker = FoldersPicker.create({ popup: { ignoreBack: false } });
      this.foldersPicker.on("folderexpanded", "onFolderExpanded", this);
      this.foldersPicker.on("folderselected", "onFolderSelected", this);
      this.foldersPicker.on("clear", "onFolderClear", this);
    }
    return this.foldersPicker;
  }

  showFoldersPicker(): void {
    const picker = this.getFoldersPicker();
    if (!picker.parent) viewport.add(picker);
    picker.show();
  }

  /**
   * Makes a list for one level of folders and adds it to the picker under the given record. It
   * creates the picker if need be but doesn't show it.
   */
  addFoldersList(store: AbstractFoldersStore, record: BaseModel | null, shouldActivate?: boolean): List {
    const list = this.getFoldersPicker().createList(store);
    this.getFoldersPicker().addList(list, record, shouldActivate);
    return list;
  }

  onFolderExpanded(list: List, record: BaseModel): void {
    this.fire("folderexpanded", list, record);
  }

  /**
   * Only the record matters to the controller; the other arguments belong to the event's
   * signature.
   */
  onFolderSelected(_list: List, _index: number, _row: unknown, record: BaseModel): void {
    this.fire("folderchange", record);
  }

  /**
   * Null in place of a record says that no folder is chosen.
   */
  onFolderClear(): void {
    this.fire("folderchange", null);
  }

  // What can be done

  override getQuickActions(): readonly ActionSettings[] {
    // Compared with true itself, so an action that leaves the flag undefined isn't offered here.
    return super.getQuickActions().filter(({ isQuickAction }) => isQuickAction === true);
  }

  /**
   * The button shown before is taken off first, so repeated calls with true leave one button, not
   * several. Returns null when it isn't to be shown or the page has no navigation panel.
   */
  showAddButton(isShown: boolean): Button | null {
    if (this.shownAddButton) this.navigationPanel?.removeButton(this.shownAddButton);
    const accessibleName = text("Sys.EmbeddedDetail.AddButton.Caption");
    const config = { accessibleName, ...this.addButton };
    this.shownAddButton = (isShown && this.navigationPanel?.addButton(config)) || null;
    return this.shownAddButton;
  }

  // The state of the page

  updateState(state: PageState | null): void {
    // Passes the state on as a button config: applyStateButton then changes or makes the button,
    // and updateStateButton puts it into the navigation panel. A panel that explains the former
    // state is hidden.
    this.setConfig({ stateButton: this.getStateButtonConfig(state) });
    this.hideStateInformationPanel();
  }

  getStateButtonConfig(state: PageState | null): Made<StateButton> | null {
    // No state and PageState.None are alike: neither has a button.
    if (!state || state === PageState.None) return null;
    const disabled = this.isStateButtonDisabled(state);
    return { state, disabled, listeners: { tap: this.stopping("onStateButtonTap") }, ...further({ align: "right" }) };
  }

  /**
   * The button is just a sign unless a subclass answers false for a state in which it can be
   * tapped.
   */
  isStateButtonDisabled(_state: PageState): boolean {
    return true;
  }

  /** The button that is there shows how one state becomes another. */
  applyStateButton(setting: Setting<StateButton>, old?: StateButton | null): StateButton | null {
    if (old && isPlainObject(setting)) return old.setConfig(setting);
    return makeGiven<StateButton>(setting, StateButton);
  }

  updateStateButton(button: StateButton | null, old?: StateButton | null): void {
    if (old) this.navigationPanel?.removeButton(old);
    if (button) this.navigationPanel?.addButton(button);
  }

  onStateButtonTap(): void {
    this.fire("statebuttontap", this, this.state);
  }

  /**
   * Made hidden, so that showing it can play the fade. The given config is spread last and can
   * change that; the class added at the end carries the state, for styles of its own.
   */
  createStateInformationPanel(state: PageState, config?: Made<StateInformationPanel>): StateInformationPanel {
    const panel = StateInformationPanel.create({
      showAnimation: { type: "fade", direction: "down" },
      hideAnimation: { type: "fade", direction: "up" },
      hidden: true,
      ...config,
    });
    return panel.addCls(`qv-state-${state}-information-panel`);
  }

  /**
   * One such panel at a time: the former is destroyed, not just hidden. The new one is rendered
   * straight into the page's inner element and not added as an item, which is why destroy has to
   * name it.
   */
  showStateInformationPanel(panel: StateInformationPanel): void {
    this.stateInformationPanel?.destroy();
    this.stateInformationPanel = panel;
    panel.setParent(this).renderTo(this.innerElement);
    panel.show();
  }

  hideStateInformationPanel(animate?: unknown): void {
    this.stateInformationPanel?.hide(animate);
  }

  /**
   * The pickers were added to the viewport, so destroying the page's own items wouldn't reach
   * them. A second call returns at once, and what was never made is skipped.
   */
  override destroy(): void {
    if (this.isDestroyed) return;
    this.extendedFiltersPicker?.destroy();
    this.stateInformationPanel?.destroy();
    this.foldersPicker?.destroy();
    super.destroy();
  }
}
