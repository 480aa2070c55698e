/*
 * Gathers filter modules in one strip and joins their conditions. `addModule` ties a module to the
 * panel and puts its component into the strip or, for an extra one, into a container of its own.
 * When the user chooses something, the module fires "filterchange" on the panel, and `getFilters`
 * then asks the modules anew. The extra container is made with the first extra component and gets
 * its unfold button only if a module named "Search" has a component by then, so the search has to
 * be added before the extra modules.
 */
import { text } from "#core/texts/texts";
import { FilterModuleTypes } from "#core/vocabulary/enums";
import { Filter } from "#data/filters/filter";
import { Button } from "#screen/button";
import { Container } from "#screen/container";
import type { Gesture } from "#screen/gestures";
import { type Made, make, makeGiven, type Setting } from "#screen/make";
import { further } from "#toolkit/classes/base";
import { option, options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import { KeyedCollection } from "#toolkit/collections/keyedCollection";
import { fillUp, isPlainObject } from "#toolkit/objects";
import type { BaseFilterModule } from "./baseFilterModule";

/**
 * The strip over a list in which the user narrows it. Raises "filterchange" (module) when the list has to be read anew, and
 * "extendedbuttontap" (panel, button, event). It is hidden until it has a module.
 */
@published("Quovane.controls.FilterPanel", { also: ["Quovane.FilterPanel"], type: "qvfilterpanel" })
export class FilterPanel extends options(Container, {
  cls: "x-filters-panel",
  hidden: true,
  extendedButton: option<Button | null, Setting<Button>>(false),
}) {
  private readonly modules = KeyedCollection.create() as KeyedCollection<BaseFilterModule>;
  private buttonsContainer: Container | null = null;
  private extraContainer: Container | null = null;
  private unfoldButton: Button | null = null;

  getModules(): KeyedCollection<BaseFilterModule> {
    return this.modules;
  }

  getModuleByName<T extends BaseFilterModule>(name: string): T | undefined {
    return this.modules.get(name) as T | undefined;
  }

  addModule<T extends BaseFilterModule>(config: Made<T>): T {
    this.setConfig({ hidden: false });
    const module = make<T>(withPlaceHolder(config) as Made<T>, "qvbasefiltermodule");
    // The module's `change` fires on this panel; as long as `panel` is null, a change goes
    // unheard.
    module.panel = this;
    // Only the module's component becomes an item here, so the module itself is tied to the
    // panel's end. One that was destroyed earlier does no harm, as its `destroy` returns at once
    // the second time.
    this.own(() => module.destroy());
    const { component } = module;
    if (component && module.isExtra) this.getExtraContainer().add(component.addCls("x-external"));
    else if (component) this.add(component);
    this.modules.add(module.name ?? "", module);
    // Comes after the module has joined the collection, because the count goes through the
    // collection. A module may narrow the list from the start, before any event is raised.
    this.countExtraFilters();
    return module;
  }

  /** All conditions together. */
  getFilters(): Filter {
    const filters = this.modules.getRange().map((module) => module.getFilter());
    return Filter.group(filters.filter((filter) => filter !== null));
  }

  isNarrowing(): boolean {
    return this.modules.getRange().some(isNarrowing);
  }

  // Modules folded away

  private getExtraContainer(): Container {
    if (!this.extraContainer) {
      const search = this.getModuleByName("Search")?.component;
      // Without a search there is no place for the unfold button, so the extra filters are then
      // shown from the beginning.
      this.extraContainer = this.add(
        Container.create({ cls: "x-external-container", docked: "bottom", hidden: Boolean(search) }),
      );
      if (search) {
        this.addCls("x-external-filters");
        this.unfoldButton = Button.create({
          cls: "x-external-filter-button qv-button-indicator-label",
          iconCls: "x-external-filter-icon",
          accessibleName: text("Sys.FilterPanel.UnfoldButton"),
          handler: () => this.toggleExtraFilters(),
        });
        this.unfoldButton.renderTo(search.element);
        // The button is rendered straight into the search component's element and is no item of
        // the panel, so it has to be destroyed separately.
        this.own(() => this.unfoldButton?.destroy());
        // Runs ahead of the other listeners, so the number on the button is already right when
        // they respond to the change.
        this.on("filterchange", this.countExtraFilters, this, { order: "before" });
        // The container is hidden already; this call gives the button its first `aria-expanded`,
        // "false".
        this.toggleExtraFilters(false);
      }
    }
    return this.extraContainer;
  }

  toggleExtraFilters(isShowed?: boolean): void {
    const container = this.extraContainer;
    // Only a boolean sets the state. Without one, as from the button's handler, the container
    // switches to the opposite of what it is.
    container?.setConfig({ hidden: typeof isShowed === "boolean" ? !isShowed : !container.hidden });
    this.unfoldButton?.element.setAttribute("aria-expanded", String(!container?.hidden));
  }

  /** Folded away, they narrow the list all the same: the button says how many do. */
  private countExtraFilters(): void {
    const count = this.modules.getRange().filter((module) => module.isExtra && isNarrowing(module)).length;
    // With three extra modules of which two narrow the list, the button shows "2"; with none it
    // shows no text rather than "0".
    this.unfoldButton?.setConfig({ text: count > 0 ? String(count) : null });
  }

  // Buttons

  getButtonsContainer(): Container {
    this.buttonsContainer ??= this.add(Container.create({ cls: "qv-filter-panel-buttons-container", layout: "hbox" }));
    return this.buttonsContainer;
  }

  /** The buttons give way to a text that is searched for. */
  showButtons(isShown: boolean): void {
    // Has no effect before the container exists, and isn't remembered: a container made later
    // starts out shown.
    this.buttonsContainer?.setConfig({ hidden: !isShown });
  }

  applyExtendedButton(setting: Setting<Button>): Button | null {
    return makeGiven<Button>(setting, Button, (config) =>
      fillUp(config, {
        cls: "qv-extended-filter-button qv-button-indicator-label",
        iconCls: "qv-extended-filter-icon",
        handler: (button: Button, event: Gesture) => {
          event.stop();
          this.fire("extendedbuttontap", this, button, event);
        },
      }),
    );
  }

  updateExtendedButton(button: Button | null, old?: Button | null): void {
    old?.destroy();
    if (button) this.getButtonsContainer().add(button);
  }
}

function isNarrowing(module: BaseFilterModule): boolean {
  const filter = module.getFilter();
  // A group without conditions lets everything through, so it doesn't count. A filter that has no
  // `subfilters` gives undefined here, which differs from 0, and therefore counts as narrowing.
  return filter !== null && filter.subfilters?.length !== 0;
}

function withPlaceHolder(config: Made<BaseFilterModule>): Made<BaseFilterModule> {
  const { xtype, component } = config;
  // Only a search whose component is still plain settings can be given a placeholder here; a
  // component that is already made stays as it is.
  if (xtype !== FilterModuleTypes.Search || !isPlainObject(component)) return config;
  const { placeHolder = null } = component as { placeHolder?: string | null };
  // With `||` an empty placeholder is replaced by the default as well, not just a missing one.
  const shown = further({ placeHolder: placeHolder || text("Sys.SearchField.DefaultPrefix") });
  // Copies on both levels leave the caller's settings untouched, so they can be used again.
  return { ...config, component: { ...component, ...shown } };
}
