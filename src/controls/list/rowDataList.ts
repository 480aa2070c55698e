import { isMomentType } from "#core/dates/formats";
import { text } from "#core/texts/texts";
import { serverInfo } from "#core/user/serverInfo";
import { getModelTypedValue } from "#core/values/displayValues";
import { type ColumnType, ColumnTypes, ImageCachingMode } from "#core/vocabulary/enums";
import type { BaseModelClass } from "#data/models/baseModel";
import type { ModelRecord } from "#data/models/modelRecord";
import { modelUtils } from "#data/models/modelUtils";
import { images } from "#remote/files/images";
import { DataList } from "#screen/lists/dataList";
import { declareOptions, options } from "#toolkit/classes/options";
import { isEmpty } from "#toolkit/objects";
import type { RecordModel } from "#toolkit/records/record";
import { encodeHtml } from "#toolkit/text/html";
import type { RowData } from "./rowTemplate";

export interface ConversionConfig {
  /** Values by column. */
  readonly data: Readonly<Record<string, unknown>>;
  readonly record: RecordModel;
  /** The map to fill. */
  readonly result?: RowData | null;
  /** The lookup columns that lead from the row's record to this one. */
  readonly subColumns?: readonly string[] | null;
}

/** A list whose rows get the values of their records as the user reads them. */
export class RowDataList extends options(DataList, {
  /** The path of the column with the image, through the record's image lookup. */
  imageColumn: null as string | null,
  htmlEncode: true,
  /** Makes the row data in place of the conversion of the record's values. */
  prepareDataFn: null as ((data: object, index: number, record: RecordModel) => RowData) | null,
}) {
  /** The records that the conversion has entered: lookups may lead back to one of them. */
  private readonly entered: RecordModel[] = [];

  static {
    // The operation of the same name tells whether the cache is really in use.
    declareOptions(RowDataList.prototype, { useImageFileSystemCache: true });
  }

  override prepareData(data: Record<string, unknown>, index: number, record: RecordModel): unknown {
    if (this.imageColumn && this.useImageFileSystemCache()) this.requireFileSystemImage(record, index);
    if (typeof this.prepareDataFn === "function") return this.prepareDataFn.call(this, data, index, record);
    return this.convertRecordData({ data, record });
  }

  override getTitleOf(record: RecordModel): string {
    const model = record as unknown as ModelRecord;
    return model.isModel ? String(model.getPrimaryDisplayColumnValue() ?? "") : "";
  }

  convertRecordData(config: ConversionConfig): RowData {
    const { data, record } = config;
    const result = config.result ?? {};
    const subColumns = config.subColumns ?? [];
    const configs = (record.self as unknown as Partial<BaseModelClass>).ColumnConfigs;
    const prefix = subColumns.length > 0 ? `${subColumns.join(".")}.` : "";
    const usesImageCache = this.useImageFileSystemCache();
    const { htmlEncode } = this;
    this.entered.push(record);
    for (const name in data) {
      let value = data[name];
      if (configs) {
        const type = configs.get(name)?.columnType;
        const isImage = type === ColumnTypes.image || type === ColumnTypes.binary;
        if (isImage && !usesImageCache) value = images.getImageUrl(record, name);
        if (value === undefined) continue;
        if (type === ColumnTypes.lookup) value = this.convertLookupColumnData(name, value, result, subColumns);
        else if (isMomentType(type)) value = this.convertDateTimeColumnData(value, type as ColumnType);
        else if (type === ColumnTypes.bool || type === ColumnTypes.decimal) value = getModelTypedValue(type, value);
      }
      if (isEmpty(value)) value = "";
      result[prefix + name] = htmlEncode && typeof value === "string" ? encodeHtml(value) : value;
    }
    this.entered.pop();
    return result;
  }

  /** The display value of a lookup; the lookup record's own columns are added to the result. */
  convertLookupColumnData(
    name: string,
    value: unknown,
    result: RowData,
    subColumns?: readonly string[] | null,
  ): unknown {
    const record = value as ModelRecord | null;
    if (!record?.isModel) return null;
    if (!this.entered.includes(record)) {
      this.convertRecordData({ data: record.data, record, result, subColumns: [...(subColumns ?? []), name] });
    }
    return this.getDisplayValueForLookupColumn(record);
  }

  getDisplayValueForLookupColumn(record: ModelRecord): unknown {
    return record.getIsNotSync() ? text("Sys.Synchronization.NotSync.Label") : record.getPrimaryDisplayColumnValue();
  }

  /** Older servers send dates and times that are shown as they come. */
  convertDateTimeColumnData(value: unknown, columnType: ColumnType): unknown {
    return serverInfo.isLessThan("7.9.2") ? value : getModelTypedValue(columnType, value);
  }

  // Images

  /** Whether images are shown from the device's file cache. */
  useImageFileSystemCache(): boolean {
    return (
      this.readOption("useImageFileSystemCache") !== false && images.getCachingMode() === ImageCachingMode.FileSystem
    );
  }

  getImagePrimaryColumn(): string | null {
    return this.imageColumn && modelUtils.getRecordPrimaryColumnFromLookupPath(this.imageColumn);
  }

  /** Asks for the image's copy on the device. When it arrives late, the row shows it if it still has the record. */
  async requireFileSystemImage(record: RecordModel, index: number): Promise<void> {
    const { isAsync } = await images.requireFileSystemImage(record, this.imageColumn ?? "");
    if (!isAsync || this.isDestroyed) return;
    const row = this.getItemAt(index);
    if (row && row.getRecord()?.getId() === record.getId()) this.updateListItem(row, index);
  }
}
