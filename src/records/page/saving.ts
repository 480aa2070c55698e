import { findTypedInput } from "#core/application/typedInput";
import type { Exception } from "#core/failures/exception";
import { detailsOf, removedDetailsOf } from "#data/models/associatedRecords";
import type { BaseModel } from "#data/models/baseModel";
import { isRecord } from "#data/models/converters";
import { readInputMoment } from "#data/models/userInput";
import type { DataOperation } from "#data/proxies/dataOperation";
import type { QueryConfig } from "#data/queries/queryConfig";
import type { ModelCacheManager } from "#data/services/modelCache";
import type { PageHistoryItem } from "#pages/navigation/pageHistoryItem";
import type { PageSettings } from "#pages/pageSettings";

/** Leaving the page cancels no save. A lost connection is told here, where the user can try again, and nowhere else. */
export const savedForSure = { isCancelable: false, suppressRequestEvents: true } as const;

/** What a save needs of its page, whose operations may be replaced. */
export interface SavingPage {
  /** The one for which the page's operations run. */
  saving: Saving | null;
  getQueryConfigForSave(): QueryConfig;
  onDataSavingRequestSend(operation: DataOperation): void;
  onDataSavedSuccessfully(pageConfig?: PageSettings): void;
  onDataSavingFailed(exception?: Exception | null): void;
}

/** Where the record is written. */
export interface SavingPlace {
  /** Keeps the record on the device in place of the page's own manager. */
  readonly keeper?: ModelCacheManager | null;
  /** The server is told at once, though the device keeps some of its records. */
  readonly isServerTold?: boolean;
}

/** The columns that are written of a page's record and of its details; null for what is erased. */
type Changes = ReadonlyMap<BaseModel, readonly string[] | null>;

const changesOf = (record: BaseModel): Changes =>
  new Map<BaseModel, readonly string[] | null>([
    ...[record, ...detailsOf(record)].map((one) => [one, Object.keys(one.modified)] as const),
    ...removedDetailsOf(record).map((one) => [one, null] as const),
  ]);

/** New records that were sent to the server. Where no answer came, it may have them. */
const sent = new WeakSet<BaseModel>();
/** What isn't written yet outlives its page, but not the application. Scripts that run afterwards may forget to answer. */
const underWay = new Set<Saving>();
findTypedInput(() => [...underWay].some(({ record }) => !record.isWritten()));

/** New records of which no answer has come yet, by identifier: whether they are there in the end. */
const awaited = new Map<unknown, Promise<boolean>>();

/** Answers what ends the waiting. */
function awaitRecord(id: unknown): (isThere: boolean) => void {
  let end: (isThere: boolean) => void = () => {};
  awaited.set(
    id,
    new Promise((resolve) => {
      end = resolve;
    }),
  );
  return (isThere) => {
    awaited.delete(id);
    end(isThere);
  };
}

/** A page may have gone on to another record while the one to which that refers is still on its way. */
const findAwaited = ({ data }: BaseModel): Promise<boolean>[] =>
  Object.values(data).flatMap((value) => (isRecord(value) && awaited.get((value as BaseModel).getId())) || []);

/**
 * One save of a page's record, from the user's wish to the answer. By then the page may be closed, or show another record.
 *
 * - "begun": the rules look at the record, and what it refers to is saved;
 * - "sent": the record is on its way, and the page waits;
 * - "ahead": the page has gone on without an answer, and the save can still fail;
 * - "saved" and "failed": the answer has come.
 */
export class Saving {
  private presentState: "begun" | "sent" | "ahead" | "saved" | "failed" = "begun";
  onStateChange: (() => void) | null = null;
  /** What was sent; nothing while a script writes the record in its own way. */
  private sentChanges: Changes | null = null;
  place: SavingPlace = {};
  /** Whether it wasn't sent, since a new record to which it refers couldn't be saved. */
  isOrphaned = false;
  /** What the user has typed since, on other pages of the record, is newer. */
  readonly inputMoment = readInputMoment();

  constructor(
    private readonly page: SavingPage,
    readonly record: BaseModel,
    readonly item?: PageHistoryItem,
    /** It writes what was typed while that one was under way. */
    readonly previous: Saving | null = null,
  ) {}

  get state() {
    return this.presentState;
  }

  set state(state) {
    this.presentState = state;
    this.onStateChange?.();
  }

  get pageConfig(): PageSettings | undefined {
    return this.item?.rawConfig;
  }

  get changes(): Changes {
    return this.sentChanges ?? changesOf(this.record);
  }

  get isOver(): boolean {
    return this.state === "saved" || this.state === "failed";
  }

  /** Wraps what the page does for this save later: its operations don't say for which one they are called. */
  later<A extends unknown[]>(work: (...args: A) => void): (...args: A) => void {
    return (...args) => {
      const { page } = this;
      const latest = page.saving;
      page.saving = this;
      try {
        work(...args);
      } finally {
        if (page.saving === this) page.saving = latest?.isOver ? null : latest;
      }
    };
  }

  send(place: SavingPlace): void {
    const { page, record } = this;
    this.place = place;
    this.sentChanges = this.changes;
    this.state = "sent";
    underWay.add(this);
    const owners = findAwaited(record);
    const end = record.phantom ? awaitRecord(record.getId()) : () => {};
    const answered = <A extends unknown[]>(isSaved: boolean, work: (...args: A) => void) =>
      this.later((...args: A) => {
        underWay.delete(this);
        end(isSaved || record.isWritten());
        work(...args);
      });
    const queryConfig = page.getQueryConfigForSave();
    const write = () => {
      const isMaybeSent = sent.has(record);
      if (place.isServerTold && record.phantom) sent.add(record);
      record.save({
        ...savedForSure,
        isMaybeSent,
        queryConfig,
        afterRequest: this.later((operation: DataOperation) => page.onDataSavingRequestSend(operation)),
        success: answered(true, () => page.onDataSavedSuccessfully(this.pageConfig)),
        failure: answered(false, (exception: Exception) => page.onDataSavingFailed(exception)),
        cancelled: answered(false, () => page.onDataSavingFailed(null)),
      });
    };
    const follow = (areThere: boolean[]) => {
      this.isOrphaned = areThere.includes(false);
      if (this.isOrphaned) answered(false, () => page.onDataSavingFailed(null))();
      else write();
    };
    if (owners.length > 0) void Promise.all(owners).then(this.later(follow));
    else write();
  }

  /** The page waits no longer. */
  goOn(): void {
    if (!this.isOver) this.state = "ahead";
  }

  succeed(): void {
    this.sentChanges = this.changes;
    this.state = "saved";
    this.record.commitWithAssociations();
  }

  /** Answers whether the page has still waited. */
  fail(): boolean {
    const hasWaited = this.state !== "ahead";
    this.state = "failed";
    // Only what follows a write has failed then: the next save mustn't write the same again.
    if (this.record.isWritten()) this.record.commitWithAssociations();
    return hasWaited;
  }
}
