import { text } from "#core/texts/texts";
import { getModelTypedValue } from "#core/values/displayValues";
import { CommunicationTypes } from "#core/vocabulary/communication";
import { type ColumnType, ColumnTypes, type ViewType, ViewTypes } from "#core/vocabulary/enums";
import type { BaseModel } from "#data/models/baseModel";
import { isRecord } from "#data/models/converters";
import type { Component } from "#screen/component";
import { Field, type LabelAlign } from "#screen/fields/field";
import { controlUtils } from "#screen/helpers/controlUtils";
import { Label } from "#screen/label";
import { type Made, make } from "#screen/make";
import type { ClassOf } from "#toolkit/classes/base";
import { option, options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import { find } from "#toolkit/classes/registry";
import { isEmpty } from "#toolkit/objects";
import { encodeText } from "#toolkit/text/html";
import type { Designer } from "./designer";
import { tellColumnSet } from "./fields";
import { isKeptHidden } from "./hiddenColumns";
import { showInert } from "./inertMarkup";
import type { RecordPanel } from "./recordPanel";

/** Decides the view type for each value: by a column that holds the kind of a number or address, or by a function. */
type ViewTypeConfig = { readonly typeColumn: string } | ((field: ViewField) => ViewType);
type ViewTypeSetting = ViewType | ViewTypeConfig | null;

const { HomePhone, WorkPhone, MobilePhone, SecondaryPhone, MainPhone, Email, URL } = CommunicationTypes;
const phones = [HomePhone, WorkPhone, MobilePhone, SecondaryPhone, MainPhone].map((id) => [id, ViewTypes.Phone]);

/**
 * Shows a value to be read, in the way of its column's type, and lets the user act on it by its view type: call, write,
 * open. Without a value it hides. Raises "viewfieldtap" (field) and "filepreview" (field).
 */
@published("Quovane.controls.ViewField", { also: ["Quovane.ViewField"], type: "qvviewfield" })
export class ViewField extends options(Field, {
  component: option<Component | null, Component | Made<Label> | null>({ cls: "x-viewfield-label" }),
  labelAlign: "top" as LabelAlign,
  type: "text" as ColumnType | "text",
  /** What a designer is made of. */
  typeConfig: null as object | null,
  /** Names the item of a detail in which it stands. */
  useAsLabel: false,
  /** The record of the value, where no panel knows it. */
  record: null as BaseModel | null,
  isMultiLine: false,
  /** Whether a value is text; else it is markup, of which nothing acts. */
  htmlEncode: true,
  /** A column that is shown in the value's place. */
  displayColumn: null as string | null,
  viewType: option<ViewType | null, ViewTypeSetting>(ViewTypes.Normal),
  /** What is shown, as markup; from a display column it is text. */
  displayValue: null as unknown,
}) {
  /** The view types of the kinds of numbers and addresses; those of others are normal. */
  static ViewTypeGUIDList: Record<string, ViewType> = Object.fromEntries([
    ...phones,
    [Email, ViewTypes.Email],
    [URL, ViewTypes.Url],
  ]);

  /** What a number or address is, by the column that holds its kind. */
  static findViewType(record: BaseModel | null, typeColumn: string): ViewType {
    const kind = record?.get(typeColumn);
    const id = isRecord(kind) ? kind.getPrimaryColumnValue() : kind;
    return this.ViewTypeGUIDList[String(id)] ?? ViewTypes.Normal;
  }

  private viewTypeConfig: ViewTypeConfig | null = null;
  private designer: Designer | null = null;
  private shownType: ViewType | null = null;

  override initialize(): void {
    super.initialize();
    this.addCls("x-viewfield");
  }

  override applyComponent(given: Component | Made<Label> | null): Component | null {
    return given && make<Component>(given, Label);
  }

  updateType(type: ColumnType | "text"): void {
    this.element.toggleCls("x-field-number", type === ColumnTypes.number || type === ColumnTypes.decimal);
  }

  updateUseAsLabel(useAsLabel: boolean): void {
    this.element.toggleCls("x-related", useAsLabel);
  }

  updateIsMultiLine(isMultiLine: boolean): void {
    this.element.toggleCls("x-multi-line", isMultiLine);
  }

  // Value

  setValue(value: unknown): this {
    this.keepOption("value", value);
    if (this.viewTypeConfig) this.setConfig({ viewType: this.findViewType(this.viewTypeConfig) });
    if (this.component && !this.displayColumn) this.setConfig({ displayValue: this.getTextOf(value) ?? null });
    return this;
  }

  private getTextOf(value: unknown): unknown {
    const { type } = this;
    const shown = type === ColumnTypes.lookup ? this.getLookupText(value) : typedText(type, value);
    return this.htmlEncode && !isEmpty(shown) ? encodeText(shown) : shown;
  }

  /** A record that isn't on the device has no name here. */
  private getLookupText(value: unknown): unknown {
    if (!isRecord(value)) return null;
    const isMissing = (value as BaseModel).getIsNotSync();
    return isMissing ? text("Sys.Synchronization.NotSync.Label") : value.getPrimaryDisplayColumnValue();
  }

  /** An empty one hides the field, though it may have had none before. A rule may show it all the same. */
  setDisplayValue(value: unknown): this {
    this.keepOption("displayValue", value);
    const shown = isEmpty(value) ? "" : String(value);
    this.letAct(shown !== "");
    const label = this.component?.element.dom;
    if (label && shown) {
      if (this.displayColumn || !/[<&]/.test(shown)) label.textContent = shown;
      else showInert(label, shown);
    }
    const frame = this.getVisibilityComponent();
    if (shown && !isKeptHidden(this.getRecord(), this.name)) frame.show();
    else frame.hide();
    return this;
  }

  /** Nothing can be done with no value, nor with a record that isn't on the device. */
  private letAct(hasValue: boolean): void {
    const { value } = this;
    this.component?.setConfig({ hidden: !hasValue });
    if (hasValue && !(isRecord(value) && (value as BaseModel).getIsNotSync())) this.designer?.show();
    else this.designer?.hide();
  }

  /** What is hidden and shown with the value: the field or the frame around it. */
  getVisibilityComponent(): Component {
    const { parent } = this;
    return (parent as { isDecorator?: boolean } | null)?.isDecorator && parent ? parent : this;
  }

  override updateHidden(hidden: boolean, old?: boolean): void {
    if (!this.isConfiguring) tellColumnSet(this, hidden);
    super.updateHidden(hidden, old);
  }

  /** The record to which the value belongs. */
  getRecord(): BaseModel | null {
    const panel = controlUtils.getPanelFromField(this) as RecordPanel | null;
    return (this.readOption("record") as BaseModel | null) ?? panel?.record ?? null;
  }

  // View type

  applyViewType(given: ViewTypeSetting): ViewType | null {
    if (typeof given === "string" || given === null) return given;
    this.viewTypeConfig = given;
    return null;
  }

  private findViewType(config: ViewTypeConfig): ViewType {
    if (typeof config === "function") return config(this);
    this.parent?.addCls("x-viewfield-related");
    return (this.self as typeof ViewField).findViewType(this.getRecord(), config.typeColumn);
  }

  /** None is what stands there until a value decides. */
  updateViewType(viewType: ViewType | null): void {
    if (!viewType || viewType === this.shownType) return;
    if (this.shownType) this.removeCls(`x-viewfield-${this.shownType}`);
    this.addCls(`x-viewfield-${viewType}`);
    this.shownType = viewType;
    this.designer?.destroy();
    const name = viewType.charAt(0).toUpperCase() + viewType.slice(1);
    const cls = find<ClassOf<Designer> & typeof Designer>(`Quovane.viewfield.${name}Designer`);
    this.designer = cls ? (cls.create({ ...this.typeConfig, field: this }) as Designer) : null;
  }

  override destroy(): void {
    if (this.isDestroyed) return;
    this.designer?.destroy();
    super.destroy();
  }
}

function typedText(type: ColumnType | "text", value: unknown): unknown {
  return type === "text" ? value : getModelTypedValue(type, value);
}
