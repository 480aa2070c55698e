/*
 * Turns the column sets of a record page into plain component descriptions. generate passes each
 * set through getConfigByType, which makes of it a button, an embedded detail, a component named
 * by its xtype or a list of fields. A field starts in generateColumnItem, which joins the
 * configured column with the model's and takes the edit or the preview branch. Custom
 * configuration is merged after the generated options. Mode, rights, viewId and eventListeners are
 * options of the class that the steps share, and the generator of embedded details calls back into
 * this one for its columns.
 */
import { logger } from "#core/log/logger";
import { findText } from "#core/texts/texts";
import { type CardViewMode, CardViewModes, ChangeModes, ColumnTypes, ViewTypes } from "#core/vocabulary/enums";
import { BaseModel } from "#data/models/baseModel";
import { modelUtils } from "#data/models/modelUtils";
import { controlUtils } from "#screen/helpers/controlUtils";
import { behaviour } from "#sdk/behaviour";
import { findColumnSet, recordPage } from "#sdk/recordPage";
import { section } from "#sdk/section";
import { applicationConfig } from "#structure/applicationConfig";
import type { ColumnItem, ColumnSet } from "#structure/pageSettings";
import { Base } from "#toolkit/classes/base";
import { options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import { createByName } from "#toolkit/classes/registry";
import type { KeyedCollection } from "#toolkit/collections/keyedCollection";
import { deepCopy, deepMerge, fillUp, isEmpty } from "#toolkit/objects";
import type { Description, EventListeners, HandlerName, ShownColumn } from "./descriptions";
import type { CreateItem, EmbeddedDetailGenerator } from "./embeddedDetailGenerator";

/**
 * Describes a record page: what its panel is to hold, in plain data, from what modules configured for the model. A page may
 * name a class of its own that describes parts of it otherwise.
 */
@published("Quovane.ViewGeneration.CardViewGenerator", { also: ["Quovane.CardViewGenerator"] })
export class CardViewGenerator extends options(Base, {
  modelName: null as string | null,
  columnSetsConfigs: null as KeyedCollection<ColumnSet> | null,
  mode: null as CardViewMode | null,
  /** Begins the identifiers of all fields. */
  viewId: null as string | null,
  eventListeners: {} as EventListeners,
  /** What the user may do on the page. */
  changeModeOperations: null as { canUpdate?: boolean } | null,
}) {
  /** The column sets in order, then the buttons that lead to lists of related records. */
  generate(): Description[] {
    // Two lists keep the order within each group: configured as set A, detail B, set C, the page
    // gets A, C, B.
    const sets: Description[] = [];
    const details: Description[] = [];
    for (const set of this.columnSetsConfigs?.getRange() ?? []) {
      if (this.isEdit() && set.isStandardDetail) continue;
      const description = this.generateColumnSet(set);
      if (!description) continue;
      // getStandardDetailConfig puts the column set itself under detailConfig. That tells a button
      // from a set here, and gives shouldShowStandardDetail the settings it reads.
      if (!description.detailConfig) sets.push(description);
      else if (this.shouldShowStandardDetail(description.detailConfig)) details.push(description);
    }
    return [...sets, ...details];
  }

  /**
   * A mode passed in counts instead of the page's own, so that a single column can be described
   * for another mode. A null mode counts as not editing.
   */
  isEdit(mode = this.mode): boolean {
    return mode === CardViewModes.Edit;
  }

  /**
   * Rights that are missing or undefined count as permission; only an explicit false denies it.
   */
  private canUpdate(): boolean {
    return this.changeModeOperations?.canUpdate !== false;
  }

  // Column sets

  generateColumnSet(columnSetConfig: ColumnSet): Description | null {
    const { name, title, collapsible, isCollapsed, hidden } = columnSetConfig;
    // A missing name is only logged: the set is still described, and its identifier is made from
    // the undefined name.
    if (!name) logger.warn("The 'name' parameter of column set is not defined. It's required");
    const own = this.getConfigByType(columnSetConfig);
    if (!own) return null;
    // Spreading false adds nothing, which is how the conditional parts drop out. An untitled set
    // is marked with a class only outside edit pages, and isCollapsed and collapsible are passed
    // on only if they are real booleans.
    const description = fillUp(own, {
      name,
      id: controlUtils.getColumnSetId(this.modelName ?? "", name, this.mode ?? ""),
      hidden: !this.isEdit(),
      ...(this.shouldShowTitle(columnSetConfig)
        ? { title: findText(title ?? "") ?? "" }
        : !this.isEdit() && { cls: "x-columnset-untitled" }),
      ...(typeof isCollapsed === "boolean" && { isCollapsed }),
      ...(typeof collapsible === "boolean" && { collapsible }),
    });
    // Set after the filling, a configured true or false replaces whatever hidden is by now, such
    // as the true of a detail's button.
    if (typeof hidden === "boolean") description.hidden = hidden;
    return deepMerge(description, this.getCustomConfig(columnSetConfig));
  }

  /**
   * A primary set gets no title, not even with alwaysShowTitle. Another set has one on edit pages
   * in any case, and on preview pages only with alwaysShowTitle or collapsible.
   */
  shouldShowTitle({ isPrimary, alwaysShowTitle, collapsible }: ColumnSet): boolean {
    return !isPrimary && Boolean(this.isEdit() || alwaysShowTitle || collapsible);
  }

  /** What a module says in the options of the component itself. */
  getCustomConfig(
    config: { customPreviewConfig?: object; customEditConfig?: object },
    mode = this.mode,
  ): object | undefined {
    return this.isEdit(mode) ? config.customEditConfig : config.customPreviewConfig;
  }

  /**
   * The order of the tests decides: a set with both isStandardDetail and modelName becomes a
   * button, and one with both modelName and xtype an embedded detail. Null makes generateColumnSet
   * return null too, and generate then leaves the set out.
   */
  getConfigByType(columnSetConfig: ColumnSet): Description | null {
    const { isStandardDetail, modelName, xtype, hidden, componentConfig } = columnSetConfig;
    if (isStandardDetail) return this.getStandardDetailConfig(columnSetConfig);
    if (modelName) {
      const detail = this.generateEmbeddedDetailConfig(columnSetConfig);
      return detail && { ...detail, markerValue: modelName };
    }
    if (!xtype) return { xtype: "qvcolumnset", items: this.generateColumnItems(columnSetConfig) };
    // A set with an xtype of its own appears on preview pages only. componentConfig is spread
    // last, so it can replace even xtype and hidden.
    return this.isEdit() ? null : { xtype, hidden: Boolean(hidden), ...componentConfig };
  }

  /** Shown by the page once it has the record. */
  getStandardDetailConfig(columnSetConfig: ColumnSet): Description {
    const { title } = columnSetConfig;
    return {
      xtype: "button",
      text: title,
      markerValue: title,
      detailConfig: columnSetConfig,
      cls: "x-standarddetail-button",
      iconCls: "x-standarddetail-icon",
      iconAlign: "right",
      hidden: true,
      listeners: this.getListenersIfExist({ tap: "detailSelected" }),
    };
  }

  /**
   * With showForVisibleModule, the button is dropped if the model has no module or its module is
   * marked Hidden. Without it, modules are not asked at all.
   */
  shouldShowStandardDetail({ showForVisibleModule, model }: ColumnSet): boolean {
    if (!showForVisibleModule) return true;
    const module = applicationConfig.getModuleConfigByModel(model ?? "");
    return Boolean(module) && !module?.Hidden;
  }

  generateEmbeddedDetailConfig(columnSetConfig: ColumnSet): Description | null {
    return this.createDetailGenerator(columnSetConfig).generate();
  }

  /** Makes the component for a record of a detail. */
  getCreateEmbeddedDetailItemFn(columnSetConfig: ColumnSet): CreateItem {
    return this.createDetailGenerator(columnSetConfig).getCreateItemFn();
  }

  /**
   * Each call makes a new generator. The context is spread after the configured settings, so a
   * setting named cardGenerator or columnSetConfig can't displace the real ones. An empty xclass
   * falls back to the standard generator.
   */
  private createDetailGenerator(columnSetConfig: ColumnSet): EmbeddedDetailGenerator {
    const { xclass = "", ...settings } = columnSetConfig.generator ?? {};
    const context = { cardGenerator: this, columnSetConfig };
    return createByName(xclass || "Quovane.EmbeddedDetailGenerator", { ...settings, ...context });
  }

  // Columns

  generateColumnItems(columnSetConfig: ColumnSet): Description[] {
    // The columns of a detail belong to the detail's model; a set without a modelName, or with an
    // empty one, uses the page's.
    const modelName = columnSetConfig.modelName || (this.modelName ?? "");
    const items = columnSetConfig.columns
      .getCollection()
      .getRange()
      .map((column) => this.generateColumnItem(column, modelName))
      .filter((item) => item !== null);
    if (!columnSetConfig.isPrimary) return items;
    // This is the same object as in items, so classes added to it show in the returned list. It is
    // undefined if the set has no column that can be shown.
    const [first] = items;
    // What names the record is the page's headline.
    if (first && !first.label) addCls(first, "x-headline");
    if (!recordPage.getImageConfig(modelName)) return items;
    // The picture is put in front even if there is no first field to mark.
    if (first) addCls(first, "x-field-with-image");
    return [this.generateImageField(), ...items];
  }

  /** The picture of the record; on edit pages it can be taken, chosen and removed. */
  generateImageField(): Description {
    const modelName = this.modelName ?? "";
    const changing = {
      cameraButton: true,
      galleryButton: true,
      clearButton: true,
      listeners: this.getListenersIfExist({ change: "fieldChange" }),
    };
    return {
      xtype: "qveditimagefield",
      name: recordPage.getImageColumn(modelName),
      defaultValue: recordPage.getDefaultImage(modelName),
      ...(this.isEdit() && changing),
    };
  }

  /** The field of a column of the page's model, or of a detail's. */
  generateColumnItemByName(columnName: string, contextModelName: string): Description | null {
    const sets = this.columnSetsConfigs;
    const set = sets && findColumnSet(sets, columnName, this.modelName ?? "", contextModelName);
    const column = set?.columns.get(columnName);
    // Null stands for several misses alike: no column sets, no set found, no such column in the
    // set, or a column that generateColumnItem refuses.
    return column ? this.generateColumnItem(column, contextModelName) : null;
  }

  generateColumnItem(column: ColumnItem, modelName: string, mode = this.mode): Description | null {
    // The copy is needed because readOnly is written to it below, and viewType in
    // generatePreviewModeColumnItem. Written to the configuration itself, they would stay there
    // and change what is described later, for instance on an edit page.
    const columnConfig = deepCopy(column.columnConfig);
    const model = modelUtils.getClass(modelName);
    const found = model && modelUtils.getColumnConfig(model, columnConfig.name);
    // The column is left out with a warning instead of failing the whole page; generateColumnItems
    // filters the null away.
    if (!found?.column) {
      logger.warn(`Model "${modelName}" has no column "${columnConfig.name}" to be shown`);
      return null;
    }
    const { column: modelColumnConfig, isLookupSubColumn: isLookupPath = false, lookupModel } = found;
    // A column reached through a lookup becomes read-only and gets no requirement rule, even if
    // its own model requires it. For a required column of the record itself, describing it also
    // registers the rule, so this method does more than return data.
    if (isLookupPath) columnConfig.readOnly = true;
    else if (modelColumnConfig.isRequired) {
      behaviour.addRequirementBusinessRuleForColumn(modelName, columnConfig.name);
    }
    const isEdit = this.isEdit(mode);
    // A null mode becomes Preview here, which agrees with isEdit, for which null is not editing
    // either. The fields take their mode from this object, which may differ from the page's.
    const shown: ShownColumn = {
      columnConfig,
      modelColumnConfig,
      modelName: isEdit && lookupModel ? lookupModel.getName() : modelName,
      isLookupPath,
      mode: mode ?? CardViewModes.Preview,
    };
    const item = isEdit ? this.generateEditModeColumnItem(shown) : this.generatePreviewModeColumnItem(shown);
    // Nothing shows an identifier, unless a module says what does.
    return item.xtype || item.xclass ? item : null;
  }

  generateEditModeColumnItem(column: ShownColumn): Description {
    // Files are told apart first, because generateColumnConfig has no component for a binary
    // column.
    const isFile = modelUtils.isBinaryColumnConfig(column.modelColumnConfig);
    const item = isFile ? this.generateFileField(column) : this.generateColumnConfig(column);
    return deepMerge(item, this.getCustomConfig(column.columnConfig, column.mode));
  }

  /** Values are shown to be read where something can be done with them, else in fields that are changed in place. */
  generatePreviewModeColumnItem(column: ShownColumn): Description {
    const { columnConfig, modelColumnConfig } = column;
    const isFile = modelUtils.isBinaryColumnConfig(modelColumnConfig);
    // This has to come before isRead is worked out: the view type set here is what makes a lookup
    // whose model has a preview page a view field. Only undefined is replaced, so a configured
    // null or empty viewType stays and keeps the lookup a field to edit if the user may update.
    if (modelUtils.isLookupColumn(modelColumnConfig) && columnConfig.viewType === undefined) {
      const { Preview } = applicationConfig.getModelConfig(modelColumnConfig.modelName ?? "");
      if (Preview) columnConfig.viewType = ViewTypes.Preview;
    }
    // One reason is enough. A text column without viewType stays a field to edit if the user may
    // update, and becomes a view field if canUpdate is false.
    const isRead = columnConfig.viewType || !this.canUpdate() || isFile;
    const item = isRead ? this.generateViewField(column) : this.generateColumnConfig(column);
    // The value shows the field. None is a value of its own only to a switch.
    item.hidden = modelColumnConfig.columnType !== ColumnTypes.bool;
    // Merged after hidden is set, so customPreviewConfig can show an item from the start.
    return deepMerge(item, this.getCustomConfig(columnConfig, column.mode));
  }

  generateColumnConfig(column: ShownColumn): Description {
    switch (column.modelColumnConfig.columnType) {
      case ColumnTypes.string:
        return this.generateTextField(column);
      case ColumnTypes.number:
        return this.generateIntegerField(column);
      case ColumnTypes.decimal:
        return this.generateFloatField(column);
      case ColumnTypes.lookup:
        return this.generateLookupField(column);
      case ColumnTypes.date:
        return this.generateDateField(column);
      case ColumnTypes.time:
        return this.generateTimeField(column);
      case ColumnTypes.datetime:
        return this.generateDateTimeField(column);
      case ColumnTypes.bool:
        return this.generateToggleField(column);
      case ColumnTypes.guid:
      case ColumnTypes.image:
      case ColumnTypes.binary:
        break;
      default:
        // Only the type checker uses this line: a column type added to ColumnTypes but not handled
        // above makes it fail to compile. When running, it changes nothing and the method returns
        // an empty description.
        column.modelColumnConfig.columnType satisfies never;
    }
    // Without an xtype the item is dropped by generateColumnItem, unless the custom configuration
    // merged in between names a component.
    return {};
  }

  // Fields

  generateTextField(column: ShownColumn): Description {
    const { isMultiline, viewType, useAsLabel } = column.columnConfig;
    const field = this.generateDefaultEditFieldConfig(column);
    // Tested first, so a multiline column that also has a viewType becomes a text area, and the
    // viewType is not passed on.
    if (isMultiline === true) return { xtype: "qvtextarea", ...field };
    // Names and addresses are to be read to their end.
    return viewType || useAsLabel ? { xtype: "qvtextline", viewType, ...field } : { xtype: "textfield", ...field };
  }

  generateIntegerField(column: ShownColumn): Description {
    return { xtype: "qvintegerfield", ...this.generateDefaultEditFieldConfig(column) };
  }

  generateFloatField(column: ShownColumn): Description {
    return { xtype: "qvfloatfield", ...this.generateDefaultEditFieldConfig(column) };
  }

  /**
   * One component serves dates, times and both together. generateTimeField and
   * generateDateTimeField build on this description and add a columnType; a mere date has none.
   */
  generateDateField(column: ShownColumn): Description {
    return { xtype: "qvdatetimefield", ...this.generateDefaultEditFieldConfig(column) };
  }

  generateTimeField(column: ShownColumn): Description {
    return { ...this.generateDateField(column), columnType: ColumnTypes.time };
  }

  generateDateTimeField(column: ShownColumn): Description {
    return { ...this.generateDateField(column), columnType: ColumnTypes.datetime };
  }

  generateToggleField(column: ShownColumn): Description {
    return { xtype: "qvtoggle", ...this.generateDefaultEditFieldConfig(column) };
  }

  generateFileField(column: ShownColumn): Description {
    return { xtype: "qvfilefield", ...this.generateDefaultEditFieldConfig(column) };
  }

  generateLookupField(column: ShownColumn): Description {
    const { label, useAsLabel } = column.columnConfig;
    const modelName = column.modelColumnConfig.modelName ?? "";
    const field = this.generateDefaultEditFieldConfig(column);
    // getListenersIfExist returns a new object on each call, so adding to this one touches no
    // other field. scope is overwritten with the same value.
    Object.assign(field.listeners, this.getListenersIfExist({ storebeforeload: "lookupStoreBeforeLoad" }));
    const { changeMode } = section.getConfig(modelName);
    // changeMode is a set of bits. Without a value creating is allowed, otherwise the Create bit
    // has to be among them. The add button also needs an Edit entry in the configuration of the
    // lookup's model.
    const mayCreate = isEmpty(changeMode) || ((changeMode ?? 0) & ChangeModes.Create) !== 0;
    const canAdd = applicationConfig.getModelConfig(modelName).Edit && mayCreate;
    // Only a label given as an object carries pickerTitle and emptyText. For a string the empty
    // object makes both drop out below.
    const texts = typeof label === "object" ? label : {};
    return {
      xtype: BaseModel.isSimpleLookup(modelName) ? "qvcombobox" : "qvlookupedit",
      ...field,
      modelName,
      useAsLabel,
      ...(canAdd && { defaultPickerConfig: { addButton: true } }),
      ...(texts.pickerTitle && { pickerTitle: findText(texts.pickerTitle) }),
      ...(useAsLabel && texts.emptyText && { placeHolder: findText(texts.emptyText) }),
    };
  }

  generateViewField(column: ShownColumn): Description {
    const { columnConfig, modelColumnConfig } = column;
    const { viewType, typeConfig, useAsLabel, isMultiline, isMultiLine } = columnConfig;
    const isFile = modelUtils.isBinaryColumnConfig(modelColumnConfig);
    // Two spellings are read: a boolean isMultiline wins, otherwise isMultiLine is taken as it is.
    // A configured viewType also wins over the File type that a binary column would get.
    const field: Description = {
      xtype: "qvviewfield",
      ...this.generateDefaultFieldConfig(column),
      type: modelColumnConfig.columnType,
      useAsLabel,
      isMultiLine: typeof isMultiline === "boolean" ? isMultiline : isMultiLine,
      ...(viewType ? { viewType, typeConfig } : isFile && { viewType: ViewTypes.File }),
    };
    const isSwiped = this.getIsInPlaceEditingMode(columnConfig) && this.canUpdate();
    const outer = isSwiped ? this.getDraggableColumnConfig(field) : field;
    const listeners = this.getListenersIfExist({ viewfieldtap: "viewFieldTap", filepreview: "filePreview" });
    // With a row around the field, the tap handlers go to the row, beside its drag handlers, and
    // not to the field inside. withoutFrame in the detail generator relies on this when it takes
    // the row away.
    return { ...outer, listeners: { ...outer.listeners, ...listeners } };
  }

  /**
   * An explicit false keeps a column with the Preview view type from being swiped, and an explicit
   * true allows it for others.
   */
  getIsInPlaceEditingMode({ isInPlaceEditingMode, viewType }: ShownColumn["columnConfig"]): boolean {
    return typeof isInPlaceEditingMode === "boolean" ? isInPlaceEditingMode : viewType === ViewTypes.Preview;
  }

  /** Puts a row around an item that can be swiped aside, to edit it. */
  getDraggableColumnConfig(itemConfig: Description): Description {
    // The row repeats the name of its item but not the identifier, which stays with the inner
    // component. Code that needs the field itself has to look under component.
    return {
      xtype: "qvdraggableactions",
      name: itemConfig.name,
      component: itemConfig,
      listeners: this.getListenersIfExist({
        actionbuttontap: "draggableActionsButtonTap",
        dragstart: "draggableActionDragStart",
        dragend: "draggableActionDragEnd",
      }),
    };
  }

  /** What all fields that take a value have in common. */
  generateDefaultEditFieldConfig(column: ShownColumn): Description {
    const { columnConfig, modelColumnConfig, modelName, isLookupPath, mode } = column;
    const { name, readOnly } = columnConfig;
    const field = this.generateDefaultFieldConfig(column);
    const { requiredModelColumns } = applicationConfig.getModelConfig(modelName);
    const placeHolder = recordPage.getColumnPlaceHolder(columnConfig, modelColumnConfig);
    // disabled follows readOnly, and false is passed on too; only undefined leaves both out. A
    // column is required if either the application's model configuration or the model says so,
    // except on a lookup path, where nothing can be entered.
    return {
      ...field,
      ...(readOnly !== undefined && { readOnly, disabled: readOnly }),
      ...(!isLookupPath && (requiredModelColumns.includes(name) || modelColumnConfig.isRequired) && { required: true }),
      // Who reads a record has nothing to fill in.
      ...(!this.isEdit(mode) && { marksRequired: false }),
      // The label stands in the field already.
      ...(placeHolder !== field.label && { placeHolder }),
      listeners: this.getListenersIfExist({ focus: "fieldFocus", blur: "fieldBlur", change: "fieldChange" }),
    };
  }

  /** What all fields have in common. */
  generateDefaultFieldConfig({ columnConfig, modelColumnConfig, mode }: ShownColumn): Description {
    const { name, displayColumn } = columnConfig;
    const label = recordPage.getColumnLabel(columnConfig, modelColumnConfig);
    // The identifier is made of view, column and mode alone, so the items of a detail would all
    // share it; the detail generator's update therefore sets one that includes the record's. A
    // field without a label gets the model's caption as its accessible name.
    return {
      id: controlUtils.getFieldId(this.viewId ?? "", name, mode),
      ...(label ? { label } : { accessibleName: modelColumnConfig.caption }),
      markerValue: name,
      name,
      ...(displayColumn && { displayColumn }),
    };
  }

  /** The page's handlers for events, as far as it has them. */
  getListenersIfExist(names: Readonly<Record<string, HandlerName>>): Description {
    const { eventListeners } = this;
    // Events without a handler are left out, but scope is there in any case. Asked for focus and
    // blur on a page that has only fieldFocus, this gives focus and scope.
    const handlers = Object.entries(names).map(([event, name]) => [event, eventListeners[name]] as const);
    return { ...Object.fromEntries(handlers.filter(([, handler]) => handler)), scope: eventListeners.scope };
  }
}

function addCls(description: Description, cls: string): void {
  // cls may be missing, a string or a list. Adding x-headline to nothing gives that string; adding
  // x-field-with-image then gives a list of both, the newer first. flat keeps a list that was
  // there from being nested.
  description.cls = description.cls ? [cls, description.cls].flat() : cls;
}
