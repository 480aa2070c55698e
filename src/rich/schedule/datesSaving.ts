import { messageBox } from "#controls/messages/messageBox";
import { areEqual } from "#core/dates/calendar";
import type { Exception } from "#core/failures/exception";
import { type ModelEvent, ModelEvents } from "#core/vocabulary/enums";
import { applicationUtils } from "#data/application/applicationUtils";
import type { BaseModel } from "#data/models/baseModel";
import { EventManager } from "#data/models/eventManager";
import type { DataOperation } from "#data/proxies/dataOperation";
import { writeWhereRead } from "#data/proxies/deviceOrServer";
import { QueryConfig } from "#data/queries/queryConfig";
import { pageNavigator } from "#pages/navigation/pageNavigator";
import { isMissed } from "#records/page/goneRecords";
import { savedForSure } from "#records/page/saving";
import { type Answers, isSilence, promised, run } from "#toolkit/answer";
import type { Span } from "./times";

/** Who shows the record. */
export interface DatesOwner {
  /** Those of the record that hold its start and its end. */
  getDateColumns(): readonly [start: string, due: string];
  /** The dates are saved, or with optimistic editing on their way. */
  onDatesSaved(record: BaseModel, ...operation: DataOperation[]): void;
}

interface EventDetails {
  event: ModelEvent;
  queryConfig: QueryConfig;
  record: BaseModel;
}

/** Those under way, by the identifiers of their records. */
const running = new Map<unknown, DatesSaving>();

/** With these events the user changes a record in other ways, too. */
const otherWrites = [ModelEvents.BeforeUpdate, ModelEvents.BeforeDelete];

function giveWay(answers: Answers, { event, queryConfig, record }: EventDetails): void {
  const saving = running.get(record.getId());
  if (event === ModelEvents.BeforeDelete || saving?.hasModifiedDates(record)) saving?.giveWay(queryConfig);
  run(answers.success, answers.scope, []);
}

const areSame = (a: Span, b: Span) => areEqual(a.start, b.start) && areEqual(a.due, b.due);

/**
 * Saves where the user has moved a record, one step after the other: what is moved again meanwhile is saved next. What can't
 * be saved goes back to where it was saved last. The work outlives the page that began it; whoever shows the record next
 * takes it over. It gives way to dates that the user saves on the record's own page meanwhile.
 */
export class DatesSaving {
  /** Whether the server has dates that it hadn't before. */
  private isSaved = false;
  private isRunning = false;
  private hasGivenWay = false;
  private queryConfig: QueryConfig | null = null;
  private wanted: Span;

  private constructor(
    private record: BaseModel,
    private owner: DatesOwner,
    private saved: Span,
  ) {
    this.wanted = saved;
  }

  static getRunning(): readonly DatesSaving[] {
    return [...running.values()];
  }

  /** The one that is under way for a record, or a new one. */
  static of(record: BaseModel, owner: DatesOwner, saved: Span): DatesSaving {
    const saving = running.get(record.getId()) ?? new DatesSaving(record, owner, saved);
    saving.record = record;
    saving.owner = owner;
    return saving;
  }

  get recordId(): unknown {
    return this.record.getId();
  }

  moveTo(dates: Span): void {
    this.wanted = dates;
    this.write(dates);
  }

  /** Others write the record: the server gets what it has got so far, and then theirs. */
  giveWay(queryConfig: QueryConfig): void {
    if (queryConfig === this.queryConfig) return;
    this.hasGivenWay = true;
    running.delete(this.recordId);
  }

  /** The record was read, perhaps before the server had the dates. */
  takeOver(record: BaseModel, owner: DatesOwner): void {
    if (this.hasGivenWay || (!this.isRunning && !this.isSaved)) return;
    this.record = record;
    this.owner = owner;
    this.write(this.wanted);
    if (!this.isRunning) record.commit();
  }

  private write({ start, due }: Span): void {
    const [startColumn, dueColumn] = this.owner.getDateColumns();
    this.record.beginEdit();
    this.record.set(startColumn, start);
    this.record.set(dueColumn, due);
    this.record.endEdit();
  }

  async run(): Promise<void> {
    if (this.isRunning) return;
    this.isRunning = true;
    running.set(this.recordId, this);
    for (const event of otherWrites) EventManager.addHandler(this.record.modelName, event, "movedDates", giveWay);
    try {
      while (!this.hasGivenWay && !areSame(this.saved, this.wanted)) await this.saveOnce();
      // Dates that were refused, or moved back to where they were, are no change any more.
      if (this.hasModifiedDates(this.record)) this.record.commit();
    } finally {
      if (running.get(this.recordId) === this) running.delete(this.recordId);
      this.isRunning = false;
    }
  }

  hasModifiedDates(record: BaseModel): boolean {
    return this.owner.getDateColumns().some((column) => record.isModified(column));
  }

  private async saveOnce(): Promise<void> {
    const sent = this.wanted;
    try {
      await this.send();
      this.saved = sent;
      this.isSaved = true;
    } catch (error) {
      if (this.hasGivenWay || !areSame(sent, this.wanted)) return;
      this.moveTo(this.saved);
      if (isSilence(error)) return;
      messageBox.showException(error as Exception);
      // Others have deleted it: no page goes on showing it.
      if (isMissed(error as Exception)) pageNavigator.refreshAllPages();
    }
  }

  private async send(): Promise<void> {
    const { record } = this;
    await writeWhereRead(record);
    const columns = [...this.owner.getDateColumns()];
    // A record that was read anew may hold them without knowing that the server doesn't.
    for (const column of columns) record.markModified(column);
    const queryConfig = QueryConfig.create({ modelName: record.modelName, columns });
    this.queryConfig = queryConfig;
    const complete = (...operation: DataOperation[]) => {
      for (const one of new Set([record, this.record])) one.commit();
      run(this.owner.onDatesSaved, this.owner, [this.record, ...operation]);
    };
    const isOptimistic = applicationUtils.useOptimisticEditing();
    const afterRequest = isOptimistic ? complete : null;
    await promised((answers) => record.save({ ...savedForSure, queryConfig, afterRequest, ...answers }));
    if (!isOptimistic) complete();
  }
}
