import { messageBox } from "#controls/messages/messageBox";
import { areEqual } from "#core/dates/calendar";
import { applicationUtils } from "#data/application/applicationUtils";
import type { BaseModel } from "#data/models/baseModel";
import type { DataOperation } from "#data/proxies/dataOperation";
import { QueryConfig } from "#data/queries/queryConfig";
import { savedForSure } from "#records/page/saving";
import { isSilence, promised, run } from "#toolkit/answer";
import type { Span } from "./times";

/** Who shows the record. */
export interface DatesOwner {
  /** Those of the record that hold its start and its end. */
  getDateColumns(): readonly [start: string, due: string];
  /** The dates are saved, or with optimistic editing on their way. */
  onDatesSaved(record: BaseModel, ...operation: DataOperation[]): void;
}

/** Those under way, by the identifiers of their records. */
const running = new Map<unknown, DatesSaving>();

const areSame = (a: Span, b: Span) => areEqual(a.start, b.start) && areEqual(a.due, b.due);

/**
 * Saves where the user has moved a record, one step after the other: what is moved again meanwhile is saved next. What can't
 * be saved goes back to where it was saved last. The work outlives the page that began it; whoever shows the record next
 * takes it over.
 */
export class DatesSaving {
  /** Whether the server has dates that it hadn't before. */
  private isSaved = false;
  private isRunning = false;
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

  /** The record was read, perhaps before the server had the dates. */
  takeOver(record: BaseModel, owner: DatesOwner): void {
    if (!this.isRunning && !this.isSaved) return;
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
    try {
      while (!areSame(this.saved, this.wanted)) await this.saveOnce();
    } finally {
      running.delete(this.recordId);
      this.isRunning = false;
    }
  }

  private async saveOnce(): Promise<void> {
    const sent = this.wanted;
    try {
      await this.send();
      this.saved = sent;
      this.isSaved = true;
    } catch (error) {
      if (!areSame(sent, this.wanted)) return;
      this.restore();
      if (!isSilence(error)) messageBox.showException(error as Error);
    }
  }

  private async send(): Promise<void> {
    const { record } = this;
    const columns = [...this.owner.getDateColumns()];
    // A record that was read anew may hold them without knowing that the server doesn't.
    for (const column of columns) record.markModified(column);
    const queryConfig = QueryConfig.create({ modelName: record.modelName, columns });
    const complete = (...operation: DataOperation[]) => {
      for (const one of new Set([record, this.record])) one.commit();
      run(this.owner.onDatesSaved, this.owner, [this.record, ...operation]);
    };
    const isOptimistic = applicationUtils.useOptimisticEditing();
    const afterRequest = isOptimistic ? complete : null;
    await promised((answers) => record.save({ ...savedForSure, queryConfig, afterRequest, ...answers }));
    if (!isOptimistic) complete();
  }

  private restore(): void {
    this.wanted = this.saved;
    this.write(this.saved);
    // With optimistic editing the dates that were refused counted as saved.
    if (this.owner.getDateColumns().some((column) => this.record.isModified(column))) this.record.commit();
  }
}
