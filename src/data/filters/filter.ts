import { Cloneable } from "#core/serializing/cloneable";
import { Serializable } from "#core/serializing/serializable";
import {
  type ComparisonType,
  ComparisonTypes,
  type FilterFunction,
  type FilterLogicalOperation,
  FilterLogicalOperations,
  type FilterOperation,
  FilterOperations,
  type FilterType,
  FilterTypes,
  valueAt,
} from "#core/vocabulary/enums";
import { isRecord } from "#data/models/converters";
import { Base } from "#toolkit/classes/base";
import { mix } from "#toolkit/classes/mixin";
import { option, options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";

/** The shift of a date macro, or the code of a system setting. */
export type MacrosParams = { datePart: string; value: number } | string;

/** What a filter is made from, as configuration writes it: enumerations may be texts of three parts. */
// biome-ignore lint/suspicious/noExplicitAny: configuration gives any values
export type FilterConfig = Record<string, any>;

interface Found {
  filter: Filter;
  list: Filter[];
  index: number;
}

const enumerated = ["type", "operation", "compareType", "funcType", "logicalOperation"] as const;

/** Replaces a text such as "Quovane.ComparisonTypes.Equal" by the value it names. */
function resolveEnumeration(config: FilterConfig, key: string): void {
  const text = config[key];
  if (typeof text === "string" && text.split(".").length === 3) config[key] = valueAt(text);
}

/**
 * A condition on the records of a model, or a group of them. `property` is a column path. With the operation `Any` the
 * condition is that records of the detail model `modelName` point to the record by `assocProperty`.
 */
@published("Quovane.core.Filter", { also: ["Quovane.Filter"] })
export class Filter extends options(mix(Base, Cloneable, Serializable), {
  type: FilterTypes.Simple as FilterType,
  operation: FilterOperations.General as FilterOperation,
  compareType: ComparisonTypes.Equal as ComparisonType,
  property: null as string | null,
  /** Undefined: nothing is compared. Null: the column is empty. */
  value: undefined as unknown,
  isNot: false,
  funcType: null as FilterFunction | null,
  /** The arguments of the function, which else takes the value. */
  funcArgs: null as unknown[] | null,
  logicalOperation: FilterLogicalOperations.And as FilterLogicalOperation,
  subfilters: option<Filter[] | null, (Filter | FilterConfig)[] | null>(null),
  /** Whether the value is one of `ValueMacros`, evaluated when the filter is used. */
  valueIsMacros: false,
  macrosParams: null as MacrosParams | null,
  name: null as string | null,
  modelName: null as string | null,
  assocProperty: null as string | null,
  /** The column to which `assocProperty` points; else the primary one. */
  masterColumnName: null as string | null,
  /** Leaves the filter out of local queries. */
  disableForLocalData: false,
}) {
  override construct(config: FilterConfig): void {
    for (const key of enumerated) resolveEnumeration(config, key);
    if (config.valueIsMacros) resolveEnumeration(config, "value");
    if (config.type === FilterTypes.Group) {
      config.logicalOperation ??= FilterLogicalOperations.And;
      config.subfilters ??= [];
    }
    super.construct(config);
  }

  /** Records of settings are replaced by filters in the list itself. */
  protected applySubfilters(subfilters: (Filter | FilterConfig)[] | null): Filter[] | null {
    if (!subfilters) return null;
    for (const [index, given] of subfilters.entries()) subfilters[index] = Filter.from(given);
    return subfilters as Filter[];
  }

  static from(given: Filter | FilterConfig): Filter {
    return given instanceof Filter ? given : Filter.create(given);
  }

  /** All of the conditions, or any of them. */
  static group(subfilters: readonly (Filter | FilterConfig)[], logicalOperation?: FilterLogicalOperation): Filter {
    return Filter.create({ type: FilterTypes.Group, logicalOperation, subfilters: [...subfilters] });
  }

  /** Adds to this group, or to the one of that name. A subfilter of the same name goes first, however deep it stands. */
  addFilter(subfilter: Filter | FilterConfig, parentFilterName?: string | null): Filter | undefined {
    const target = parentFilterName ? this.findSubfilterByName(parentFilterName)?.filter : this;
    if (!target) return undefined;
    const filter = Filter.from(subfilter);
    if (filter.name) target.deleteFilter(filter.name);
    target.subfilters ??= [];
    target.subfilters.push(filter);
    return filter;
  }

  /** The first filter of that name, depth first, with its list and its place there. */
  findSubfilterByName(name: string): Found | null {
    const list = this.subfilters ?? [];
    for (const [index, filter] of list.entries()) {
      const found = filter.name === name ? { filter, list, index } : filter.findSubfilterByName(name);
      if (found) return found;
    }
    return null;
  }

  deleteFilter(name: string): boolean {
    const found = this.findSubfilterByName(name);
    found?.list.splice(found.index, 1);
    return found !== null;
  }

  isEmpty(): boolean {
    return !this.subfilters?.length;
  }

  /** Plain data throughout: subfilters in the same form, a record as its identifier. */
  override getSerializableObject(ignoreClassProperty?: boolean): Record<string, unknown> {
    const value = isRecord(this.value) ? this.value.getPrimaryColumnValue() : this.value;
    const subfilters = this.subfilters?.map((filter) => filter.getSerializableObject(ignoreClassProperty)) ?? null;
    return { ...super.getSerializableObject(ignoreClassProperty), value, subfilters };
  }

  override getCloneConfig(): FilterConfig {
    return { ...this.getCurrentConfig(), subfilters: this.subfilters?.map((filter) => filter.clone()) ?? null };
  }
}
