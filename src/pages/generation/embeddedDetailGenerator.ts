/*
 * Describes a detail within a record page and makes the components for its records. generate
 * returns the description of the whole detail, which carries a function made by getCreateItemFn.
 * That function holds a template built once and, for each record, copies it, lets update adapt the
 * copy and makes a component of it. Columns, listeners and the mode come from the card generator,
 * so both have to belong to the same page.
 */
import { CardViewModes } from "#core/vocabulary/enums";
import type { BaseModel } from "#data/models/baseModel";
import { modelUtils } from "#data/models/modelUtils";
import { images } from "#remote/files/images";
import type { Component } from "#screen/component";
import { controlUtils } from "#screen/helpers/controlUtils";
import { make } from "#screen/make";
import { behaviour } from "#sdk/behaviour";
import { BusinessRuleEvents, RuleTypes } from "#sdk/rules/vocabulary";
import type { ColumnSet, ImageSettings } from "#structure/pageSettings";
import { Base } from "#toolkit/classes/base";
import { isScripted } from "#toolkit/classes/define";
import { options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import { deepCopy } from "#toolkit/objects";
import type { CardViewGenerator } from "./cardViewGenerator";
import type { Description } from "./descriptions";

export type CreateItem = (record: BaseModel) => Component;

/** What an item is made of, and what is to be changed of it for each record. */
type Template = Description & { update?: (item: Description, record: BaseModel) => void };

/**
 * The row that getDraggableColumnConfig puts around an item; the item is then found under its
 * component.
 */
const swiped = "qvdraggableactions";
/** When a record is loaded, these only change its fields. */
const modestRules: ReadonlySet<unknown> = new Set([
  RuleTypes.Activation,
  RuleTypes.Visibility,
  RuleTypes.Filtration,
  RuleTypes.MutualFiltration,
]);

/** Describes a detail of a record page, and makes its items: one for each record, of descriptions of their own. */
@published("Quovane.ViewGeneration.EmbeddedDetail", { also: ["Quovane.EmbeddedDetailGenerator"] })
export class EmbeddedDetailGenerator extends options(Base, {
  cardGenerator: null as CardViewGenerator | null,
  columnSetConfig: null as ColumnSet | null,
}) {
  /**
   * The cast relies on the option being given, as createDetailGenerator does for both this and
   * columnSetConfig. A generator made without them fails at the first use.
   */
  private get card(): CardViewGenerator {
    return this.cardGenerator as CardViewGenerator;
  }

  private get detail(): ColumnSet {
    return this.columnSetConfig as ColumnSet;
  }

  generate(): Description {
    // On preview pages, editing in place turns the separator off whatever displaySeparator says;
    // edit pages keep the configured value.
    const { displaySeparator, isInPlaceEditingMode, pagingConfig } = this.detail;
    const isEdit = this.card.isEdit();
    return {
      xtype: isEdit ? "qveditembeddeddetail" : "qvviewembeddeddetail",
      displaySeparator: !isEdit && isInPlaceEditingMode ? false : displaySeparator,
      canPageWait: this.canPageWait(),
      ...(pagingConfig && { recordsLimit: pagingConfig.top }),
      listeners: this.card.getListenersIfExist({
        itemapplied: "embeddedDetailItemApplied",
        additem: "embeddedDetailAdd",
        expandbuttontap: "embeddedDetailExpandButtonTap",
      }),
      createEmbeddedDetailItemFn: this.getCreateItemFn(),
    };
  }

  /** When a record gets its item, its rules run and scripts may hear of it: these may do more than to change how it looks. */
  private canPageWait(): boolean {
    const rules = behaviour.getBusinessRules(this.detail.modelName ?? "");
    // Rules without events, or without the Load event, don't matter here. If none is left, every
    // is true for the empty list, and only listening scripts can still forbid waiting.
    const loading = rules.filter(({ events }) => events?.includes(BusinessRuleEvents.Load));
    const { scope, embeddedDetailItemApplied } = this.card.eventListeners;
    // Object(scope) makes an empty object of null or undefined, so that reading the method from it
    // can't throw.
    const isHeard = [embeddedDetailItemApplied, Object(scope).doEmbeddedDetailItemAdd].some(isScripted);
    return !isHeard && loading.every(({ ruleType }) => modestRules.has(ruleType));
  }

  getCreateItemFn(): CreateItem {
    // The columns are described once here, not for each record. update is taken out of the
    // template, so it is neither copied nor handed to the component.
    const { update, ...template } = this.card.isEdit() ? this.generateEditItem() : this.generatePreviewItem();
    return (record) => {
      // Each record needs a copy of its own, since update writes identifiers into nested fields;
      // on the template they would carry over to the other records.
      const item = deepCopy(template);
      update?.(item, record);
      return this.createItem(item);
    };
  }

  createItem(itemConfig: Description): Component {
    return make<Component>(itemConfig, "component");
  }

  generateEditItem(): Template {
    return this.generateItem();
  }

  /** The detail's columns one below the other. */
  generateItem(): Template {
    const { card } = this;
    const deleting = { deleted: "embeddedDetailItemDeleted", beforedelete: "embeddedDetailItemBeforeDelete" } as const;
    return {
      ...(card.isEdit()
        ? { xtype: "qvembeddeddetailitem", listeners: card.getListenersIfExist(deleting) }
        : { xtype: "qvviewdetailitem" }),
      items: card.generateColumnItems(this.detail),
      // The items come from the copy that is passed in, not from the template around this
      // function. A swiped row is opened first, because the identifier belongs to the field inside
      // it. Fields without a name are skipped, as no identifier can be made for them.
      update: ({ items }, record) => {
        for (const item of items as Description[]) {
          const field = item.xtype === swiped ? (item.component as Description) : item;
          if (!field.name) continue;
          const id = String(record.getId());
          field.id = controlUtils.getFieldId(card.viewId ?? "", field.name, card.mode ?? "", id);
        }
      },
    };
  }

  generatePreviewItem(): Template {
    const { previewConfig, imageConfig } = this.detail;
    const item = previewConfig ? this.generateViewDetailLinkItem() : this.generateItem();
    // A link item has no items and comes back unchanged.
    if (!imageConfig || !item.items?.length) return item;
    // Spreading the item keeps its update, which later runs over this longer list and gives the
    // picture an identifier too.
    return { ...item, cls: "x-field-with-image", items: [this.getItemImageConfig(imageConfig), ...item.items] };
  }

  /** One value in one line. */
  generateViewDetailLinkItem(): Template {
    const { modelName = "", columns, previewConfig = {}, isInPlaceEditingMode } = this.detail;
    const { valueColumn = "", displayColumn, label } = previewConfig;
    const column = columns.get(valueColumn);
    const shown = column && this.card.generateColumnItem(column, modelName, CardViewModes.Preview);
    // The field is described from valueColumn, but the line is told displayColumn where one is
    // configured. If the detail has no such column, viewFieldConfig stays undefined.
    const item = {
      xtype: "qvviewdetaillinkitem",
      valueColumn: displayColumn ?? valueColumn,
      label,
      viewFieldConfig: shown && withoutFrame(shown),
    };
    const isSwiped = isInPlaceEditingMode && this.card.changeModeOperations?.canUpdate !== false;
    return isSwiped ? this.card.getDraggableColumnConfig(item) : item;
  }

  getItemImageConfig({ column, imageDataColumnName, defaultImageId }: ImageSettings): Description {
    const defaultValue = defaultImageId ? images.getBase64ImageUrlByImageId(defaultImageId) : null;
    return {
      xtype: "qvimagefield",
      cls: "x-field-with-image",
      name: modelUtils.getSubColumnPath(column, imageDataColumnName),
      ...(defaultValue && { defaultValue }),
    };
  }
}

/** The line itself is swiped, not the field in it. It has no name, since it shows what the line tells it. */
function withoutFrame(shown: Description): Description {
  // For a swiped field these handlers sit on the row, together with those for dragging. Only the
  // tap, the file preview and the scope move to the inner field; the drag handlers are left behind
  // with the row.
  const { viewfieldtap, filepreview, scope } = shown.listeners ?? {};
  const listeners = { ...(viewfieldtap && { viewfieldtap }), ...(filepreview && { filepreview }), scope };
  // The identifier has to go as well: link items have no update to make it different for each
  // record. A field that had no row keeps its listeners as they were.
  const { id: _, name: __, ...field } = shown.xtype === swiped ? { ...shown.component, listeners } : shown;
  return field;
}
