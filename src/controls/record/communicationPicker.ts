import { callByPhone } from "#core/addresses/leaving";
import { findText } from "#core/texts/texts";
import { type ViewType, ViewTypes } from "#core/vocabulary/enums";
import type { BaseModel } from "#data/models/baseModel";
import { isRecord } from "#data/models/converters";
import type { Made, Setting } from "#screen/make";
import { option, options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import { isEmpty } from "#toolkit/objects";
import { Picker } from "../sheets/picker";
import type { PickerToolbar } from "../sheets/pickerToolbar";
import { ViewPanel } from "./recordPanel";
import { ViewField } from "./viewField";

/** What the picker reads of the configuration of the action that opens it. */
interface ActionConfig {
  readonly name?: string;
  readonly labelColumn?: string;
  readonly valueColumn?: string;
  /** Columns of the record itself that hold numbers or addresses. */
  readonly columns?: readonly string[];
}

/** Offers the telephone numbers or e-mail addresses of a record: one record of `data` for each. */
@published("Quovane.CommunicationPicker")
export class CommunicationPicker extends options(Picker, {
  toolbar: option<PickerToolbar | null, Setting<PickerToolbar>>({ clearButton: false }),
  viewFieldViewType: null as ViewType | null,
  actionConfig: null as ActionConfig | null,
  data: null as readonly BaseModel[] | null,
}) {
  override initialize(): void {
    super.initialize();
    this.addCls("x-communication-picker");
    this.setConfig({ title: findText(`Sys.Action.${this.actionConfig?.name}.Title`) ?? null });
    if (this.data) this.setData(this.data as readonly BaseModel[]);
  }

  setData(records: readonly BaseModel[] | null): this {
    this.keepOption("data", records);
    // What it is made with shows once all options stand.
    if (this.isConfiguring) return this;
    const items = this.getComponentItems(records ?? []).map((config) => this.makeField(config));
    return this.setConfig({ component: ViewPanel.create({ scrollable: "vertical", items }) });
  }

  /** What the fields are made of. */
  getComponentItems(records: readonly BaseModel[]): Made<ViewField>[] {
    const { labelColumn, valueColumn } = this.actionConfig ?? {};
    return records.map((record) => {
      const kind = record.get(labelColumn);
      const label = isRecord(kind) ? kind.getPrimaryDisplayColumnValue() : kind;
      return this.describe(String(label ?? ""), record.get(valueColumn));
    });
  }

  protected describe(label: string, value: unknown): Made<ViewField> {
    return { label, value, viewType: this.viewFieldViewType ?? ViewTypes.Normal };
  }

  private makeField(config: Made<ViewField>): ViewField {
    const field = ViewField.create(config);
    return field.on("viewfieldtap", "onViewFieldTap", this);
  }

  /** An e-mail opens by itself; a number is dialled here. */
  onViewFieldTap(field: ViewField): void {
    if (field.viewType === ViewTypes.Phone) callByPhone(String(field.value));
  }
}

/** Offers what stands in columns of the record itself. */
@published("Quovane.DirectCommunicationPicker")
export class DirectCommunicationPicker extends CommunicationPicker {
  override getComponentItems([record]: readonly BaseModel[]): Made<ViewField>[] {
    const columns = (this.actionConfig?.columns ?? []).filter((column) => !isEmpty(record?.get(column)));
    return columns.map((column) => this.describe(findText(`Sys.Action.${column}`) ?? "", record?.get(column)));
  }
}
