import { isWebUrl } from "#core/addresses/serverAddress";
import type { BaseModel, BaseModelClass } from "#data/models/baseModel";
import { modelUtils } from "#data/models/modelUtils";
import { BaseProxy } from "#data/proxies/baseProxy";
import type { DataOperation } from "#data/proxies/dataOperation";
import type { QueryConfig } from "#data/queries/queryConfig";
import { leftFiles } from "#database/local/leftFiles";
import { fileLoader } from "#remote/files/fileLoader";
import { answer, promised, run } from "#toolkit/answer";
import { published } from "#toolkit/classes/publish";
import { isEmpty } from "#toolkit/objects";
import type { OperationCallback } from "#toolkit/records/proxy";

/** A file that a record holds: the column's value is its path on the device, or its address on the server. */
export interface BinaryData {
  column: string;
  model: BaseModelClass;
  record: BaseModel;
}

/** Sends the request that an operation has made, and takes its answer over. */
export type Work = () => Promise<void>;

/** Whether a file is yet to be sent. */
export const isOnDevice = ({ record, column }: BinaryData) => !isWebUrl(String(record.get(column)));

/** What the proxies that work at the server have in common: files travel by themselves, after their records. */
@published("Quovane.Proxy.BaseOnlineProxy")
export class BaseOnlineProxy extends BaseProxy {
  /** Adds the record's files to the list; there is none before a column for files is met, whether it holds one or not. */
  static getBinaryDataConfigFromRecord(
    record: BaseModel,
    columns: readonly string[],
    list?: BinaryData[] | null,
  ): BinaryData[] | null {
    for (const column of columns) {
      if (!modelUtils.isBinaryColumn(record.self, column)) continue;
      list ??= [];
      if (!isEmpty(record.get(column))) list.push({ column, model: record.self, record });
    }
    return list ?? null;
  }

  /** The files of a record, and those of its new and changed details that the query names. */
  static getBinaryDataConfig(record: BaseModel, { columns, associationsConfig }: QueryConfig): BinaryData[] | null {
    let list = this.getBinaryDataConfigFromRecord(record, columns);
    associationsConfig.eachKey((name) => {
      if (!record.associations.get(String(name))) return;
      const store = record.getAssociationStore(String(name));
      for (const detail of [...store.getNewRecords(), ...store.getUpdatedRecords()] as BaseModel[]) {
        list = this.getBinaryDataConfigFromRecord(detail, detail.self.getColumnNames(), list);
      }
    });
    return list;
  }

  /** The proxy of which this one is a copy: its listeners hear of failures. */
  private asked: BaseOnlineProxy | null = null;

  /** Does an operation. Its caller hears of a request that can't be built as of one that failed. */
  protected serve(
    operation: DataOperation,
    callback: OperationCallback | null | undefined,
    scope: unknown,
    begin: (serving: this) => Work,
  ): void {
    const serving = this.copyForOperation();
    serving.asked = this;
    const success = () => serving.completeOperation();
    const failure = (exception: unknown) => serving.processFailedResponse(exception);
    answer({ success, failure, cancelled: (told) => operation.setCancelled(told) }, async () => {
      serving.init(operation, callback, scope ?? this);
      operation.setStarted();
      await begin(serving)();
      return [];
    });
  }

  /** The operation has done what it was to do. */
  completeOperation(): void {
    this.served.setCompleted();
    this.served.setSuccessful();
    this.commitRecords();
    const erased = this.findErased();
    if (erased.size > 0) void leftFiles.noteErased(erased);
    run(this.callback, this.scope, [this.served]);
  }

  /** The records that the operation has erased, themselves or among the details, with the names of their models. */
  private findErased(): Map<unknown, string> {
    const { action, records } = this.served;
    if (action === "read" || !records) return new Map();
    const removed = this.records.flatMap((record) =>
      Object.values(record.getAssociatedRecords() ?? {}).flatMap(({ removedRecords }) => removedRecords as BaseModel[]),
    );
    const erased = action === "destroy" ? [...this.records, ...removed] : removed;
    return new Map(erased.map((record) => [record.getPrimaryColumnValue(), record.modelName]));
  }

  processFailedResponse(exception: unknown): void {
    this.served.setError(exception);
    this.served.setCompleted();
    this.asked?.fire("exception", exception);
    run(this.callback, this.scope, [this.served]);
  }

  /** The operation that this copy serves. */
  protected get served(): DataOperation {
    return this.operation as DataOperation;
  }

  protected get records(): BaseModel[] {
    return this.served.records as BaseModel[];
  }

  /** `total`: of all pages, as far as paging needs to know. */
  protected setResult(records: BaseModel[], total: number): void {
    const resultSet = { records, total, count: records.length, success: true };
    this.served.resultSet = resultSet;
    this.served.updateResultSet(resultSet);
  }

  getBinaryDataConfigFromOperation(): BinaryData[] | null {
    const { records = [], config } = this.operation ?? {};
    const proxy = this.self as unknown as typeof BaseOnlineProxy;
    const queryConfig = config?.queryConfig as QueryConfig;
    const lists = records.map((record) => proxy.getBinaryDataConfig(record as BaseModel, queryConfig));
    return lists.some(Boolean) ? lists.flatMap((list) => list ?? []) : null;
  }

  /** Sends files, all at once; the first failure ends it. What is on the server already stays there. */
  async saveBinaryData(list: readonly BinaryData[]): Promise<void> {
    await Promise.all(list.filter(isOnDevice).map(({ record, column }) => this.uploadFile(column, record)));
  }

  /** When a file can't be sent, only the file still waits. */
  protected async sendFiles(files: readonly BinaryData[]): Promise<void> {
    try {
      await this.saveBinaryData(files);
    } catch (error) {
      this.commitRecords();
      for (const record of this.records) record.commit();
      for (const { record, column } of files.filter(isOnDevice)) record.markModified(column);
      throw error;
    }
  }

  uploadFile(fileColumnName: string, fileRecord: BaseModel): Promise<void> {
    const { isCancelable, suppressRequestEvents } = this.operation?.config ?? {};
    return promised((answers) =>
      fileLoader.upload({ fileColumnName, fileRecord, isCancelable, suppressRequestEvents, ...answers }),
    );
  }
}
