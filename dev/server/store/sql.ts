import type { Column, ColumnType } from "./model";
import { type Models, readStepBack } from "./models";
import type { Aggregate, Asker, Comparison, Condition, DatePart, Operand, Path, Query, Referring } from "./query";
import { Refusal } from "./refusal";
import { fold, foldedName, type Stored, toStored } from "./values";

/** A statement with the values that are bound to it. */
export interface Statement {
  readonly sql: string;
  readonly values: Stored[];
}

/** An operand in SQL; what isn't asked for is never made, so that no value is bound in vain. */
interface Term {
  readonly type: ColumnType;
  readonly plain: () => string;
  /** A text without its letter case. */
  readonly folded?: () => string;
}

const quoted = (name: string) => `"${name}"`;

/** Writes one statement. Names come out of the models, and all values are bound: no text of a client gets into the SQL. */
class Writer {
  readonly values: Stored[] = [];
  private count = 0;

  constructor(
    readonly models: Models,
    private readonly asker: Asker,
  ) {}

  bind(value: Stored): string {
    return `?${this.values.push(value)}`;
  }

  /** A model's records, in the place where others are joined to them or looked for. */
  table(model: string): string {
    const { sees } = this.asker;
    return !sees || sees(model) ? quoted(model) : `(SELECT * FROM ${quoted(model)} WHERE 0)`;
  }

  nextAlias(): string {
    return `t${this.count++}`;
  }

  /** Moves a moment to the asker's zone. */
  get zone(): string {
    return `'${Math.trunc(-this.asker.timeZoneOffset) || 0} minutes'`;
  }
}

/** A model's table under its name in the statement. */
interface Place {
  readonly model: string;
  readonly alias: string;
}

/** How rows that refer to others are joined, by the signs before the step to them. */
const joinKinds: Readonly<Record<string, string>> = { "=": "INNER", "<": "RIGHT", "<>": "FULL", "*": "CROSS" };

/** A table in a statement, with those that are joined to it over lookups. */
class Source {
  readonly alias: string;
  private readonly joins = new Map<string, string>();
  private readonly joined: string[] = [];
  /** Whether rows are found with each of those that refer to them. */
  isRepeated = false;

  constructor(
    private readonly writer: Writer,
    readonly model: string,
  ) {
    if (writer.models.get(model).isVirtual) throw new Refusal("unreadable", `"${model}" has no records`);
    this.alias = writer.nextAlias();
  }

  /** What follows FROM; complete once all columns are written. */
  get from(): string {
    return [`${this.writer.table(this.model)} ${this.alias}`, ...this.joined].join(" ");
  }

  column(path: Path): Term {
    const { alias, column } = this.find(path);
    const plain = () => `${alias}.${quoted(column.name)}`;
    return column.type === "string"
      ? { type: column.type, plain, folded: () => `${alias}.${quoted(foldedName(column))}` }
      : { type: column.type, plain };
  }

  /** Joins what lies on the way to a column. The key at the end of a path is the lookup's own value. */
  private find(path: Path): { alias: string; column: Column } {
    const { models } = this.writer;
    const names = path.split(".");
    if (names.at(-1) === "Id" && names.length > 1 && !readStepBack(names.at(-2) ?? "")) names.pop();
    const last = names.pop() ?? "";
    let { model, alias }: Place = this;
    let way = "";
    for (const name of names) {
      way += `${name}.`;
      const target = models.target(model, name);
      alias = this.joins.get(way) ?? this.join(way, { from: { model, alias }, name, target });
      model = target;
    }
    return { alias, column: models.column(model, last) };
  }

  private join(way: string, { from, name, target }: { from: Place; name: string; target: string }): string {
    const { models } = this.writer;
    const alias = this.writer.nextAlias();
    const column = (place: Place, name: string) => `${place.alias}.${quoted(models.column(place.model, name).name)}`;
    const there = { model: target, alias };
    const back = readStepBack(name);
    const condition = back
      ? `${column(there, back.column)} = ${column(from, back.parentColumn ?? "Id")}`
      : `${column(there, "Id")} = ${column(from, name)}`;
    const kind = joinKinds[back?.join ?? ""] ?? "LEFT";
    this.isRepeated ||= back !== undefined;
    this.joins.set(way, alias);
    this.joined.push(`${kind} JOIN ${this.writer.table(target)} ${alias}${kind === "CROSS" ? "" : ` ON ${condition}`}`);
    return alias;
  }

  term(operand: Operand): Term {
    if ("path" in operand) return this.column(operand.path);
    if ("value" in operand) return this.value(operand);
    if ("part" in operand) return this.part(operand.part, this.term(operand.of));
    if ("length" in operand) {
      const { plain } = this.term(operand.length);
      return { type: "number", plain: () => `length(${plain()})` };
    }
    if (!operand.over) return aggregate(operand.aggregate, this.column(operand.of), operand.distinct);
    const { over, of } = operand;
    const rows = new Source(this.writer, over.model);
    const { type, plain } = aggregate(operand.aggregate, rows.column(of), operand.distinct);
    return { type, plain: () => `(${this.referring(over, rows, plain())})` };
  }

  private value({ value, type }: Extract<Operand, { value: unknown }>): Term {
    const { writer } = this;
    const stored = toStored(value, type);
    const plain = () => writer.bind(type === "decimal" && stored !== null ? Number(stored) : stored);
    return typeof stored === "string" ? { type, plain, folded: () => writer.bind(fold(stored)) } : { type, plain };
  }

  private part(part: DatePart, { type, plain }: Term): Term {
    const format = (pattern: string, ...shifts: string[]) => {
      const zone = type === "datetime" ? [this.writer.zone] : [];
      return `strftime('${pattern}', ${[plain(), ...zone, ...shifts].join(", ")})`;
    };
    if (part === "hourMinute") return { type: "string", plain: () => format("%H:%M") };
    return { type: "number", plain: () => parts[part](format) };
  }

  condition(condition: Condition): string {
    if ("all" in condition) return this.joinConditions(condition.all, " AND ", "1");
    if ("any" in condition) return this.joinConditions(condition.any, " OR ", "0");
    if ("not" in condition) return `NOT ${this.condition(condition.not)}`;
    if ("isNull" in condition) return `(${this.term(condition.isNull).plain()} IS NULL)`;
    if ("exists" in condition) {
      const rows = new Source(this.writer, condition.exists.model);
      return `EXISTS (${this.referring(condition.exists, rows, "1")})`;
    }
    const left = this.term(condition.left);
    if ("compare" in condition) return this.compare(left, condition.compare, this.term(condition.right));
    const values = condition.in.map((one) => this.term(one));
    const [first] = values;
    if (!first) return "0";
    // Values of one type are looked up all at once.
    if (values.every(({ type }) => type === first.type)) {
      return `(${this.comparable(left, first)} IN (${values.map((value) => this.comparable(value, left)).join(", ")}))`;
    }
    const found = values.map((value) => this.compare(left, "=", value));
    return joined(found, " OR ");
  }

  private joinConditions(conditions: readonly Condition[], operation: string, none: string): string {
    const written = conditions.map((one) => this.condition(one));
    return written.length > 0 ? joined(written, operation) : none;
  }

  /** The rows of another model that refer to this one's. */
  private referring({ column, parentColumn = "Id", where }: Referring, rows: Source, what: string): string {
    const condition = `${rows.column(column).plain()} = ${this.column(parentColumn).plain()}`;
    const conditions = where ? `${condition} AND ${rows.condition(where)}` : condition;
    return `SELECT ${what} FROM ${rows.from} WHERE ${conditions}`;
  }

  private compare(left: Term, comparison: Comparison, right: Term): string {
    if (comparison in textComparisons) {
      const write = textComparisons[comparison as keyof typeof textComparisons];
      return `(${write(textOf(left), textOf(right))})`;
    }
    return `(${this.comparable(left, right)} ${comparison} ${this.comparable(right, left)})`;
  }

  /** What a term compares by: a moment beside a day counts as its day in the asker's zone. */
  private comparable(term: Term, other: Term): string {
    if (term.type === "datetime" && other.type === "date") return `date(${term.plain()}, ${this.writer.zone})`;
    return term.type === "string" || other.type === "string" ? textOf(term) : ordered(term);
  }
}

/** Joins conditions in groups, since the engine takes a thousand in a row for a nesting that is too deep. */
function joined(conditions: readonly string[], operation: string): string {
  const size = Math.max(50, Math.ceil(conditions.length / 50));
  if (conditions.length <= size) return `(${conditions.join(operation)})`;
  const groups = Array.from({ length: Math.ceil(conditions.length / size) }, (_, index) =>
    joined(conditions.slice(index * size, (index + 1) * size), operation),
  );
  return `(${groups.join(operation)})`;
}

const number = (text: string) => `CAST(${text} AS INTEGER)`;
type Format = (pattern: string, ...shifts: string[]) => string;

const parts: Record<Exclude<DatePart, "hourMinute">, (format: Format) => string> = {
  year: (format) => number(format("%Y")),
  month: (format) => number(format("%m")),
  day: (format) => number(format("%d")),
  hour: (format) => number(format("%H")),
  weekday: (format) => `(${number(format("%w"))} + 1)`,
  // The week belongs to the year in which its Thursday lies.
  week: (format) => `((${number(format("%j", "'-3 days'", "'weekday 4'"))} - 1) / 7 + 1)`,
};

const textComparisons = {
  startsWith: (text: string, part: string) => `substr(${text}, 1, length(${part})) = ${part}`,
  contains: (text: string, part: string) => `instr(${text}, ${part}) > 0`,
  endsWith: (text: string, part: string) => `substr(${text}, length(${text}) - length(${part}) + 1) = ${part}`,
} satisfies Partial<Record<Comparison, unknown>>;

const textOf = ({ plain, folded }: Term) => folded?.() ?? `CAST(${plain()} AS TEXT)`;

/** A term as it is sorted and compared: texts without letter case, decimals by their number. */
function ordered({ type, plain, folded }: Term): string {
  if (type === "string" && folded) return folded();
  return type === "decimal" ? `CAST(${plain()} AS REAL)` : plain();
}

function aggregate(kind: Aggregate, term: Term, distinct = false): Term {
  const what = (text: string) => (distinct ? `DISTINCT ${text}` : text);
  if (kind === "count") return { type: "number", plain: () => `count(${what(ordered(term))})` };
  if (kind === "min" || kind === "max") {
    const type = term.type === "decimal" ? "number" : term.type;
    return { type, plain: () => `${kind}(${type === "string" ? `${term.plain()} COLLATE NOCASE` : ordered(term)})` };
  }
  // The engine adds decimals as binary fractions; what these leave over at the end is cut.
  return { type: "number", plain: () => `round(${kind}(${what(ordered(term))}), 8)` };
}

const isAggregate = (operand: Operand) => "aggregate" in operand && !operand.over;

interface Select extends Statement {
  readonly types: ColumnType[];
  /** Whether each record stands in one row at most, and alone. */
  readonly isEachOnce: boolean;
}

/** A statement whose rows have the query's columns in their order. Beside aggregates, the other columns make the groups. */
export function selectSql(models: Models, query: Query, asker: Asker): Select {
  const writer = new Writer(models, asker);
  const source = new Source(writer, query.model);
  const operands = Object.values(query.columns);
  if (operands.length === 0) throw new Refusal("unreadable", "No column is asked for");
  const terms = operands.map((operand) => source.term(operand));
  const columns = terms.map(({ plain }) => plain());
  const where = query.where ? ` WHERE ${source.condition(query.where)}` : "";
  const isGrouped = operands.some(isAggregate);
  const groups = isGrouped ? operands.flatMap((operand, index) => (isAggregate(operand) ? [] : [index + 1])) : [];
  const order = (query.order ?? []).map(({ by, descending }) => {
    const term = source.term("path" in by ? { path: displayPath(models, query.model, by.path) } : by);
    return `${ordered(term)}${descending ? " DESC" : ""}`;
  });
  // Pages are stable: what stands behind the order asked for decides between equal rows.
  if (isGrouped || query.distinct) order.push(...columns.map((_, index) => String(index + 1)));
  else order.push(`${source.alias}."Id"`);
  const sql = [
    `SELECT ${query.distinct ? "DISTINCT " : ""}${columns.join(", ")} FROM ${source.from}${where}`,
    groups.length > 0 ? `GROUP BY ${groups.join(", ")}` : "",
    `ORDER BY ${order.join(", ")}`,
    `LIMIT ${writer.bind(query.take ?? -1)} OFFSET ${writer.bind(query.skip ?? 0)}`,
  ];
  const isEachOnce = !isGrouped && !query.distinct && !source.isRepeated;
  return { sql: sql.join(" "), values: writer.values, types: terms.map(({ type }) => type), isEachOnce };
}

/** A lookup is sorted by what it shows. */
function displayPath(models: Models, model: string, path: Path): Path {
  const { type, referenceSchemaName } = models.columnAt(model, path);
  const display = type === "lookup" && referenceSchemaName && models.get(referenceSchemaName).primaryDisplayColumnName;
  return display ? `${path}.${display}` : path;
}

export function countSql(models: Models, { model, where }: Pick<Query, "model" | "where">, asker: Asker): Statement {
  const writer = new Writer(models, asker);
  const source = new Source(writer, model);
  const condition = where ? ` WHERE ${source.condition(where)}` : "";
  return { sql: `SELECT count(*) FROM ${source.from}${condition}`, values: writer.values };
}

/** The condition for a statement that writes, and the values with which its own begin. */
export function writeSql(models: Models, model: string, where: Condition, asker: Asker): Statement {
  const writer = new Writer(models, asker);
  const source = new Source(writer, model);
  const condition = source.condition(where);
  return { sql: `"Id" IN (SELECT ${source.alias}."Id" FROM ${source.from} WHERE ${condition})`, values: writer.values };
}
