import { checkDbSystemError } from "#core/failures/create";
import { ODataDbOperationException, ODataException, ODataItemNotFoundException } from "#core/failures/exceptions";
import { DBSystemError } from "#core/vocabulary/enums";
import type { BaseModel } from "#data/models/baseModel";
import { modelUtils, primaryColumnOf } from "#data/models/modelUtils";
import type { QueryConfig } from "#data/queries/queryConfig";
import type { EntityBody } from "./body";
import type { Delivery } from "./delivery";
import type { EntityRequestConfig } from "./entityData";
import { writeKey } from "./literals";
import { requestBuilder } from "./requestBuilder";
import {
  type Change,
  changeRequest,
  createRequests,
  type EntityRequest,
  get,
  methods,
  updateRequests,
} from "./requests";
import { fullAddress } from "./urlBuilder";

type Send = (request: EntityRequest, more: Partial<EntityRequestConfig>) => Promise<unknown>;
export type Changes = readonly EntityRequest[];

const isThere = (error: unknown) =>
  error instanceof ODataDbOperationException && checkDbSystemError(DBSystemError.PrimaryKey, error.message ?? "");
const isGone = (error: unknown) => error instanceof ODataItemNotFoundException;
const erases = ({ method }: EntityRequest) => method === methods.destroy;

/** What of some records the server is to change, and how it is told. */
export class RecordChanges {
  constructor(
    private readonly records: readonly BaseModel[],
    private readonly queryConfig: QueryConfig,
    private readonly send: Send,
  ) {}

  /** Whether the changes are made all together or not at all. */
  get isSet(): boolean {
    return this.queryConfig.getIsBatch() || this.records.length > 1;
  }

  /** Whether a record has changed in anything but its files. */
  get hasChangedValues(): boolean {
    const isChanged = (record: BaseModel) => (name: string) =>
      record.isModified(name) && !modelUtils.isBinaryColumn(record.self, name);
    return this.records.some((record) => this.queryConfig.columns.some(isChanged(record)));
  }

  list(action: Change): Changes {
    const { records, queryConfig } = this;
    const [record] = records;
    if (!record || !queryConfig.getIsBatch() || action === "destroy") {
      return records.map((record) => changeRequest(action, record, queryConfig));
    }
    return action === "create" ? createRequests(record, queryConfig) : updateRequests(record, queryConfig);
  }

  /**
   * Has changes made. They may be made already: by an earlier sending whose answer was lost, perhaps without our knowing, since
   * web views repeat requests by themselves. Then the server refuses to make a record once more, or to erase one that is gone.
   * Answers whether the records were made by something else than this delivery, as far as we know.
   */
  async make(changes: Changes, delivery: Delivery): Promise<boolean> {
    try {
      await this.sendAll(changes, delivery);
      return false;
    } catch (error) {
      if (isThere(error)) {
        const isOwn = delivery.mayHaveArrived;
        delivery.arrive();
        if (await this.areMade(changes)) return !isOwn;
      }
      // Whoever erases a record that was never seen wants to know that it isn't there.
      const wasThere = delivery.isRepeated || this.records.every(({ phantom }) => !phantom);
      if (!isGone(error) || !wasThere || !changes.some(erases)) throw error;
    }
    if (changes.length === 1) return false;
    // Somebody else may have erased the record as well, and nothing else be done: what is to be erased goes by itself.
    const others = changes.filter((change) => !erases(change));
    const wereMade = others.length > 0 && (await this.make(others, delivery));
    for (const change of changes.filter(erases)) {
      await this.sendAll([change], delivery).catch((error) => {
        if (!isGone(error)) throw error;
      });
    }
    return wereMade;
  }

  /**
   * Whether changes that make a record have been made: it is there then. Nobody else has its identifier, and a set is made as
   * a whole. Of other changes nothing is known.
   */
  async areMade(changes: Changes): Promise<boolean> {
    const made = changes.find(({ method }) => method === methods.create);
    if (!made) return false;
    const key = primaryColumnOf(made.requestUri.replace(/Collection$/, ""));
    const id = (made.data as EntityBody)[key];
    try {
      await this.send(get(fullAddress(`${made.requestUri}${writeKey(id)}?$select=${key}`)), {});
      return true;
    } catch (error) {
      if (error instanceof ODataException) return false;
      throw error;
    }
  }

  /**
   * Who stands between client and server may answer success without a word, whatever becomes of the request. The answer to a
   * batch always says that.
   */
  private async sendAll(changes: Changes, delivery: Delivery): Promise<void> {
    if (!this.isSet && (await this.sendAlone(changes[0] as EntityRequest, delivery))) return;
    const request = requestBuilder.buildRequest({ isBatchRequest: true, requests: changes, asChangeRequests: true });
    await this.send(request, { isBatchRequest: true, delivery });
  }

  /** Answers whether the server says that the change is made: of a new record it answers the record. */
  private async sendAlone(change: EntityRequest, delivery: Delivery): Promise<boolean> {
    const answer = await this.send({ ...change, requestUri: fullAddress(change.requestUri) }, { delivery });
    const key = this.records[0]?.self.PrimaryColumnName ?? "Id";
    if (change.method === methods.create && !(answer as EntityBody | undefined)?.[key]) delivery.miss();
    return delivery.isAnswered;
  }
}
