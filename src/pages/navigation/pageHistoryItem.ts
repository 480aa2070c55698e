import { genGuid } from "#core/values/guid";
import { PagePosition, PageTypes } from "#core/vocabulary/pages";
import type { BaseModel } from "#data/models/baseModel";
import type { OperationConfig } from "#data/utilities/recordUtils";
import { Base } from "#toolkit/classes/base";
import { published } from "#toolkit/classes/publish";
import type { PageDetail, PageSettings } from "../pageSettings";

/** One opening of a page. The same page may be open several times. */
@published("Quovane.core.PageHistoryItem", { also: ["Quovane.PageHistoryItem"] })
export class PageHistoryItem extends Base {
  readonly id = genGuid();
  /** The configuration itself, not a copy. */
  rawConfig: PageSettings = {};
  /** The opening of the list to which this one belongs. */
  parent: PageHistoryItem | null = null;
  pageSchemaName = "";
  isPrimary = false;
  isStartPage?: boolean;
  recordId?: unknown;
  detailConfig?: PageDetail;
  moduleModelName?: string;
  defaultRecordData?: Readonly<Record<string, unknown>>;
  newRecord?: BaseModel;
  /** The save by which the page was opened. */
  operationConfig?: OperationConfig;
  /** What the page shows now, where it tells. */
  record?: BaseModel;
  /** Others have deleted the record: unless it is edited there, the way back leads past the page. */
  isRecordGone = false;
  /** Whether it has to refresh itself when it is next shown, and after what. */
  isDirty = false;
  /** Whether it does so already, while it slides in. */
  isReadAhead = false;
  refreshOperationConfig?: OperationConfig | null;

  override construct(config: { rawConfig?: PageSettings; parent?: PageHistoryItem | null }): void {
    super.construct(config);
    const { rawConfig = {}, parent = null } = config;
    const { isStartPage, recordId, detailConfig, defaultRecordData, newRecord, operationConfig } = rawConfig;
    Object.assign(this, { isStartPage, recordId, detailConfig, defaultRecordData, newRecord, operationConfig });
    this.record = rawConfig.unsavedRecord;
    this.rawConfig = rawConfig;
    this.parent = parent;
    this.pageSchemaName = rawConfig.pageSchemaName ?? "";
    this.moduleModelName = rawConfig.modelName;
    this.isPrimary = rawConfig.pagePosition === PagePosition.Primary;
  }

  /** Record pages that were opened from the list of a detail share its configuration. */
  getDetailConfig(): PageDetail | undefined {
    return this.isPrimary ? this.detailConfig : this.parent?.detailConfig;
  }

  getModuleModelName(): string | undefined {
    return this.parent ? this.parent.getModuleModelName() : this.moduleModelName;
  }

  getIsGrid(): boolean {
    return this.rawConfig.type === PageTypes.Grid;
  }
}
