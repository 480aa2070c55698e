/*
 * Turns the text of an OData filter into the condition tree that the store queries by. The text is
 * first cut into a flat list of tokens; a recursive reader then walks the list with one shared
 * place, going from "or" down to "and" and on to single comparisons, so "and" binds tighter. Each
 * reading method leaves the place just behind what it has read, so the order of calls is the
 * grammar. Paths are resolved against the models on the way, and the type found there decides how
 * the literal behind the comparison is read.
 */
import type { ColumnType, Value } from "../../store/model";
import type { Models } from "../../store/models";
import type { Asker, Comparison, Condition, DatePart, Operand } from "../../store/query";
import { emptyId } from "../../store/values";
import { memberOf } from "./entity";
import { readDateLiteral, unreadable } from "./values";

const comparisons: Readonly<Record<string, Comparison>> = { eq: "=", ne: "<>", gt: ">", ge: ">=", lt: "<", le: "<=" };
const textFunctions: Readonly<Record<string, Comparison>> = {
  substringof: "contains",
  startswith: "startsWith",
  endswith: "endsWith",
};
/**
 * Typed as plain strings so that `includes` accepts whatever word was read, while `satisfies`
 * still checks the entries against DatePart.
 */
const dateParts: readonly string[] = ["year", "month", "day"] satisfies DatePart[];

/** Words and paths, numbers, texts with doubled quotes, identifiers, dates, and what stands between them. */
const token = /\s*(?:(guid|datetime)?'((?:[^']|'')*)'|(-?\d+(?:\.\d+)?(?![\w.]))|([A-Za-z_][\w/]*)|([(),:]))/y;

/**
 * Quotes and prefixes are gone from `text`; only `kind` tells a quoted 'or' from the operator. The
 * kind "end" is never in the list, `next` makes it up behind the last token.
 */
interface Token {
  readonly kind: "text" | "guid" | "datetime" | "number" | "word" | "sign" | "end";
  readonly text: string;
}

/**
 * "Age ge 35" becomes the word "Age", the word "ge" and the number "35".
 */
function split(filter: string): Token[] {
  const tokens: Token[] = [];
  // The pattern is shared and sticky: after an earlier filter it still stands at that text's end.
  token.lastIndex = 0;
  // Blanks are matched only in front of a token, so trailing ones would otherwise count as
  // unreadable.
  const end = filter.trimEnd().length;
  while (token.lastIndex < end) {
    // Kept for the message, because a failed match sets `lastIndex` back to 0.
    const start = token.lastIndex;
    const found = token.exec(filter);
    if (!found) throw unreadable(`The filter can't be read from "${filter.slice(start, start + 40)}" on`);
    const [, prefix, text, number, word, sign] = found;
    // Compared with undefined, since an empty text '' is a token too. 'Ann O''Neil' becomes Ann
    // O'Neil.
    if (text !== undefined) tokens.push({ kind: (prefix as "guid") ?? "text", text: text.replaceAll("''", "'") });
    else if (number !== undefined) tokens.push({ kind: "number", text: number });
    else tokens.push(word ? { kind: "word", text: word } : { kind: "sign", text: sign ?? "" });
  }
  return tokens;
}

/** Reads the text of a filter over a model's records. What can't be read is refused: a filter is never left out. */
export function readFilter(filter: string, model: string, models: Models, asker: Asker): Condition {
  const reader = new FilterReader(split(filter), models, asker);
  const condition = reader.either(model);
  // Without this, "Name eq 'a') or (1 eq 1" would pass as its first comparison alone, as reading
  // stops at the stray parenthesis.
  reader.expect("end", "");
  return condition;
}

/** The column to which a path leads: "Account/Name", or "AccountId" for the value of the lookup itself. */
export function readPath(path: string, model: string, models: Models): { path: string; type: ColumnType } {
  // From Contact, "Account/Owner/Name" walks over Account and Owner to the model that has Name,
  // and gives the path "Account.Owner.Name".
  const names = path.split("/");
  const last = names.pop() ?? "";
  const { column } = memberOf(
    models,
    names.reduce((from, name) => models.target(from, name), model),
    last,
  );
  return { path: [...names, column.name].join("."), type: column.type };
}

class FilterReader {
  /**
   * Index of the next token. It only moves forward: there is no backtracking, so a method must be
   * sure before it takes a token.
   */
  private place = 0;

  constructor(
    private readonly tokens: readonly Token[],
    private readonly models: Models,
    private readonly asker: Asker,
  ) {}

  private get next(): Token {
    return this.tokens[this.place] ?? { kind: "end", text: "" };
  }

  /** Passes over a token if it is the next one. */
  private takes(text: string, kind: Token["kind"] = "word"): boolean {
    const isNext = this.next.kind === kind && this.next.text === text;
    if (isNext) this.place++;
    return isNext;
  }

  /**
   * Without `text`, any token of the kind will do.
   */
  expect(kind: Token["kind"], text?: string): string {
    const { next } = this;
    if (next.kind !== kind || (text !== undefined && next.text !== text)) {
      throw unreadable(`The filter has "${next.text}" where ${text || `a ${kind}`} is expected`);
    }
    this.place++;
    return next.text;
  }

  /**
   * `variable` is the prefix that paths must have, such as "x/" within `any`, and empty outside.
   * Alternatives are gathered in one flat list, and a single one is returned without a wrapper.
   */
  either(model: string, variable = ""): Condition {
    const conditions = [this.both(model, variable)];
    while (this.takes("or")) conditions.push(this.both(model, variable));
    return conditions.length > 1 ? { any: conditions } : (conditions[0] as Condition);
  }

  /**
   * Called for each side of an "or": "Age ge 35 and Age lt 41 or IsActive eq true" becomes any of
   * [all of the two ages, IsActive].
   */
  private both(model: string, variable: string): Condition {
    const conditions = [this.one(model, variable)];
    while (this.takes("and")) conditions.push(this.one(model, variable));
    return conditions.length > 1 ? { all: conditions } : (conditions[0] as Condition);
  }

  private one(model: string, variable: string): Condition {
    if (this.takes("not")) {
      if (this.next.text !== "(") throw unreadable('"not" stands before parentheses only');
      // Reads only the group in parentheses, so in "not(a) and b" the "and" is left to `both` and
      // b isn't negated.
      return { not: this.one(model, variable) };
    }
    if (this.takes("(", "sign")) {
      const condition = this.either(model, variable);
      this.expect("sign", ")");
      return condition;
    }
    const word = this.expect("word");
    // The parenthesis is taken only behind a known function name. Otherwise the word goes on to be
    // read as a path.
    const text = Object.hasOwn(textFunctions, word) && this.takes("(", "sign") && textFunctions[word];
    if (text) return this.textCall(text, model, variable);
    // Slashes belong to words, so "ActivityCollectionByContact/any" arrives whole and gives the
    // model "Activity" and its column "Contact".
    const referring = /^(\w+?)CollectionBy(\w+)\/any$/.exec(word.slice(variable.length));
    if (referring && this.takes("(", "sign")) return this.referring(model, referring[1] ?? "", referring[2] ?? "");
    return this.compare(word, model, variable);
  }

  private textCall(compare: Comparison, model: string, variable: string): Condition {
    // Both readers are functions because reading moves the place: they must run in the order in
    // which the arguments are written.
    const value = () => ({ value: this.value("string"), type: "string" }) as const;
    const path = () => ({ path: this.path(this.expect("word"), model, variable).path });
    // A part is asked for before the text in which it is looked for, a beginning or an end behind it.
    const [first, second] = compare === "contains" ? [value, path] : [path, value];
    const one: Operand = first();
    this.expect("sign", ",");
    const other: Operand = second();
    this.expect("sign", ")");
    // The path ends up on the left either way: substringof('call',Title) becomes Title contains
    // 'call'.
    return compare === "contains" ? { left: other, compare, right: one } : { left: one, compare, right: other };
  }

  private referring(model: string, other: string, column: string): Condition {
    // The column has to lead back to the model being filtered. On Contact,
    // "ContactCollectionByAccount" is refused, as Account leads to another model.
    if (this.models.target(other, column) !== model) throw unreadable(`"${column}" of "${other}" leads elsewhere`);
    const variable = this.expect("word");
    this.expect("sign", ":");
    // From here on paths start at the other model and need the new prefix, "x/" for the variable
    // "x".
    const where = this.either(other, `${variable}/`);
    this.expect("sign", ")");
    return { exists: { model: other, column, where } };
  }

  private compare(word: string, model: string, variable: string): Condition {
    const { operand, type } = this.operand(word, model, variable);
    const name = this.expect("word");
    // `hasOwn` keeps inherited names such as "constructor" from being found as comparisons.
    const compare = Object.hasOwn(comparisons, name) ? comparisons[name] : undefined;
    if (!compare) throw unreadable(`"${name}" is no comparison`);
    const value = this.value(type);
    // Answers write an empty lookup as `emptyId`, so a client that sends it back means the same as
    // null.
    const isEmpty = value === null || (value === emptyId && type === "lookup");
    if (!isEmpty) return { left: operand, compare, right: { value, type: type === "lookup" ? "guid" : type } };
    if (compare === "=") return { isNull: operand };
    if (compare === "<>") return { not: { isNull: operand } };
    throw unreadable("Nothing is greater or less than an empty value");
  }

  private operand(word: string, model: string, variable: string): { operand: Operand; type: ColumnType } {
    const isPart = dateParts.includes(word);
    // The parenthesis is tried last, so a column that is itself named "year" can still be read as
    // a path.
    if (!(isPart || word === "toupper") || !this.takes("(", "sign")) {
      const { path, type } = this.path(word, model, variable);
      return { operand: { path }, type };
    }
    const { path, type } = this.path(this.expect("word"), model, variable);
    this.expect("sign", ")");
    // Texts compare without letter case anyway.
    if (!isPart) return { operand: { path }, type };
    // A part is a number whatever its column is, so 2026 in "year(StartDate) eq 2026" is read as
    // one.
    return { operand: { part: word as DatePart, of: { path } }, type: "number" };
  }

  /** Within `any`, paths begin with its variable. */
  private path(word: string, model: string, variable: string) {
    if (!word.startsWith(variable)) throw unreadable(`"${word}" doesn't begin with "${variable}"`);
    return readPath(word.slice(variable.length), model, this.models);
  }

  /** A literal, as a value for a column of that type. */
  private value(type: ColumnType): Value {
    if (this.takes("(", "sign")) {
      const value = this.value(type);
      this.expect("sign", ")");
      return value;
    }
    // Picked out before the place moves, because `next` is worked out from it anew at each use.
    const { kind, text } = this.next;
    this.place++;
    if (kind === "word" && text === "null") return null;
    if (kind === "datetime") return readDateLiteral(text, type, this.asker);
    if (kind === "guid" || kind === "text") return type === "number" ? numberOf(text) : text;
    // For other types the digits stay as they were written, without passing through a
    // floating-point number.
    if (kind === "number") return type === "number" ? Number(text) : text;
    if (kind === "word" && (text === "true" || text === "false")) return type === "bool" ? text === "true" : text;
    throw unreadable(`The filter has "${text}" where a value is expected`);
  }
}

function numberOf(text: string): number {
  // Blank text is checked apart, as `Number("")` is 0 and not NaN.
  if (text.trim() === "" || Number.isNaN(Number(text))) throw unreadable(`"${text}" is no number`);
  return Number(text);
}
