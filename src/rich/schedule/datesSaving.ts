import { messageBox } from "#controls/messages/messageBox";
import { areEqual } from "#core/dates/calendar";
import { applicationUtils } from "#data/application/applicationUtils";
import type { BaseModel } from "#data/models/baseModel";
import type { DataOperation } from "#data/proxies/dataOperation";
import { QueryConfig } from "#data/queries/queryConfig";
import { savedForSure } from "#records/page/saving";
import { isSilence, promised } from "#toolkit/answer";
import type { Span } from "./times";

interface Settings {
  /** Those of the record that hold its start and its end. */
  readonly columns: readonly [start: string, due: string];
  /** The dates are saved, or with optimistic editing on their way. */
  onSaved(record: BaseModel, ...operation: DataOperation[]): void;
}

const areSame = (a: Span, b: Span) => areEqual(a.start, b.start) && areEqual(a.due, b.due);

/**
 * Saves where the user has moved a record, one step after the other: what is moved again meanwhile is saved next. What can't
 * be saved goes back to where it was saved last. The work outlives the page that began it.
 */
export class DatesSaving {
  constructor(
    private record: BaseModel,
    private readonly settings: Settings,
    private saved: Span,
    private wanted: Span,
  ) {
    this.write(wanted);
  }

  moveTo(dates: Span): this {
    this.wanted = dates;
    this.write(dates);
    return this;
  }

  /** The records were read anew, perhaps before the server had the dates. */
  takeOver(record: BaseModel): void {
    this.record = record;
    this.write(this.wanted);
  }

  private write({ start, due }: Span): void {
    const [startColumn, dueColumn] = this.settings.columns;
    this.record.beginEdit();
    this.record.set(startColumn, start);
    this.record.set(dueColumn, due);
    this.record.endEdit();
  }

  async run(): Promise<void> {
    while (!areSame(this.saved, this.wanted)) {
      const sent = this.wanted;
      try {
        await this.send();
        this.saved = sent;
      } catch (error) {
        if (!areSame(sent, this.wanted)) continue;
        this.restore();
        if (!isSilence(error)) messageBox.showException(error as Error);
      }
    }
  }

  private async send(): Promise<void> {
    const { record } = this;
    const queryConfig = QueryConfig.create({ modelName: record.modelName, columns: [...this.settings.columns] });
    const complete = (...operation: DataOperation[]) => {
      for (const one of new Set([record, this.record])) one.commit();
      this.settings.onSaved(this.record, ...operation);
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
    if (this.settings.columns.some((column) => this.record.isModified(column))) this.record.commit();
  }
}
