/*
 * Turns metadata of a model's record page into calls to recordPage, details and behaviour.
 * processMetadata handles the column sets first, then the details. The add methods rename keys on
 * the way, such as caption to title and row to position. Business rules go to the page's model, or
 * for an embedded detail to the model of its rows.
 */
import { behaviour } from "#sdk/behaviour";
import { details } from "#sdk/details";
import { recordPage } from "#sdk/recordPage";
import type { ColumnSettings, EmbeddedDetailSettings } from "#structure/pageSettings";
import { published } from "#toolkit/classes/publish";
import { BaseMetadataApplier, type Metadata } from "./baseMetadataApplier";

type BusinessRules = Parameters<typeof behaviour.addBusinessRule>[1][];

interface ColumnMetadata
  extends Pick<ColumnSettings, "displayColumn" | "label" | "placeHolder" | "viewType" | "hidden"> {
  columnName: string;
  row?: number;
}

/** How the rows of a detail refer to the record. */
interface Link {
  masterColumn?: string;
  detailColumn?: string;
}

interface ColumnSetMetadata extends Pick<EmbeddedDetailSettings, "name" | "position" | "filters" | "generator"> {
  /** The key of the title. */
  caption?: string;
  isDetail?: boolean;
  /** The model of a detail's rows. */
  entitySchemaName?: string;
  /**
   * Ties the rows to the record by two columns, whereas the inherited filters are passed on as
   * they are.
   */
  filter?: Link;
  items?: ColumnMetadata[];
  businessRules?: BusinessRules;
}

interface DetailMetadata {
  name: string;
  caption?: string;
  entitySchemaName: string;
  filter?: Link;
  showForVisibleModule?: boolean;
}

interface RecordMetadata extends Metadata {
  columnSets?: ColumnSetMetadata[];
  details?: DetailMetadata[];
}

@published("Quovane.sdk.RecordPageMetadataApplier")
export class RecordPageMetadataApplier extends BaseMetadataApplier<RecordMetadata> {
  override processMetadata(): void {
    this.applyColumnSetsMetadata();
    this.applyDetailsMetadata();
  }

  applyColumnSetsMetadata(): void {
    for (const config of this.metadata.columnSets ?? []) {
      if (config.isDetail) this.addEmbeddedDetail(this.modelName, config);
      else this.addColumnSet(this.modelName, config);
    }
  }

  addColumnSet(modelName: string, { name, position, caption: title, items, businessRules }: ColumnSetMetadata): void {
    // The primary set is recognised by this exact name; its position plays no part.
    const isPrimary = name === "primaryColumnSet";
    recordPage.addColumnSet(modelName, { name, position, title, isPrimary }, this.getColumns(items));
    this.addBusinessRules(modelName, businessRules);
  }

  /** The rules of a detail are those of its rows. */
  addEmbeddedDetail(modelName: string, config: ColumnSetMetadata): void {
    const { name, position, caption: title, entitySchemaName = "", filter, filters, generator } = config;
    // Without a filter both names are undefined, and the detail is still added.
    const { masterColumn: primaryKey, detailColumn: foreignKey } = filter ?? {};
    const detail = { name, position, title, modelName: entitySchemaName, primaryKey, foreignKey, filters, generator };
    recordPage.addEmbeddedDetail(modelName, detail, this.getColumns(config.items));
    this.addBusinessRules(entitySchemaName, config.businessRules);
  }

  addBusinessRules(modelName: string, businessRules?: BusinessRules): void {
    // Types don't hold at run time, so anything but an array is passed over here.
    if (!Array.isArray(businessRules)) return;
    for (const rule of businessRules) behaviour.addBusinessRule(modelName, rule);
  }

  getColumns(items: readonly ColumnMetadata[] = []): ColumnSettings[] {
    return items.map((item) => this.getColumnConfig(item));
  }

  /**
   * An item with columnName "Name" and row 2 gives name "Name" and position 2. Other keys stay
   * present as undefined, but hidden is copied when it is a boolean: an explicit false is kept, an
   * absent one leaves no key.
   */
  getColumnConfig(item: ColumnMetadata): ColumnSettings {
    const { columnName: name, row: position, displayColumn, label, placeHolder, viewType, hidden } = item;
    const column = { name, position, displayColumn, label, placeHolder, viewType };
    return typeof hidden === "boolean" ? { ...column, hidden } : column;
  }

  /** Details stand in the order in which they are listed. */
  applyDetailsMetadata(): void {
    // The index is the position: 0 for the first detail, 1 for the second. details.add puts the
    // same record among the column sets, so these numbers count against the positions there too.
    for (const [position, config] of (this.metadata.details ?? []).entries()) this.addStandardDetail(config, position);
  }

  addStandardDetail(config: DetailMetadata, position: number): void {
    const { name, caption: title, entitySchemaName: model, filter, showForVisibleModule } = config;
    // From parentColumnName details.add makes the parentFilter of the list; without a detailColumn
    // there is none.
    const { masterColumn: masterColumnName, detailColumn: parentColumnName } = filter ?? {};
    const detail = { name, title, model, parentColumnName, masterColumnName, position, showForVisibleModule };
    details.add(this.modelName, detail);
  }
}
