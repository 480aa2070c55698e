import { ColumnSet } from "#controls/record/columnSet";
import type { RecordField } from "#controls/record/fields";
import { text } from "#core/texts/texts";

type TypedField = RecordField & { getIsValidInput?(): boolean };

/** Whether the browser can't make sense of what a field holds, such as a number that is none. */
const isUnreadable = (field: TypedField) => field.getIsValidInput?.() === false;

const setOf = (field: RecordField) => field.up((one) => one instanceof ColumnSet) as ColumnSet | null;

/**
 * The fields of a page in which the user has typed what the browser can't read. It never reaches the record, so nothing else
 * knows that it would be lost.
 */
export class UnreadableInput {
  private readonly fields = new Set<TypedField>();

  /** Looks at a field that the user has changed; answers whether the record can't take that. */
  refuses(field: TypedField): boolean {
    const isRefused = isUnreadable(field);
    if (isRefused) this.fields.add(field);
    else if (this.fields.delete(field)) field.setIsValid(true);
    return isRefused;
  }

  /** The page shows another record. */
  clear(): void {
    this.fields.clear();
  }

  /** A field that still holds such a text; what can't be seen on the page isn't asked of the user. */
  find(): RecordField | null {
    const isSeen = (field: RecordField) => !field.isDestroyed && !field.hidden && !setOf(field)?.hidden;
    return [...this.fields].find((field) => isSeen(field) && isUnreadable(field)) ?? null;
  }

  /** Has a field say what is wrong, though the rules may have found nothing wrong with the record. */
  show(field: RecordField): void {
    setOf(field)?.setConfig({ isCollapsed: false });
    field.setIsValid(false, text("Sys.NumberField.InvalidValue"));
  }
}
