import { InvalidParameterException, NotImplementedException } from "#core/failures/exceptions";
import { stringUtils } from "#core/texts/stringUtils";
import { evaluateMacrosValue } from "#core/values/macros";
import {
  type ColumnType,
  ComparisonTypes,
  FilterFunctions,
  FilterLogicalOperations,
  FilterOperations,
  FilterTypes,
} from "#core/vocabulary/enums";
import type { Filter } from "#data/filters/filter";
import type { BaseModelClass } from "#data/models/baseModel";
import { modelUtils } from "#data/models/modelUtils";
import { classOf } from "#database/sql/models";
import { writePlain, writeText, writeValue } from "./literals";
import { columnsOfLookup, joinNames, stepsOf } from "./paths";

/** How the records that refer to another are called within the condition on them. */
const variable = "x";

/** The records that a condition is about, and what stands before the names of their columns. */
interface Scope {
  readonly model: BaseModelClass;
  readonly prefix: string;
}

/** The text of a filter, or an empty one where it asks for nothing. */
export function writeFilter(filter: Filter | null | undefined, model: BaseModelClass): string {
  return filter ? write(filter, { model, prefix: "" }) : "";
}

function write(filter: Filter, outer: Scope): string {
  const model = filter.modelName ? classOf(filter.modelName) : outer.model;
  if (filter.operation === FilterOperations.Any) {
    const exists = writeExists(filter, model, outer.prefix);
    return filter.isNot ? `not(${exists})` : exists;
  }
  const text = writeCondition(filter, { ...outer, model });
  if (!filter.isNot || !text) return text;
  return isGroup(filter) ? `not${text}` : `not(${text})`;
}

/** Some record refers to this one and meets the condition, if there is any. */
function writeExists(filter: Filter, model: BaseModelClass, prefix: string): string {
  if (filter.masterColumnName) {
    throw NotImplementedException.create({ message: "Custom master column not supported for 'exists' filters" });
  }
  const scope = { model, prefix: `${variable}/` };
  const hasCondition = isGroup(filter) || filter.property;
  const condition = hasCondition && writeCondition(filter, scope);
  const set = `${prefix}${model.getName()}CollectionBy${filter.assocProperty}`;
  return `${set}/any(${variable}: ${condition || `${scope.prefix}${model.PrimaryColumnName ?? "Id"} ne null`})`;
}

const lists = {
  [FilterFunctions.In]: [ComparisonTypes.Equal, FilterLogicalOperations.Or],
  [FilterFunctions.NotIn]: [ComparisonTypes.NotEqual, FilterLogicalOperations.And],
} as const;

const listOf = ({ funcType }: Filter) =>
  funcType === FilterFunctions.In || funcType === FilterFunctions.NotIn ? lists[funcType] : undefined;

const isGroup = (filter: Filter) => filter.type === FilterTypes.Group || listOf(filter) !== undefined;

/** The condition itself, neither negated nor about other records. */
function writeCondition(filter: Filter, scope: Scope): string {
  if (filter.type === FilterTypes.Group) {
    const parts = (filter.subfilters ?? []).map((subfilter) => write(subfilter, scope));
    return join(parts, filter.logicalOperation);
  }
  const { text, type } = readProperty(filter.property ?? "", scope);
  const value = comparedValue(filter);
  const list = listOf(filter);
  if (list) {
    const values = Array.isArray(value) ? value : value === undefined ? [] : [value];
    return join(
      values.map((each) => `${text} ${list[0]} ${writeValue(each, type)}`),
      list[1],
    );
  }
  if (!filter.funcType) return compare(text, filter, value, writeValue(value, type));
  const first = Array.isArray(value) ? value[0] : value;
  const call = textFunctions[filter.funcType]?.(text, (part) => writeText(part, type), first ?? "");
  if (call) return call;
  const name = known(FilterFunctions, filter.funcType);
  return compare(`${name}(${text})`, filter, first, writePlain(first));
}

function join(parts: readonly string[], logicalOperation: string): string {
  const texts = parts.filter(Boolean);
  const operation = known(FilterLogicalOperations, logicalOperation.toLowerCase());
  return texts.length > 0 ? `(${texts.join(` ${operation} `)})` : "";
}

/** Without a value there is nothing to compare with. */
function compare(operand: string, { compareType }: Filter, value: unknown, literal: string): string {
  return value === undefined ? operand : `${operand} ${known(ComparisonTypes, compareType)} ${literal}`;
}

/** Filters also come from the server and from stored settings: what is no word of the language doesn't get into the text. */
function known(words: Readonly<Record<string, string>>, word: string): string {
  if (!Object.values(words).includes(word)) throw InvalidParameterException.create({ parameter: word });
  return word;
}

type TextFunction = (property: string, write: (text: unknown) => string, value: unknown) => string;

const contains: TextFunction = (property, write, value) => `substringof(${write(value)},${property})`;

const textFunctions: Partial<Record<string, TextFunction>> = {
  [FilterFunctions.SubStringOf]: contains,
  [FilterFunctions.Like]: contains,
  [FilterFunctions.EndsWith]: (property, write, value) => `endswith(${property},${write(value)})`,
  /** The first letter may have either case. */
  [FilterFunctions.StartsWith]: (property, write, value) => {
    const text = String(value);
    const starts = [stringUtils.uncapitalize(text), stringUtils.capitalize(text)];
    return `(${starts.map((start) => `startswith(${property},${write(start)})`).join(" or ")})`;
  },
};

/** A lookup is compared by the identifier of its record. */
function readProperty(path: string, { model, prefix }: Scope): { text: string; type?: ColumnType | undefined } {
  const steps = stepsOf(model, path);
  const column = steps.at(-1)?.column;
  const text = prefix + joinNames(steps);
  const isLookup = column && modelUtils.isLookupColumn(column);
  return { text: isLookup ? `${text}/${columnsOfLookup(column).key}` : text, type: column?.columnType };
}

function comparedValue({ funcType, funcArgs, value, valueIsMacros, macrosParams }: Filter): unknown {
  if (funcType && funcArgs) return funcArgs;
  return valueIsMacros ? (evaluateMacrosValue(value, macrosParams) ?? null) : value;
}
