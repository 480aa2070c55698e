/*
 * Pairs a column with the field that asks for its value and with the condition made from that
 * value. `createColumnFilter` picks the pair by the column's type; from then on `setValue` fills
 * the field, `getValue` reads it and `getFilter` passes what was read to `toFilter`. What
 * `getValue` returns has the form that `setValue` takes, so values can be kept and put back later.
 * Subclasses need no case for an empty value in `toFilter`, since `getFilter` stops before it.
 */
import { ColumnTypes, ComparisonTypes, FilterLogicalOperations } from "#core/vocabulary/enums";
import { Filter } from "#data/filters/filter";
import { BaseModel } from "#data/models/baseModel";
import { TextField } from "#screen/fields/textField";
import { make } from "#screen/make";
import type { ConfigOf } from "#toolkit/classes/base";
import { isEmpty, isPlainObject } from "#toolkit/objects";
import { ComboBox } from "../fields/comboBox";
import { LookupEdit } from "../fields/lookupEdit";
import type { Select } from "../fields/select";
import type { BaseFilterField } from "./baseFilterField";
import { BooleanFilterField } from "./booleanFilterField";
import { cancelByName, type FilterColumn, type Range } from "./filterColumn";
import { DateTimeFilterField, NumberFilterField } from "./rangeFilterFields";
import { searchIn } from "./textSearch";

/** A column of the filters' form: the field in which the user says what it has to hold, and the condition this makes. */
export abstract class ColumnFilter<F extends TextField = TextField> {
  constructor(
    readonly name: string,
    readonly field: F,
  ) {}

  protected abstract read(): unknown;

  abstract setValue(value: unknown): void;

  protected abstract toFilter(value: unknown): Filter | null;

  /** Undefined while nothing is entered. A range that is open at both ends is a value. */
  getValue(): unknown {
    const value = this.read();
    return isEmpty(value) ? undefined : value;
  }

  getFilter(): Filter | null {
    const value = this.getValue();
    return value === undefined ? null : this.toFilter(value);
  }
}

class TextFilter extends ColumnFilter {
  protected read(): string {
    // Blanks around the text don't count, so a field that holds nothing but blanks reads as empty
    // and makes no condition.
    return String(this.field.getValue() ?? "").trim();
  }

  setValue(value: unknown): void {
    this.field.setValue(value ?? "");
  }

  protected toFilter(value: unknown): Filter {
    return searchIn([this.name], String(value));
  }
}

/** A record as the form keeps it: its name is shown even where the record is gone. */
interface ChosenRecord {
  readonly primaryColumnValue: unknown;
  readonly displayColumnValue: unknown;
}

/** Any of several records. */
class LookupFilter extends ColumnFilter<Select> {
  protected read(): ChosenRecord[] {
    // The field may hold one record, several or none. Wrapping and flattening by one level makes a
    // list of each: a record r gives [r], a list stays as it is, and null gives [].
    return [this.field.getRecord() ?? []].flat().map((record) => ({
      primaryColumnValue: record.getPrimaryColumnValue(),
      displayColumnValue: record.getPrimaryDisplayColumnValue(),
    }));
  }

  setValue(value: unknown): void {
    const chosen = (value ?? []) as readonly ChosenRecord[];
    // The records are made from the kept key and name, without reading them anew. With no value
    // the list is empty, which takes away an earlier choice.
    this.field.setValue(chosen.map((one) => this.field.createRecord(one.primaryColumnValue, one.displayColumnValue)));
  }

  protected toFilter(value: unknown): Filter {
    const filters = (value as readonly ChosenRecord[]).map(({ primaryColumnValue }) => {
      return { property: this.name, value: primaryColumnValue };
    });
    // Joined by Or, since a column holds one key at a time: with And, a choice of two records
    // would match no row.
    return Filter.group(filters, FilterLogicalOperations.Or);
  }
}

class BooleanFilter extends ColumnFilter<BaseFilterField> {
  protected read(): unknown {
    return this.field.valueConfig;
  }

  setValue(value: unknown): void {
    // Undefined, as for a column without an entry, becomes the null that stands for no choice,
    // while false passes through `??` unchanged.
    this.field.setConfig({ valueConfig: value ?? null });
  }

  protected toFilter(value: unknown): Filter | null {
    return Filter.create({ property: this.name, value });
  }
}

/**
 * Reading and writing go through `valueConfig` just as for a boolean; only the condition differs.
 */
class RangeFilter extends BooleanFilter {
  protected override toFilter(value: unknown): Filter | null {
    if (!isPlainObject(value)) return null;
    const { min = null, max = null } = value as Partial<Range>;
    const filters = [
      { property: this.name, compareType: ComparisonTypes.GreaterOrEqual, value: min },
      { property: this.name, compareType: ComparisonTypes.LessOrEqual, value: max },
    ].filter((end) => end.value !== null);
    // Only null counts as open, so an end of 0 is kept: { min: 0, max: null } gives the single
    // condition "at least 0". With both ends open there is no condition at all, rather than an
    // empty group.
    return filters.length > 0 ? Filter.group(filters) : null;
  }
}

const pickerCls = "qv-extended-filters-common-picker";

/** None for a column of a type by which nobody filters. */
export function createColumnFilter(name: string, column: FilterColumn): ColumnFilter | null {
  const { label = null, placeHolder = null } = column;
  // A placeholder that only repeats the label would look like a value.
  const config = { name, markerValue: name, label, ...(placeHolder !== label && { placeHolder }) };
  // The column goes along because the base filter field takes its picker's title from the caption.
  const picked = { ...config, columnConfig: column, defaultPickerConfig: { cls: pickerCls } };
  switch (column.columnType) {
    case ColumnTypes.string:
      return new TextFilter(name, TextField.create(config));
    case ColumnTypes.lookup:
      return new LookupFilter(name, createLookup(config, column));
    case ColumnTypes.bool:
      return new BooleanFilter(name, BooleanFilterField.create(picked));
    case ColumnTypes.number:
    case ColumnTypes.decimal:
      return new RangeFilter(name, NumberFilterField.create(picked));
    case ColumnTypes.date:
    case ColumnTypes.datetime:
    case ColumnTypes.time:
      return new RangeFilter(name, DateTimeFilterField.create(picked));
    case ColumnTypes.guid:
    case ColumnTypes.image:
    case ColumnTypes.binary:
      break;
    default:
      // A column type that is added without a case of its own fails to compile here. At run time
      // an unknown type ends in null, like those above.
      column.columnType satisfies never;
  }
  return null;
}

function createLookup(config: ConfigOf<TextField>, { modelName = null, caption = null }: FilterColumn): Select {
  // Several records can be chosen, which fits `LookupFilter`: it reads and writes the field's
  // value as a list.
  const lookup = {
    ...config,
    modelName,
    multiSelect: true,
    pickerTitle: caption,
    // Records that nobody can choose any more are still referred to.
    store: { useRecordDeactivationFilter: false },
    defaultPickerConfig: { cls: pickerCls, toolbar: cancelByName() },
  };
  return make<Select>(lookup, BaseModel.isSimpleLookup(modelName ?? "") ? ComboBox : LookupEdit);
}
