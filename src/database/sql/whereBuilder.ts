/*
 * Writes a tree of filters as the WHERE clause of a SQLite statement. Groups call back into the
 * same method for their members and join what comes out; a simple filter becomes a comparison, a
 * function such as LIKE or IN, or an EXISTS over a detail model. Column names come from the alias
 * manager, which is shared with the surrounding statement when one is given, and values become
 * literals through sqlValues. An empty text stands for no condition, so parts that don't apply
 * vanish instead of leaving broken SQL. Queries inside a condition go through SelectBuilder, which
 * builds its own conditions here.
 */
import { InvalidParameterException, SqlProxyException } from "#core/failures/exceptions";
import { stringUtils } from "#core/texts/stringUtils";
import { text } from "#core/texts/texts";
import { evaluateMacrosValue } from "#core/values/macros";
import {
  byColumnType,
  type ColumnType,
  ColumnTypes,
  type ComparisonType,
  ComparisonTypes,
  type FilterFunction,
  FilterFunctions,
  FilterOperations,
  FilterTypes,
  valueNamed,
} from "#core/vocabulary/enums";
import { Filter } from "#data/filters/filter";
import type { BaseModelClass } from "#data/models/baseModel";
import { isRecord } from "#data/models/converters";
import { modelUtils } from "#data/models/modelUtils";
import { QueryConfig } from "#data/queries/queryConfig";
import { Base } from "#toolkit/classes/base";
import { published } from "#toolkit/classes/publish";
import { find } from "#toolkit/classes/registry";
import { isPlainObject } from "#toolkit/objects";
import { AliasManager } from "./aliasManager";
import { sqlValues } from "./literals";
import { localModifier } from "./localTime";
import { classOf } from "./models";
import { beginningOf, needsGlob, writeGlob } from "./patterns";
import type { SelectBuilder } from "./selectBuilder";

export interface WhereConfig {
  filter?: Filter | null;
  /** The model of the statement; else the one that the filter names. */
  model?: BaseModelClass | null;
  aliasManager?: AliasManager | null;
}

/** Values of an "in" condition that a query gives, in place of a list. */
interface Subquery {
  modelName: string;
  queryConfig: QueryConfig;
  top?: number;
  filters?: Filter | null;
}

interface FunctionConfig {
  funcType: FilterFunction;
  columnAlias: string;
  columnValue: unknown;
  columnType: ColumnType | null | undefined;
}

/** Queries inside of conditions are built where all queries are, which builds its conditions here. */
const selectBuilder = () => find<typeof SelectBuilder>("Quovane.Sql.SelectBuilder") as typeof SelectBuilder;

const operators: Record<ComparisonType, string> = {
  [ComparisonTypes.Equal]: "=",
  [ComparisonTypes.LessOrEqual]: "<=",
  [ComparisonTypes.NotEqual]: "!=",
  [ComparisonTypes.Greater]: ">",
  [ComparisonTypes.GreaterOrEqual]: ">=",
  [ComparisonTypes.Less]: "<",
};
const nullOperators: Partial<typeof operators> = {
  [ComparisonTypes.Equal]: "IS",
  [ComparisonTypes.NotEqual]: "IS NOT",
};

const logicalOperators = { and: "AND", or: "OR" };

/** Filters also come from the server and from stored settings: what no table has doesn't get into a statement. */
function operatorOf(table: Record<string, string>, name: unknown): string {
  const operator = valueNamed(table, name);
  if (!operator) throw InvalidParameterException.create({ parameter: String(name) });
  return operator;
}

/** Stored forms that have to be read before they can be compared. */
const wrappers = byColumnType<(expression: string) => string>({
  ...{ string: null, number: null, bool: null, lookup: null, guid: null, image: null, binary: null },
  decimal: (expression) => `CAST(${expression} as REAL)`,
  date: (expression) => `date(${expression})`,
  datetime: (expression) => `datetime(${expression})`,
  time: (expression) => `time(${expression})`,
});

/** A column of the surrounding statement, as against a value: only this module makes one. */
class OuterColumn {
  constructor(readonly expr: string) {}
}

/** Turns a tree of filters into the condition of a statement. */
@published("Quovane.Sql.WhereBuilder")
export class WhereBuilder extends Base {
  model!: BaseModelClass;
  filter: Filter | null = null;
  aliasManager!: AliasManager;

  override construct(): void {}

  /** Answers "WHERE" and the condition, or an empty text when nothing is asked for. */
  static build(config: WhereConfig): string {
    return config.filter ? this.create().build(config) : "";
  }

  /** The condition of one function over a column's expression. */
  static buildFilterByType({ funcType, columnAlias, columnValue, columnType }: FunctionConfig): string {
    // Runs on a builder without model or alias manager, so getFilterFunction and what it calls
    // must get by with their arguments.
    return this.create().getFilterFunction(funcType, columnAlias, columnValue, columnType);
  }

  build({ filter, model, aliasManager }: WhereConfig): string {
    if (!filter) return "";
    this.filter = filter;
    this.model = model ?? classOf(filter.modelName);
    // A statement that has registered aliases must pass its manager: a fresh one would not know
    // them, and joins added to it would be lost with it.
    this.aliasManager = aliasManager ?? AliasManager.of(this.model);
    const condition = this.encodeFilterToSql(filter);
    return condition ? `WHERE ${condition}` : "";
  }

  encodeFilterToSql(filter: Filter): string {
    // Comes before isNot is looked at: a disabled filter that is negated vanishes as well, and
    // doesn't turn into an empty NOT().
    if (filter.disableForLocalData) return "";
    return filter.type === FilterTypes.Group
      ? this.encodeGroupFilterToSql(filter)
      : this.encodeSimpleFilterToSql(filter);
  }

  encodeGroupFilterToSql(filter: Filter): string {
    const conditions = (filter.subfilters ?? []).map((subfilter) => this.encodeFilterToSql(subfilter)).filter(Boolean);
    if (conditions.length === 0) return "";
    // Looked up even when one condition is left and no operator is written, so an unknown name
    // fails there too.
    const operator = operatorOf(logicalOperators, filter.logicalOperation.toLowerCase());
    const condition = `(${conditions.join(` ${operator} `)})`;
    return filter.isNot ? `NOT${condition}` : condition;
  }

  encodeSimpleFilterToSql(filter: Filter): string {
    const condition = this.isExistsFilter(filter)
      ? this.encodeExistsFilterToSql(filter)
      : this.encodeComparison(filter);
    return filter.isNot ? `NOT(${condition})` : condition;
  }

  isExistsFilter(filter: Filter): boolean {
    return filter.operation === FilterOperations.Any;
  }

  private encodeComparison(filter: Filter): string {
    const property = filter.property ?? "";
    const { expr } = this.aliasManager.addColumn(property, false);
    // Has to come before the value is evaluated: this one is a column's expression, and as a
    // literal it would no longer refer to the outer row.
    if (filter.value instanceof OuterColumn) return `${expr} = ${filter.value.expr}`;
    const value = this.evaluateFilterValue(filter);
    const type = this.getColumnType(property);
    if (filter.funcType) return this.getFilterFunction(filter.funcType, expr, filter.funcArgs ?? value, type);
    const column = this.encodeColumnExpression(expr, type);
    if (value === undefined) return column;
    // "= NULL" is true for no row in SQL, so equality becomes IS and inequality IS NOT. Other
    // comparisons keep their sign: Age > NULL is valid and matches nothing.
    const operator = (value === null && nullOperators[filter.compareType]) || operatorOf(operators, filter.compareType);
    return `${column} ${operator} ${this.encodeParam(value, type)}`;
  }

  /** Undefined for a filter that compares nothing. A record stands for its identifier. */
  evaluateFilterValue(filter: Filter): unknown {
    // A macro without a result becomes null, since undefined would turn the comparison into a
    // truth test of the column.
    const value = filter.valueIsMacros
      ? (evaluateMacrosValue(filter.value, filter.macrosParams) ?? null)
      : filter.value;
    return isRecord(value) ? (value.getPrimaryColumnValue() ?? null) : value;
  }

  getColumnType(property: string): ColumnType | undefined {
    return modelUtils.getColumnConfig(this.model, property).column?.columnType;
  }

  encodeColumnExpression(expression: string | number, type: ColumnType | null | undefined): string {
    return wrappers.get(type)?.(String(expression)) ?? String(expression);
  }

  encodeParam(value: unknown, type: ColumnType | null | undefined, withoutQuotes = false): string {
    const literal = sqlValues.convert({ value, type, encloseWithQuotes: !withoutQuotes });
    // The value is wrapped like its column, so that both sides have one form: a decimal 10 gives
    // CAST(10 as REAL). Null stays a bare NULL, as IS and IS NOT are written with it.
    return value === null || value === undefined ? String(literal) : this.encodeColumnExpression(literal, type);
  }

  getFilterFunction(
    funcType: FilterFunction,
    column: string,
    args: unknown,
    type: ColumnType | null | undefined,
  ): string {
    const value = Array.isArray(args) ? args[0] : args;
    switch (funcType) {
      case FilterFunctions.Like:
        return this.buildLikeClause(column, value, "", "");
      case FilterFunctions.SubStringOf:
        return this.buildLikeClause(column, value, "%", "%");
      case FilterFunctions.EndsWith:
        return this.buildLikeClause(column, value, "%", "");
      case FilterFunctions.StartsWith:
        return this.encodeStartWithFunctionParts(column, value);
      case FilterFunctions.Year:
        return this.buildDateClause(column, "Y", value, type);
      case FilterFunctions.Month:
        return this.buildDateClause(column, "m", value, type);
      case FilterFunctions.Day:
        return this.buildDateClause(column, "d", value, type);
      case FilterFunctions.In:
        return this.buildIncludeClause(column, args, type, "IN");
      case FilterFunctions.NotIn:
        return this.buildIncludeClause(column, args, type, "NOT IN");
      default:
        throw SqlProxyException.create({
          message: text("Sys.Exception.SqlProxyException.FunctionNotSupported", funcType),
        });
    }
  }

  /** "%" and "_" in the value stand for any characters: with "%" users search anywhere in a text. */
  buildLikeClause(column: string, value: unknown, before: string, after: string): string {
    const pattern = `${before}${value ?? ""}${after}`;
    // GLOB heeds case and has wildcards of its own, so the pattern is rewritten for it first;
    // quotes are doubled last, in the finished text.
    return needsGlob(pattern)
      ? `${column} GLOB '${this.encodeText(writeGlob(pattern))}'`
      : `${column} LIKE '${this.encodeText(pattern)}'`;
  }

  private encodeText(value: unknown): string {
    return String(sqlValues.convert({ value: value ?? "", type: ColumnTypes.string, encloseWithQuotes: false }));
  }

  /** A range can use the column's index, which a pattern can't. It covers what comes before the second letter. */
  encodeStartWithFunctionParts(column: string, value: unknown): string {
    const start = String(value ?? "");
    // True for every text, the empty one too, but not for NULL.
    if (start === "") return `${column} >= ''`;
    const beginning = beginningOf(start);
    // Plain comparison heeds case, so there is one range for each form of the first letter: "o'"
    // gives 'o''' up to 'o(' and 'O''' up to 'O('.
    const ranges = [stringUtils.uncapitalize(beginning), stringUtils.capitalize(beginning)].map((from) => {
      const to = this.encodeLikeSecondParameter(from);
      return `(${column} >= '${this.encodeText(from)}' AND ${column} < '${this.encodeText(to)}')`;
    });
    const range = `(${ranges.join(" OR ")})`;
    // The range alone is enough when it was built from the whole text; otherwise the pattern below
    // checks the rest, after the range has narrowed the rows.
    if (beginning === start) return range;
    // Here "%" and "_" are meant literally, unlike in buildLikeClause. LIKE would read them as
    // wildcards, so such a text goes to GLOB, to which they are ordinary characters.
    const isPlain = !needsGlob(start) && !/[%_]/.test(start);
    const pattern = isPlain
      ? `LIKE '${this.encodeText(start)}%'`
      : `GLOB '${this.encodeText(writeGlob(start, false))}*'`;
    return `(${range} AND ${column} ${pattern})`;
  }

  /** The first text behind all those that begin like this one. */
  encodeLikeSecondParameter(value: string): string {
    const characters = [...value];
    const last = characters.pop()?.codePointAt(0) ?? 0;
    // "&" is 38, so its range ends before 39, the quote. After 0xd7ff come the surrogates, which
    // are no characters by themselves, so the step goes to 0xe000; 0x10ffff is the highest code
    // point, and fromCodePoint throws beyond it.
    return characters.join("") + String.fromCodePoint(last === 0xd7ff ? 0xe000 : Math.min(last + 1, 0x10ffff));
  }

  /** The day of a date-time is the user's, whatever day it is in UTC. */
  buildDateClause(column: string, part: "Y" | "m" | "d", value: unknown, type?: ColumnType | null): string {
    const moment = type === ColumnTypes.datetime ? `${column}, ${localModifier(column)}` : column;
    return `strftime('%${part}', ${moment}) = '${this.encodeText(this.encodeDateValue(part, value))}'`;
  }

  encodeDateValue(part: "Y" | "m" | "d", value: unknown): string {
    // strftime gives months and days two digits: 5 has to become '05' to be equal.
    return part === "Y" ? String(value) : String(value).padStart(2, "0");
  }

  /** Missing values are left out: with one of them in its list, "not in" is true for no row. */
  buildIncludeClause(column: string, args: unknown, type: ColumnType | null | undefined, operator: string): string {
    const values = Array.isArray(args) ? args : args === undefined ? [] : [args];
    // The first entry decides: if it describes a query, that query makes up the whole list.
    // Otherwise [1, null, 2] gives (1,2), and nothing left gives (), which SQLite accepts: IN ()
    // holds for no row, NOT IN () for every row.
    const list = isSubquery(values[0])
      ? this.encodeIncludeSubqueryFilterToSql(values[0])
      : values
          .map((value) => sqlValues.convert(value, type))
          .filter((literal) => literal !== sqlValues.nullValue)
          .join(",");
    return `${column} ${operator} (${list})`;
  }

  encodeIncludeSubqueryFilterToSql({ modelName, queryConfig, top, filters }: Subquery): string {
    // No alias manager is handed over: this query stands alone, unlike the one of an EXISTS.
    return selectBuilder().build({ model: classOf(modelName), queryConfig, top, filter: filters });
  }

  /** Some record of the detail model points to the row and meets the filter's own condition. */
  encodeExistsFilterToSql(filter: Filter): string {
    const detail = classOf(filter.modelName);
    // Named in the outer statement's terms before the inner one is begun. Without a master column
    // the details point to the primary column.
    const master = this.aliasManager.addColumn(filter.masterColumnName || (this.model.PrimaryColumnName ?? ""));
    const conditions = [Filter.create({ property: filter.assocProperty, value: new OuterColumn(master.expr) })];
    if (filter.property) {
      const { property, value, compareType, funcType, funcArgs, valueIsMacros, macrosParams } = filter;
      // isNot is not copied: encodeSimpleFilterToSql puts NOT around the whole EXISTS. Negated in
      // here, the filter would ask for some detail that fails the condition, not for the absence
      // of one that meets it.
      conditions.push(Filter.create({ property, value, compareType, funcType, funcArgs, valueIsMacros, macrosParams }));
    }
    // The outer manager lets the inner query pick aliases that are still free: details of Contact
    // inside a query of Contact are read as [Contact1].
    const select = selectBuilder().build({
      model: detail,
      queryConfig: QueryConfig.create({ modelName: detail.getName(), columns: [detail.PrimaryColumnName ?? ""] }),
      filter: Filter.group(conditions),
      aliasManager: this.aliasManager,
    });
    return `EXISTS (${select})`;
  }
}

function isSubquery(value: unknown): value is Subquery {
  return isPlainObject(value) && "modelName" in value && "queryConfig" in value;
}
