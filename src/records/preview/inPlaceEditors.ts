/*
 * Lets a user change a record without leaving its preview page. The page's own fields are edited
 * where they stand; for a lookup link or a detail's record, a tap on a swiped-out button puts an
 * editor in its place. The methods run with the page as `this` and share one state, its
 * `inPlaceEditing`, which holds the present `Editing` and hears named events such as
 * "lookupChosen" or "detailChanged". A start method has a generator build the editor in edit mode
 * and hands it over with a callback; that callback later shows the record again and saves it.
 */
import type { LookupEdit } from "#controls/fields/lookupEdit";
import { PickedField } from "#controls/fields/pickedField";
import type { Select } from "#controls/fields/select";
import { type DetailItem, ViewEmbeddedDetailLinkItem } from "#controls/record/detailItems";
import type { DraggableActions } from "#controls/record/draggableActions";
import type { EmbeddedDetail } from "#controls/record/embeddedDetail";
import { type RecordField, tellColumnSet, unwrapped } from "#controls/record/fields";
import type { ViewField } from "#controls/record/viewField";
import { CardViewModes } from "#core/vocabulary/pages";
import { AnalyticsManagerEventNames } from "#core/vocabulary/runtime";
import type { BaseModel } from "#data/models/baseModel";
import { isRecord } from "#data/models/converters";
import { hasOwnInput } from "#data/models/userInput";
import type { CardViewGenerator } from "#pages/generation/cardViewGenerator";
import type { Description } from "#pages/generation/descriptions";
import type { Button } from "#screen/button";
import type { Component } from "#screen/component";
import { isPressedUntouched } from "#screen/gestures";
import { controlUtils } from "#screen/helpers/controlUtils";
import { make } from "#screen/make";
import { isFocusGivenBack } from "#screen/modality";
import { recordPage } from "#sdk/recordPage";
import { BusinessRuleEvents } from "#sdk/rules/vocabulary";
import { Base } from "#toolkit/classes/base";
import { createByName } from "#toolkit/classes/registry";
import { deepMerge, isEmpty } from "#toolkit/objects";
import type { BasePreviewPage } from "./basePreviewPage";
import type { Editing } from "./inPlaceEditing";

/**
 * Set by showEditor on what an editor stands in for, and taken off again by hideEditor.
 */
const replacedCls = "x-replaced-in-place";

/** The record of a detail for which an editor stands, and where it belongs. */
function findEditedDetail({ editComponent, replacedComponent }: Partial<Editing>) {
  // `editComponent` may also be a lookup's editor or, for a field of the page itself, a plain
  // element. Those lack `isEmbeddedDetailItem`, so no record comes back and callers take it that
  // no detail is being edited.
  const item = editComponent && "isEmbeddedDetailItem" in editComponent ? (editComponent as DetailItem) : null;
  // What is replaced sits directly in its detail, so the parent's store is the one that holds the
  // record. Both results may be undefined.
  return { record: item?.record, store: (replacedComponent?.parent as EmbeddedDetail | undefined)?.store };
}

/** What a preview page lets the user edit: its own fields, and links and records of details, for which editors stand in. */
export class InPlaceEditors extends Base {
  // The one that is under way

  getInPlaceEditingConfig(this: BasePreviewPage): Editing | null {
    return this.inPlaceEditing.current;
  }

  setInPlaceEditingConfig(this: BasePreviewPage, config: Editing | null): void {
    this.inPlaceEditing.current = config;
  }

  startInPlaceEditingComponent(this: BasePreviewPage, config: Editing, cancelPrevious?: boolean): void {
    // Leaving the argument out counts as true; onFieldFocus is the caller that passes false.
    this.inPlaceEditing.start(config, cancelPrevious !== false);
  }

  completeInPlaceEditingComponent(this: BasePreviewPage, isRejected?: boolean): void {
    this.inPlaceEditing.complete(isRejected);
  }

  /** Where nothing was typed, there is nothing to check: what was there before may break a rule that came later. */
  doStopInPlaceEditingComponent(this: BasePreviewPage): void {
    const { record, store } = findEditedDetail(this.getInPlaceEditingConfig() ?? {});
    // Four things must hold: it is a detail's record, it isn't new, nothing was typed in it, and
    // its store still has it. A lookup's editing, a new record or a deleted one goes to `end`
    // instead.
    const isLeftAsItWas = record && !record.phantom && !hasOwnInput(record) && store?.getById(record.getId());
    if (isLeftAsItWas) this.completeInPlaceEditingComponent();
    else this.inPlaceEditing.end();
  }

  updateInPlaceEditingConfig(this: BasePreviewPage, changes?: Partial<Editing> | null): Editing | null {
    return this.inPlaceEditing.update(changes);
  }

  stopInPlaceEditingComponent(this: BasePreviewPage, changes?: Partial<Editing> | null): void {
    this.inPlaceEditing.stop(changes);
  }

  showEditor({ editComponent, replacedComponent }: Editing): void {
    // The cast holds for editors that replace something; onFieldFocus puts a plain DOM element
    // here.
    const editor = (editComponent as Component).addCls("x-in-place-editor");
    // The editor goes right behind what it replaces, and both stay in the document. Without a
    // replaced component the chain stops early and nothing is inserted.
    replacedComponent?.addCls(replacedCls).element.dom.after(editor.element.dom);
  }

  /** An editor whose picker is still sliding away goes with that. */
  hideEditor({ editComponent, replacedComponent }: Editing): void {
    // The replaced component may be gone by now: cancelling a new detail record destroys it.
    if (!replacedComponent?.isDestroyed) replacedComponent?.removeCls(replacedCls);
    const editor = editComponent as Component & Partial<Pick<Select, "picker">>;
    const { picker } = editor;
    // The editor is destroyed first, because a browser moves the focus to the body when the
    // focused element goes. Only then does the check for a lost focus tell anything.
    const leave = () => {
      editor.destroy();
      // Keys go on from the button that brought the editor.
      const isLost = isPressedUntouched() && document.activeElement === document.body;
      if (isLost) replacedComponent?.element.dom.querySelector("button")?.focus({ preventScroll: true });
    };
    // An editor without a picker, or whose picker is already closed, can go at once.
    if (!picker || picker.isDestroyed || picker.isHidden()) {
      leave();
      return;
    }
    // Takes the editor out of sight right away, while the component lives on until its picker has
    // closed.
    editor.element.dom.remove();
    // Must be set before `hide` is called. `single` lets `leave` run just once, and the order puts
    // it behind the other "hide" listeners, such as the one from getLookupInPlaceEdit, which still
    // count on the editor.
    picker.on("hide", leave, null, { single: true, order: "after" });
    picker.hide();
  }

  rejectChanges(this: BasePreviewPage): void {
    this.record?.rejectWithAssociations();
  }

  // Fields

  /** A choice has ended the editing, though keys go on where they were. */
  onFieldFocus(this: BasePreviewPage, field: RecordField, event: FocusEvent): void {
    // Without this return, the focus handed back to a picked field would begin a new editing.
    if (isFocusGivenBack && field instanceof PickedField) return;
    // No `replacedComponent` is given, since the field is edited where it stands. Methods such as
    // canEditNext and isOutdated tell by this that no editor was put in.
    this.startInPlaceEditingComponent({ editComponent: event.target as HTMLElement }, false);
  }

  onFieldBlur(this: BasePreviewPage): void {
    this.inPlaceEditing.hear("fieldLeft");
  }

  // Swiping

  onDraggableActionDragStart(this: BasePreviewPage): void {
    // The view has no current decorator while one is being dragged; the end of the drag names it.
    this.getView()?.setConfig({ currentDraggableCmp: null });
  }

  onDraggableActionDragEnd(this: BasePreviewPage, decorator: DraggableActions): void {
    this.getView()?.setConfig({ currentDraggableCmp: decorator });
  }

  onDraggableActionsButtonTap(
    this: BasePreviewPage,
    decorator: DraggableActions,
    button: Button,
    component: DetailItem | ViewField,
  ): void {
    const isDetailItem = "isEmbeddedDetailItem" in component;
    // Slides back before the check, so the buttons close even where the next editing is refused.
    decorator.animateOffset(0);
    if (!this.canEditNext()) return;
    if (isDetailItem) this.startInPlaceEditingEmbeddedDetailItem(decorator, button, component);
    else this.startInPlaceEditingLookup(decorator, button, component);
    const value = isDetailItem ? "EmbeddedDetailItem" : "LookupField";
    // Reached only when an editing was begun; a refused tap isn't counted.
    const properties = { control: "draggable-actions-button", value };
    this.trackAnalyticsEvent({ eventName: AnalyticsManagerEventNames.Tap, properties });
  }

  // Lookups

  startInPlaceEditingLookup(
    this: BasePreviewPage,
    decorator: DraggableActions,
    _button: Button,
    component: ViewField,
  ): void {
    // A field without a record of its own shows one of the page's. getLookupInPlaceEdit chooses in
    // the same way, and the two must agree, or the rules would run on another record than the one
    // edited.
    const record = component.getRecord() ?? (this.record as BaseModel);
    const editor = this.getLookupInPlaceEdit(decorator, component);
    // The callback is handed over unbound, so whoever runs it has to supply the page as `this`, as
    // onLookupInPlaceEditFieldChange does. Starting comes before the rules are run, because their
    // answer is checked against the editing under way.
    this.startInPlaceEditingComponent({
      editComponent: editor,
      replacedComponent: decorator,
      shouldExecuteRulesBeforeSave: true,
      completeEditingCallback: this.completeLookupInPlaceEditingCallback,
    });
    this.changeListenersOnRecordEvents(record);
    this.executeRulesForRecord({
      record,
      columnName: component.name,
      event: BusinessRuleEvents.Load,
      success: () => {
        // The rules may answer after the user has gone on to another editing; this editor must
        // then neither take the focus nor open its picker.
        if (this.getInPlaceEditingConfig()?.editComponent !== editor) return;
        editor.focus();
        editor.showPicker();
      },
    });
  }

  getLookupInPlaceEdit(this: BasePreviewPage, decorator: DraggableActions, component: ViewField): LookupEdit {
    const record = component.getRecord() ?? (this.record as BaseModel);
    const name = component.name ?? "";
    const generator = this.createEditorGenerator(this.getLookupInPlaceEditCardViewGeneratorConfig());
    // Where the generator gives nothing for the column, an empty description lets the id still be
    // set below.
    const description = generator.generateColumnItemByName(name, record.modelName) ?? {};
    // Records of details can share column names with the page and with each other. The record's id
    // in the field's id keeps them apart: "Owner" of two linked records gives two different ids.
    if (record !== this.record) {
      const id = String(record.getId());
      description.id = controlUtils.getFieldId(this.getView()?.id ?? "", name, CardViewModes.Edit, id);
    }
    const value = record.get(name);
    const listeners = {
      // The sheet goes before the field takes what was chosen.
      itemtap: {
        // `editor` is declared further down. The arrow reads it only at a tap, when it has its
        // value; reading it while the listeners are built would throw.
        fn: () => this.onLookupInPlaceEditPickerItemTap(editor.picker as Component),
        order: "before" as const,
      },
      hide: () => this.onLookupInPlaceEditPickerHide(),
    };
    // The field gets a clone of the lookup's record, and null where the value is no record.
    // Merging into a new object leaves the description's own picker config as it was.
    // `hideOnItemTap` is off because the tap handler hides the picker itself.
    const editor = make<LookupEdit>(
      {
        ...description,
        value: isRecord(value) ? (value as BaseModel).clone() : null,
        defaultPickerConfig: deepMerge({}, description.defaultPickerConfig, { hideOnItemTap: false, listeners }),
      },
      "qvlookupedit",
    );
    // Only the parent is set here; showEditor puts the element into the document.
    editor.setParent(decorator.parent);
    return editor;
  }

  /**
   * Asks for no focus or blur events, unlike the config for a detail's record: a lookup's editing
   * is followed through its picker and its changes.
   */
  getLookupInPlaceEditCardViewGeneratorConfig(this: BasePreviewPage): Description {
    return {
      mode: CardViewModes.Edit,
      viewId: this.getView()?.id,
      eventListeners: {
        scope: this,
        fieldChange: this.onLookupInPlaceEditFieldChange,
        lookupStoreBeforeLoad: this.onLookupStoreBeforeLoad,
      },
      changeModeOperations: this.getChangeModeOperations(),
    };
  }

  createEditorGenerator(this: BasePreviewPage, config: Description): CardViewGenerator {
    const modelName = this.getModelName();
    const columnSetsConfigs = recordPage.getColumnSets(modelName);
    // The page's model name and column sets come after the spread, so they win over entries of the
    // same name in `config`. The page also names the class, so the kind of generator depends on
    // it.
    return createByName(this.getCardViewGeneratorClassName(), { ...config, modelName, columnSetsConfigs });
  }

  onLookupInPlaceEditPickerItemTap(this: BasePreviewPage, picker: Component): void {
    // Told before the picker is hidden, since hiding leads to "lookupClosed". In this order a
    // closing after a choice can be told from one without.
    this.inPlaceEditing.hear("lookupTapped");
    picker.hide();
    // By then the field has taken the value, and has raised "change" if it is another one.
    queueMicrotask(() => this.inPlaceEditing.hear("lookupKept"));
  }

  /**
   * Reached by any way of closing, also when hideEditor hides a picker that is still open.
   */
  onLookupInPlaceEditPickerHide(this: BasePreviewPage): void {
    this.inPlaceEditing.hear("lookupClosed");
  }

  /** A value ends the editing; without one the user may want to choose another. */
  onLookupInPlaceEditFieldChange(this: BasePreviewPage, field: RecordField, value: unknown): void {
    // A value that the record itself puts into the field isn't the user's, and must not end the
    // editing or cause a save.
    if (field.changingFromRecord) return;
    // Kept for comparison: the check may answer when another editing is already under way.
    const editing = this.getInPlaceEditingConfig();
    this.inPlaceEditing.hear("lookupChanges");
    this.doChangeField(field, value, (isValid) => {
      // A refused value leaves the editor standing, and an answer for an earlier editing must not
      // touch the present one.
      if (!isValid || editing !== this.getInPlaceEditingConfig()) return;
      // Choosing an account gives "lookupChanges", then "lookupChosen", and ends here. Clearing
      // the field gives "lookupChanges", then "lookupCleared", and goes on to show and save the
      // record below while the editor stays.
      if (!isEmpty(value)) {
        this.inPlaceEditing.hear("lookupChosen");
        return;
      }
      this.inPlaceEditing.hear("lookupCleared");
      const replaced = editing?.replacedComponent;
      if (!replaced) return;
      editing.completeEditingCallback?.call(this, replaced);
      // The link has gone with its value, but the group of fields is still needed.
      tellColumnSet(replaced, false);
    });
  }

  completeLookupInPlaceEditingCallback(this: BasePreviewPage): void {
    // The view is brought up to date first, so the user sees the new value without waiting for the
    // save.
    this.showRecordAgain();
    this.doSaveData();
  }

  showRecordAgain(this: BasePreviewPage): void {
    // After the rules have answered, another page may stand here.
    if (this.record && !this.isDestroyed) this.getView()?.panel?.setRecord(this.record);
  }

  // Records of details

  startInPlaceEditingEmbeddedDetailItem(
    this: BasePreviewPage,
    decorator: DraggableActions,
    _button: Button,
    component: DetailItem,
  ): void {
    // The editor is built before `startInPlaceEditingComponent` runs, so at that moment the
    // previous editing still stands.
    this.startInPlaceEditingComponent({
      editComponent: this.getEmbeddedDetailItemInPlaceEdit(decorator, component),
      replacedComponent: decorator,
      shouldExecuteRulesBeforeSave: true,
      completeEditingCallback: this.completeEmbeddedDetailItemInPlaceEditingCallback,
    });
    this.doEmbeddedDetailItemAdd(component.record as BaseModel);
  }

  /** The editor for a detail's record; `container` is what shows that record now. */
  getEmbeddedDetailItemInPlaceEdit(this: BasePreviewPage, container: Component, { record }: DetailItem): DetailItem {
    // Works only while `container` sits directly in its detail, which findEditedDetail relies on
    // too.
    const detail = container.parent as EmbeddedDetail;
    const columnSet = recordPage.getColumnSets(this.modelClass).get(detail.name ?? "");
    const generator = this.createEditorGenerator(this.getEmbeddedDetailItemInPlaceEditCardViewGeneratorConfig());
    // Without a column set for this detail there is no function for edit fields, and the detail is
    // asked to create the item without one.
    const createItem = columnSet && generator.getCreateEmbeddedDetailItemFn(columnSet);
    const item = detail.createDetailItem(record as BaseModel, createItem) as DetailItem;
    item.setParent(detail);
    item.setConfig({ record });
    return item;
  }

  getEmbeddedDetailItemInPlaceEditCardViewGeneratorConfig(this: BasePreviewPage): Description {
    // The handlers are handed over unbound; `scope` makes the page their `this`.
    return {
      mode: CardViewModes.Edit,
      pageType: this.pageType,
      viewId: this.getView()?.id,
      eventListeners: {
        scope: this,
        embeddedDetailItemDeleted: this.onEmbeddedDetailItemInPlaceEditDeleted,
        fieldFocus: this.onEmbeddedDetailItemInPlaceEditFieldFocus,
        fieldBlur: this.onEmbeddedDetailItemInPlaceEditFieldBlur,
        fieldChange: this.onEmbeddedDetailItemInPlaceEditFieldChange,
        lookupStoreBeforeLoad: this.onLookupStoreBeforeLoad,
      },
    };
  }

  /**
   * Moving between two fields of the same editor also ends in these two handlers, so "detailLeft"
   * alone doesn't mean that the user is done with the record.
   */
  onEmbeddedDetailItemInPlaceEditFieldFocus(this: BasePreviewPage): void {
    this.inPlaceEditing.hear("detailEntered");
  }

  onEmbeddedDetailItemInPlaceEditFieldBlur(this: BasePreviewPage): void {
    this.inPlaceEditing.hear("detailLeft");
  }

  onEmbeddedDetailItemInPlaceEditFieldChange(this: BasePreviewPage, field: RecordField, value: unknown): void {
    // As with lookups, values that come from the record are no input of the user's.
    if (field.changingFromRecord) return;
    const editing = this.getInPlaceEditingConfig();
    this.inPlaceEditing.hear("detailChanges");
    this.doChangeField(field, value, (isValid) => {
      // An empty value counts like any other here, unlike in a lookup's editor, as the record may
      // have more fields to fill in.
      if (isValid && editing === this.getInPlaceEditingConfig()) this.inPlaceEditing.hear("detailChanged");
    });
  }

  /** The rules look at what is edited as long as its fields stand. */
  endInPlaceEditing(this: BasePreviewPage): void {
    // Dropping an empty record has completed the editing already, so "pageLeft" is told only where
    // nothing was dropped.
    if (!this.dropEmptyRecord()) this.inPlaceEditing.hear("pageLeft");
  }

  /** What the rules have refused in an editor stays there: without its fields they would let it be saved. */
  canEditNext(this: BasePreviewPage): boolean {
    if (this.dropEmptyRecord()) return true;
    const { editComponent, replacedComponent } = this.getInPlaceEditingConfig() ?? {};
    const { element } = (editComponent as Component | undefined) ?? {};
    // A field of the page itself replaces nothing and never holds up the next editing; an editor
    // does so only while something in it is marked invalid.
    if (!replacedComponent || !element?.dom.querySelector(".x-invalid")) return true;
    // Brings the refused value into view, so the user sees why the tap had no effect.
    this.getView()?.scrollToElement(element);
    return false;
  }

  /** Whether an editor shows what was refused there, and what the user has corrected, or deleted, on another page since. */
  isOutdated(this: BasePreviewPage): boolean {
    const { editComponent, replacedComponent } = this.getInPlaceEditingConfig() ?? {};
    const dom = replacedComponent && (editComponent as Component).element.dom;
    // A lookup's editor can carry the mark on its own element, while a detail's editor has it on a
    // field inside; hence both checks.
    if (!dom || !(dom.matches(".x-invalid") || dom.querySelector(".x-invalid"))) return false;
    const edited = unwrapped(replacedComponent) as DetailItem | ViewField;
    // A detail's record is outdated once it holds no input of the user's any more. A lookup is
    // outdated once its own column is no longer unsent, whatever else in the record still is.
    if ("isEmbeddedDetailItem" in edited) return !hasOwnInput(edited.record as BaseModel);
    return !((edited as ViewField).getRecord() ?? this.record)?.isUnsent((edited as ViewField).name ?? "");
  }

  /** A new record in which nothing was typed goes with its editor. */
  dropEmptyRecord(this: BasePreviewPage): boolean {
    const { record, store } = findEditedDetail(this.getInPlaceEditingConfig() ?? {});
    // A record that was saved before is kept even if nothing was typed, as is a new one with
    // input.
    if (!record?.phantom || hasOwnInput(record)) return false;
    // Taken out before the editing is completed, so that the completion finds the store without
    // it. The true returned tells callers that no editing is left.
    store?.remove(record);
    this.completeInPlaceEditingComponent();
    return true;
  }

  onEmbeddedDetailItemInPlaceEditDeleted(this: BasePreviewPage): void {
    this.inPlaceEditing.hear("detailDeleted");
  }

  completeEmbeddedDetailItemInPlaceEditingCallback(this: BasePreviewPage, replaced: Component): void {
    const item = unwrapped(replaced) as DetailItem | null;
    // The item may have been deleted along with its record; the saving below is needed all the
    // same.
    if (item && !item.isDestroyed) {
      // A link can take its record again by itself; for other items the whole panel is given the
      // page's record.
      if (item instanceof ViewEmbeddedDetailLinkItem) item.setRecord(item.record);
      else this.showRecordAgain();
    }
    this.doSaveData();
  }

  /** A new record that isn't wanted leaves nothing behind. */
  cancelEmbeddedDetailItemInPlaceEditingCallback(this: BasePreviewPage, replaced: Component): void {
    const item = unwrapped(replaced) as DetailItem | null;
    // A record that already exists keeps its item when the editing is cancelled. Destroying
    // `replaced` rather than the item takes the swipe decorator away too.
    if (item && !item.isDestroyed && item.record?.phantom) replaced.destroy();
  }
}
