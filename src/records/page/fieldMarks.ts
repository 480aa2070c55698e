import type { RecordField } from "#controls/record/fields";
import type { FieldChange } from "#sdk/rules/page";

type Verdict = NonNullable<FieldChange["isValid"]>;

/**
 * Marks fields as the rules of one run find them. Several rules may look at a field: it stays marked, with the message of the
 * one that said so last, while any of them finds it invalid.
 */
export class FieldMarks {
  private run: unknown = null;
  private refusals = new Map<RecordField, Map<unknown, string | undefined>>();

  /** What was wrong with one record says nothing of the next. */
  clear(fields: readonly RecordField[]): void {
    this.run = null;
    // A picture is never judged.
    for (const field of fields) if (field.getIsValid?.() === false) field.setIsValid(true);
  }

  /** `run` and `rule` tell who has judged. */
  mark(field: RecordField, { value, message }: Verdict, run: unknown, rule: unknown): void {
    if (run !== this.run) this.refusals = new Map();
    this.run = run;
    const refusals = this.refusals.get(field) ?? new Map<unknown, string | undefined>();
    this.refusals.set(field, refusals);
    refusals.delete(rule);
    if (!value) refusals.set(rule, message);
    field.setIsValid(refusals.size === 0, [...refusals.values()].at(-1) ?? message);
  }
}
