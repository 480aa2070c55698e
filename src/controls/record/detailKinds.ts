/*
 * Specialises the embedded detail for reading and for editing, which differ in how they treat an
 * empty store. The base class drives both: its setRecords sets the store, and applyStoreChanges
 * runs when that store is replaced or reports a change. The one for editing also takes the linking
 * columns from the association in setRecords, so that has to come before addRecord, which calls
 * relate.
 */
import { text } from "#core/texts/texts";
import type { BaseModel } from "#data/models/baseModel";
import type { Button } from "#screen/button";
import type { Gesture } from "#screen/gestures";
import { Label } from "#screen/label";
import type { Setting } from "#screen/make";
import type { Title } from "#screen/title";
import { option, options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import type { Store } from "#toolkit/records/store";
import { makeButton } from "../sheets/pickerToolbar";
import { EmbeddedDetail } from "./embeddedDetail";

/** A detail to read, which is there only with something to show. */
@published("Quovane.controls.ViewEmbeddedDetail", {
  also: ["Quovane.ViewEmbeddedDetail"],
  type: "qvviewembeddeddetail",
})
export class ViewEmbeddedDetail extends EmbeddedDetail {
  override initialize(): void {
    super.initialize();
    this.addCls("x-view-edetail");
  }

  override applyStoreChanges(store: Store | null): void {
    this.setConfig({ hidden: !store || store.getCount() === 0 });
  }

  override deleteDetailItem(record: BaseModel): void {
    super.deleteDetailItem(record);
    // Taking the record out of the store leaves its item standing. Applying the records again,
    // unless folded up, destroys the item that has none.
    if (this.parentRecord) this.setRecords(this.parentRecord);
  }
}

/** A detail whose records are added, changed and deleted in place. Raises "additem" (this) for whoever makes new records. */
@published("Quovane.controls.EditEmbeddedDetail", {
  also: ["Quovane.EditEmbeddedDetail"],
  type: "qveditembeddeddetail",
})
export class EditEmbeddedDetail extends options(EmbeddedDetail, {
  addButton: option<Button | null, Setting<Button>>(null),
  /** The parent's column to which its records refer by the other one. */
  parentColumnName: null as string | null,
  parentAssociationColumnName: null as string | null,
}) {
  private emptyLabel: Label | null = null;

  override initialize(): void {
    super.initialize();
    this.addCls("x-edit-edetail");
    this.own(() => this.setConfig({ addButton: null }));
  }

  override updateTitle(title: Title | null, old?: Title | null): void {
    super.updateTitle(title, old);
    // A later title keeps the button that is there.
    if (title && !this.addButton) this.setConfig({ addButton: true });
  }

  applyAddButton(setting: Setting<Button>): Button | null {
    return makeButton(setting, {
      textKey: "Sys.EmbeddedDetail.AddButton.Caption",
      cls: "x-edetail-add-button",
      iconCls: "x-icon-add",
    });
  }

  updateAddButton(button: Button | null, old?: Button | null): void {
    old?.destroy();
    if (!button) return;
    button.on("tap", "onAddButtonTap", this);
    this.element.append(button.element);
  }

  onAddButtonTap(_button: Button, event: Gesture): void {
    event.stop();
    // Opened before anybody hears of the tap, so a listener that adds a record at once finds the
    // detail unfolded.
    this.setConfig({ isCollapsed: false });
    this.fire("additem", this);
    this.parent?.fire("embeddeddetailaddbuttontap", this);
  }

  override setRecords(record: BaseModel): void {
    super.setRecords(record);
    const association = record.associations.get(this.name ?? "");
    if (!association) return;
    this.setConfig({ parentColumnName: association.primaryKey, parentAssociationColumnName: association.foreignKey });
  }

  override applyStoreChanges(store: Store | null): void {
    // Without a store the count is undefined, not 0, so the message goes then, too. From 2 records
    // to 0 the label is added, another event at 0 leaves it alone, and 1 record destroys it.
    const isEmpty = store?.getCount() === 0;
    if (isEmpty && !this.emptyLabel) {
      this.emptyLabel = this.add(Label.create({ cls: "x-edetail-msg", text: text("Sys.Details.norecords.label") }));
    } else if (!isEmpty) {
      this.emptyLabel?.destroy();
      this.emptyLabel = null;
    }
  }

  protected override relate(record: BaseModel): void {
    // The column gets the parent record itself, not its key. addRecord calls this before it makes
    // the item, which therefore starts with the reference in place.
    if (this.parentAssociationColumnName) record.set(this.parentAssociationColumnName, this.parentRecord);
  }
}
