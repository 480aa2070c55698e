import { ODataItemNotFoundException } from "#core/failures/exceptions";
import { Filter } from "#data/filters/filter";
import type { BaseModel } from "#data/models/baseModel";
import { isRecord } from "#data/models/converters";
import { answer } from "#toolkit/answer";
import { options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import { classNameOf } from "#toolkit/classes/registry";
import { BaseRule, type RuleAnswers, RuleExecutorBase } from "./baseRule";
import { columnAt, isNone, plainValue, readLookup } from "./columns";
import { changeField } from "./page";
import type { ChangeOptions } from "./rulesManager";
import { type BusinessRuleEvent, BusinessRuleEvents, RuleTypes } from "./vocabulary";

/** Two lookups, such as country and city. `connectedBy` is the column by which the city's record refers to its country. */
export interface Connection {
  parent: string;
  child: string;
  /** The parent's name unless given. */
  connectedBy?: string;
}

interface Neighbour {
  column: string;
  connectedBy: string;
}

interface Neighbours {
  parents: Neighbour[];
  children: Neighbour[];
}

const none: Neighbours = { parents: [], children: [] };

/** Lookups narrow each other: a country leaves its cities to choose from, and a city brings its country. */
@published("Quovane.MutualFiltrationRule")
export class MutualFiltrationRule extends options(BaseRule, {
  ruleType: RuleTypes.MutualFiltration,
  events: [BusinessRuleEvents.Load, BusinessRuleEvents.ValueChanged],
  connections: null as Connection[] | null,
}) {
  override executorType = "Quovane.MutualFiltrationRuleExecutor";
  /** The neighbours of each column that a connection names. */
  groupedConnectionColumns: Map<string, Neighbours> | null = null;

  protected updateConnections(connections: Connection[] | null): void {
    const graph = new Map<string, Neighbours>();
    const at = (column: string) => {
      const known = graph.get(column) ?? { parents: [], children: [] };
      graph.set(column, known);
      return known;
    };
    for (const { parent, child, connectedBy = parent } of connections ?? []) {
      at(parent).children.push({ column: child, connectedBy });
      at(child).parents.push({ column: parent, connectedBy });
    }
    this.groupedConnectionColumns = connections ? graph : null;
  }

  getNeighbours(column: string): Neighbours {
    return this.groupedConnectionColumns?.get(column) ?? none;
  }

  override getRequiredColumns(): string[] {
    return this.triggeredByColumns;
  }
}

/** The column and all that stand above it, nearest first; those without parents are left out. */
function wayUp(rule: MutualFiltrationRule, start: string): string[] {
  const way: string[] = [];
  const visit = (column: string) => {
    const { parents } = rule.getNeighbours(column);
    if (parents.length === 0 || way.includes(column)) return;
    way.push(column);
    for (const parent of parents) visit(parent.column);
  };
  visit(start);
  return way;
}

/** The filter of a connection in the child's field. */
function filterName(record: BaseModel, rule: MutualFiltrationRule, parent: string, child: string, connectedBy: string) {
  const models = [parent, child].map((column) => columnAt(record, column)?.modelName);
  return [classNameOf(rule), ...models, connectedBy, rule.id].join("");
}

@published("Quovane.MutualFiltrationRuleExecutor")
export class MutualFiltrationRuleExecutor extends RuleExecutorBase {
  declare private record: BaseModel;
  declare private rule: MutualFiltrationRule;
  /** Loading a record sets the filters that fit it, and changes none of its values. */
  private isLoading = false;

  override execute(
    record: BaseModel,
    rule: MutualFiltrationRule,
    checkColumnName: string | null | undefined,
    _data: object,
    answers: RuleAnswers,
    event: BusinessRuleEvent,
  ) {
    Object.assign(this, { record, rule, isLoading: event === BusinessRuleEvents.Load });
    answer(answers, () => {
      const firstFilled = () => rule.triggeredByColumns.find((column) => !isNone(record.get(column)));
      const start = checkColumnName || (event === BusinessRuleEvents.ValueChanged ? null : firstFilled());
      if (!start) return [];
      this.filterChildren(start);
      const way = wayUp(rule, start);
      return way.length === 0 ? [] : this.filterByParents(way);
    });
  }

  /** Two lookups may be each other's parents, such as an account and its main contact: the way down ends there. */
  private filterChildren(parent: string, above: readonly string[] = []): void {
    const way = [...above, parent];
    for (const { column, connectedBy } of this.rule.getNeighbours(parent).children) {
      if (way.includes(column)) continue;
      this.filter(parent, column, connectedBy, this.record.get(parent));
      this.setValue(column, null);
      this.filterChildren(column, way);
    }
  }

  private async filterByParents(way: readonly string[]): Promise<[]> {
    const { record, rule } = this;
    for (const column of way) {
      const { parents } = rule.getNeighbours(column);
      const chosen = () =>
        [column, ...parents.map((parent) => parent.column)].map((name) => plainValue(record.get(name)));
      const before = chosen();
      if (isNone(before[0])) break;
      const parentValue = await this.readParents(column, parents);
      // What somebody has chosen meanwhile gets a run of its own.
      if (chosen().some((value, place) => value !== before[place])) break;
      for (const { column: parent, connectedBy } of parents) {
        const value = parentValue(connectedBy);
        this.filter(parent, column, connectedBy, value === undefined ? record.get(parent) : value);
        if (value !== undefined) this.changeParent(parent, column, isNone(value) ? null : value);
      }
    }
    return [];
  }

  /**
   * Answers what the record of a lookup refers to, by column. Where that record can't be read, it is what the lookup holds
   * of it. Undefined: nobody knows, and what was chosen stays.
   */
  private async readParents(column: string, parents: readonly Neighbour[]): Promise<(connectedBy: string) => unknown> {
    const columns = parents.map(({ connectedBy }) => connectedBy);
    const read = await readLookup(this.record, column, columns).catch((error) => {
      if (!(error instanceof ODataItemNotFoundException)) throw error;
    });
    if (read) return (name) => read.get(name);
    const held = this.record.get(column);
    return (name) => (isRecord(held) ? (held.get(name) ?? undefined) : undefined);
  }

  /** What else belongs to the parent is offered by its new value, too. */
  private changeParent(parent: string, cause: string, value: unknown): void {
    if (this.isLoading) return;
    this.setValue(parent, value);
    for (const { column, connectedBy } of this.rule.getNeighbours(parent).children) {
      if (column !== cause) this.filter(parent, column, connectedBy, value);
    }
  }

  private filter(parent: string, child: string, connectedBy: string, value: unknown): void {
    const name = filterName(this.record, this.rule, parent, child, connectedBy);
    const addFilter = () => Filter.create({ property: connectedBy, value: plainValue(value), name });
    changeField(this.record, child, isNone(value) ? { removeFilter: name } : { addFilter: addFilter() });
  }

  private setValue(column: string, value: unknown): void {
    const options: ChangeOptions = { stopSubsequentInvocationsOfThisRule: true };
    if (!this.isLoading) this.record.set(column, value, options);
  }

  override destroy(rule: MutualFiltrationRule, record: BaseModel | null): void {
    if (!record) return;
    for (const { parent, child, connectedBy = parent } of rule.connections ?? []) {
      changeField(record, child, { removeFilter: filterName(record, rule, parent, child, connectedBy) });
    }
  }
}
