/*
 * Reads and writes business records in one SQLite file. Model names, conditions and the asker go
 * to helpers that build SQL text; the store prepares and runs it, and turns stored values back
 * into typed ones. Inserts, updates and deletes pass through one guard, which forgets the
 * remembered pages and words a refused constraint as a Refusal. Prepared statements and pages
 * depend on the open handle and the current models, so closing the store or changing its models
 * empties both. Inserts and updates take their time from a stamp that doesn't go back while the
 * file stays open.
 */
import { createHash } from "node:crypto";
import { copyFileSync, renameSync, rmSync } from "node:fs";
import Database from "libsql";
import type { Files } from "./files";
import type { Model, Row, Value } from "./model";
import type { Models } from "./models";
import { Pages } from "./pages";
import type { Asker, Condition, Query, Records } from "./query";
import { Refusal } from "./refusal";
import { countSql, selectSql, writeSql } from "./sql";
import { tablesSql } from "./tables";
import { emptyId, fold, foldedName, fromStored, isLarge, type Stored, toStored } from "./values";

type Changes = Readonly<Record<string, Value>>;

interface StoreOptions {
  /**
   * The store also uses this path with "-journal" and "-new" at its end, so neither may belong to
   * anything else.
   */
  readonly file: string;
  readonly models: Models;
  readonly files: Files;
  /** The server's time in milliseconds. */
  readonly now?: () => number;
}

/** The records of a business server in one SQLite file. */
export class Store implements Records {
  models: Models;
  private database!: Database.Database;
  private readonly statements = new Map<string, Database.Statement>();
  private readonly pages = new Pages();
  /**
   * How many calls of `transaction` are running: at 0 the next one begins a real transaction,
   * above that it sets a savepoint.
   */
  private depth = 0;
  /** The time of the newest change: no later one may seem older, or clients would miss it. */
  private lastStamp = "";

  constructor(private readonly options: StoreOptions) {
    this.models = options.models;
    this.open();
  }

  /** Makes the file of a new store from rows that are kept as they are, with their stamps, and with lookups that lead nowhere. */
  static create(options: StoreOptions, rows: Iterable<readonly [model: string, rows: readonly Row[]]>): Store {
    // SQLite would take a journal left by an earlier file for an unfinished transaction of the new
    // one, so both go.
    for (const end of ["", "-journal"]) rmSync(options.file + end, { force: true });
    const store = new Store(options);
    // The file isn't in use yet: what fails is begun anew.
    store.database.exec("PRAGMA foreign_keys = OFF; PRAGMA journal_mode = OFF");
    store.transaction(() => {
      store.database.exec(`${tablesSql(store.models)}; PRAGMA user_version = ${store.version}`);
      // Must follow the making of the tables, since the first stamp looks for the newest
      // ModifiedOn in each of them.
      const stamp = store.stamp();
      for (const [name, some] of rows) {
        // A row's own stamps come later in the spread and win over the common one. The last
        // argument allows texts in file columns.
        for (const row of some)
          store.write(store.models.get(name), { CreatedOn: stamp, ModifiedOn: stamp, ...row }, true);
      }
    });
    // Else the engine may look through all contacts for each picture.
    store.database.exec("ANALYZE; PRAGMA foreign_keys = ON; PRAGMA journal_mode = TRUNCATE");
    return store;
  }

  /** Whether the file has the tables of these models; a new one has none. */
  get isReady(): boolean {
    const { user_version } = this.database.prepare("PRAGMA user_version").get([]) as { user_version: number };
    return user_version === this.version;
  }

  /**
   * Hashes the statements that make all tables, so another column or index gives another number,
   * bar a rare collision. Seven hex digits reach 268435455 at most, which fits the signed 32-bit
   * field of user_version; eight might not.
   */
  private get version(): number {
    return Number.parseInt(createHash("sha1").update(tablesSql(this.models)).digest("hex").slice(0, 7), 16);
  }

  private open(): void {
    // Waits up to five seconds for a lock that another connection holds before a statement fails.
    this.database = new Database(this.options.file, { timeout: 5000 });
    // Changes outlive the process, though not a power failure.
    this.database.exec("PRAGMA journal_mode = TRUNCATE; PRAGMA synchronous = OFF; PRAGMA foreign_keys = ON");
    // A negative size counts in KiB, so this allows 64 MiB of pages.
    this.database.exec("PRAGMA cache_size = -65536");
    // Empty means unknown: the next stamp reads the newest time from the file that is open now,
    // which after `restore` is another one.
    this.lastStamp = "";
  }

  close(): void {
    this.pages.clear();
    this.statements.clear();
    this.database.close();
  }

  /** Keeps a copy for `restore`. */
  copyTo(file: string): void {
    // Copies the plain file without its journal, so no transaction may be open: its changes could
    // be missing or there in part.
    copyFileSync(this.options.file, file);
  }

  /** Goes on with the records of a copy. */
  restore(copy: string): void {
    const { file } = this.options;
    // The long step runs while the store still works: if it fails, the current file and handle are
    // untouched. The rename then replaces the file in one go.
    copyFileSync(copy, `${file}-new`);
    this.close();
    // A closed handle may live on for a while: it keeps the old file, which gets no new content.
    renameSync(`${file}-new`, file);
    this.open();
  }

  /** Goes on with other models: tables and columns that they have more are made, those that they lack are left alone. */
  changeModels(models: Models): void {
    const columns = this.database
      .prepare("SELECT t.name, c.name FROM sqlite_master t JOIN pragma_table_info(t.name) c WHERE t.type = 'table'")
      .raw(true)
      .all([]) as [table: string, column: string][];
    const known = new Map<string, Set<string>>();
    for (const [table, column] of columns) known.set(table, (known.get(table) ?? new Set()).add(column));
    // Runs before the new models are taken over, so if it throws, the store goes on with the old
    // ones.
    this.database.exec(tablesSql(models, known));
    this.pages.clear();
    this.statements.clear();
    this.models = models;
  }

  select(query: Query, asker: Asker): Record<string, Value>[] {
    // The query that comes back replaces the given one from here on; the callback lets the pages
    // ask for all identifiers if they need them.
    const page = this.pages.narrow(query, (all) => this.findAll(all, asker));
    const { sql, values, types } = selectSql(this.models, page, asker);
    // Raw rows are arrays, so names, types and values are matched by position alone and have to
    // keep the order of `query.columns`.
    const names = Object.keys(query.columns);
    const rows = this.prepare(sql).raw(true).all(values) as Stored[][];
    return rows.map((row) => {
      const result: Record<string, Value> = {};
      names.forEach((name, index) => {
        result[name] = fromStored(row[index] ?? null, types[index] ?? "string");
      });
      return result;
    });
  }

  /** The identifiers of all rows that a query finds, unless it finds some of them several times, or sums them up. */
  private findAll(query: Query, asker: Asker): { key: string; read: () => string[] } | undefined {
    // Identifiers can stand for the result only if each row appears once; for others the caller
    // gets nothing to remember.
    if (!selectSql(this.models, query, asker).isEachOnce) return undefined;
    const { sql, values } = selectSql(this.models, { ...query, columns: { Id: { path: "Id" } } }, asker);
    const read = () => (this.prepare(sql).raw(true).all(values) as [string][]).map(([id]) => id);
    // The key holds the bound values as well as the SQL, because two queries may differ in their
    // values only. Nothing is read until `read` is called.
    return { key: JSON.stringify([sql, values]), read };
  }

  readFile(name: string, id: string, columnName: string): Uint8Array | undefined {
    const column = this.models.column(this.tableOf(name).name, columnName);
    if (!isLarge(column)) throw new Refusal("unreadable", `"${columnName}" is no file`);
    // Identifiers are stored in lower case, so one given in capitals would otherwise find nothing.
    const row = this.prepare(`SELECT "${column.name}" FROM "${name}" WHERE "Id" = ?`).raw(true).get([id.toLowerCase()]);
    if (!row) throw new Refusal("notFound", "Record not found");
    // A missing row was refused above; a row whose column is null has no file and gives undefined.
    const [value] = row as [string | null];
    return value === null ? undefined : this.options.files.read(value);
  }

  count(query: Pick<Query, "model" | "where">, asker: Asker): number {
    const { sql, values } = countSql(this.models, query, asker);
    return (this.prepare(sql).raw(true).get(values) as [number])[0];
  }

  insert(name: string, values: Row, { contactId }: Asker): Row {
    const model = this.tableOf(name);
    const stamp = this.stamp();
    // Stands first in the spread below, so a given RecordInactive wins, while given CreatedOn and
    // ModifiedOn lose to the server's stamp.
    const inactive: Changes = model.useRecordDeactivation ? { RecordInactive: false } : {};
    // A device tells who wrote what it sends late: somebody else may be signed in there by now.
    const by = { CreatedBy: values.CreatedBy ?? contactId, ModifiedBy: values.ModifiedBy ?? contactId };
    this.checkRequired(model, values, false);
    return this.guard(
      () => this.write(model, { ...inactive, ...values, CreatedOn: stamp, ModifiedOn: stamp, ...by }),
      () => this.findConflict(model, values, "INSERT"),
    );
  }

  update(name: string, where: Condition, values: Changes, asker: Asker): number {
    const model = this.tableOf(name);
    // Identifier and time of creation stay as they are, even if the caller sends them.
    const { Id: _, CreatedOn: _on, ...changed } = values;
    this.checkRequired(model, changed, true);
    const { sql, values: bound } = writeSql(this.models, name, where, asker);
    const ModifiedBy = changed.ModifiedBy ?? asker.contactId;
    const stored = this.storedColumns(model, { ...changed, ModifiedOn: this.stamp(), ModifiedBy });
    // `push` answers the new length, which is the number of the value just added: after two values
    // of the condition, the first column gets ?3 and the next ?4. The numbers are needed because
    // SET precedes the condition in the text, though its values follow.
    const set = Object.entries(stored).map(([column, value]) => `"${column}" = ?${bound.push(value)}`);
    return this.guard(
      () => this.prepare(`UPDATE "${name}" SET ${set.join(", ")} WHERE ${sql}`).run(bound).changes,
      () => this.findConflict(model, changed, "UPDATE"),
    );
  }

  delete(name: string, where: Condition, asker: Asker): number {
    const model = this.tableOf(name);
    const { sql, values } = writeSql(this.models, name, where, asker);
    // SQLite counts only the rows deleted directly here, not those that go with them by cascade.
    return this.guard(
      () => this.prepare(`DELETE FROM "${name}" WHERE ${sql}`).run(values).changes,
      () => this.findReference(model, sql, values),
    );
  }

  transaction<T>(work: () => T): T {
    const level = this.depth++;
    // IMMEDIATE takes the write lock at once, so waiting for another writer happens here and not
    // halfway through the work.
    this.database.exec(level === 0 ? "BEGIN IMMEDIATE" : `SAVEPOINT s${level}`);
    try {
      // The work must be synchronous: a promise would be returned and committed before its later
      // steps have run.
      const result = work();
      this.database.exec(level === 0 ? "COMMIT" : `RELEASE s${level}`);
      return result;
    } catch (error) {
      // ROLLBACK TO leaves the savepoint in place, so it is released too. The outermost level
      // first asks whether a transaction is still open, as SQLite ends some by itself after an
      // error.
      if (level > 0) this.database.exec(`ROLLBACK TO s${level}; RELEASE s${level}`);
      else if (this.database.inTransaction) this.database.exec("ROLLBACK");
      // Pages remembered during the work may contain rows that have just been undone.
      this.pages.clear();
      throw error;
    } finally {
      this.depth--;
    }
  }

  private prepare(sql: string): Database.Statement {
    let statement = this.statements.get(sql);
    if (statement) return statement;
    // Keeps the number of statements bounded: at 500 texts all are dropped, and those still in use
    // are prepared again.
    if (this.statements.size >= 500) this.statements.clear();
    statement = this.database.prepare(sql);
    this.statements.set(sql, statement);
    return statement;
  }

  private tableOf(name: string): Model {
    const model = this.models.get(name);
    if (model.isVirtual) throw new Refusal("unreadable", `"${name}" has no records`);
    return model;
  }

  private stamp(): string {
    this.lastStamp ||= this.newestStamp();
    const now = new Date(this.options.now?.() ?? Date.now()).toISOString();
    // ISO times in UTC sort as text in the order of time. If the clock falls back from 10:00:05 to
    // 10:00:01, stamps stay at 10:00:05 until it has caught up, so several changes may share one.
    if (now > this.lastStamp) this.lastStamp = now;
    return this.lastStamp;
  }

  private newestStamp(): string {
    const tables = [...this.models].filter(({ isVirtual }) => !isVirtual);
    const newest = tables.map(({ name }) => `SELECT max("ModifiedOn") FROM "${name}"`);
    // The maximum of an empty table is null and becomes "", which sorts before any time.
    const stamps = newest.map((sql) => (this.database.prepare(sql).raw(true).get([]) as [string | null])[0] ?? "");
    return stamps.sort().at(-1) ?? "";
  }

  private write(model: Model, values: Changes, mayNameFiles = false): Row {
    const stored = this.storedColumns(model, values, mayNameFiles);
    const names = Object.keys(stored);
    const places = names.map(() => "?");
    // The array of places turns into text with commas, so three columns give "?,?,?". Names and
    // values come from the same object and thus in the same order.
    this.prepare(`INSERT INTO "${model.name}" ("${names.join('", "')}") VALUES (${places})`).run(Object.values(stored));
    // Built from what was stored, so the caller sees identifiers in lower case, null for columns
    // not given, and null for files.
    const row = model.columns.map(({ name, type }) => [name, fromStored(stored[name] ?? null, type)]);
    return Object.fromEntries(row);
  }

  /** Values as the engine keeps them, each text with its folded form. Only a company's own rows may have texts that stand for files. */
  private storedColumns({ name: model }: Model, values: Changes, mayNameFiles = false): Record<string, Stored> {
    const stored: Record<string, Stored> = {};
    for (const name in values) {
      const column = this.models.column(model, name);
      const value = isLarge(column)
        ? this.fileText(values[name] ?? null, name, mayNameFiles)
        : toStored(values[name] ?? null, column.type, name);
      stored[name] = value;
      // Both forms must change together, or searches and unique indexes would go by the old text:
      // "Émile" in Name puts "émile" in "Name~", and null clears both.
      if (column.type === "string") stored[foldedName(column)] = value === null ? null : fold(value as string);
    }
    return stored;
  }

  private fileText(value: Value, name: string, mayName: boolean): string | null {
    if (value instanceof Uint8Array) return this.options.files.keep(value);
    if (value === null || (mayName && typeof value === "string")) return value;
    throw new Refusal("unreadable", `"${name}" takes files only, which have addresses of their own`);
  }

  private checkRequired({ columns }: Model, values: Changes, isUpdate: boolean): void {
    // Zero and false count as given.
    const isEmpty = (value: Value | undefined) =>
      value === undefined || value === null || value === "" || value === emptyId;
    // An update may leave out a required column, which then keeps its value, but may not empty it.
    // An insert has to bring them all.
    const empty = columns.filter(
      ({ name, isRequired }) => isRequired && !(isUpdate && !(name in values)) && isEmpty(values[name]),
    );
    if (empty.length > 0) {
      throw new Refusal(
        "required",
        `${empty.map(({ name }) => name).join(", ")} ${empty.length > 1 ? "are" : "is"} required`,
      );
    }
  }

  /** Has the engine write, and tells a refused constraint in the server's words. */
  private guard<T>(write: () => T, explain: () => string | undefined): T {
    // Done before the write, whatever becomes of it, since any change may alter which rows a
    // remembered query finds.
    this.pages.clear();
    try {
      return write();
    } catch (error) {
      const { code, message } = error as Error & { code?: string };
      if (!code?.startsWith("SQLITE_CONSTRAINT")) throw error;
      // "UNIQUE constraint failed: Contact.Name~" gives Contact and Name: the match ends before
      // the mark of the folded column, so the message names the real one.
      const [, table = "", column = ""] = /: (\w+)\.(\w+)/.exec(message) ?? [];
      if (code === "SQLITE_CONSTRAINT_PRIMARYKEY") {
        throw new Refusal(
          "database",
          `Violation of PRIMARY KEY constraint "PK_${table}". Cannot insert duplicate key in object "dbo.${table}".`,
        );
      }
      if (code === "SQLITE_CONSTRAINT_UNIQUE") {
        throw new Refusal(
          "database",
          `Cannot insert duplicate key row in object "dbo.${table}" with unique index "IU_${table}_${column}".`,
        );
      }
      // SQLite doesn't say which foreign key failed, so `explain` searches for it afterwards; if
      // it finds none, the engine's message remains.
      throw new Refusal("database", explain() ?? message);
    }
  }

  private findConflict(model: Model, values: Changes, kind: "INSERT" | "UPDATE"): string | undefined {
    for (const { name, referenceSchemaName: target } of model.columns) {
      const value = values[name];
      // An empty identifier is stored as null in a lookup, so it can't break a foreign key.
      if (!target || typeof value !== "string" || value === emptyId || !this.models.has(target)) continue;
      const found = this.prepare(`SELECT 1 FROM "${target}" WHERE "Id" = ?`).raw(true).get([value.toLowerCase()]);
      if (!found) return conflict(kind, "FOREIGN KEY", model.name, name, target);
    }
    return undefined;
  }

  /** Which rows forbid a delete: those that refer to a record, or to one that would go with it. */
  private findReference(
    { name }: Model,
    where: string,
    values: Stored[],
    seen = new Set<string>(),
  ): string | undefined {
    const going: [Model, string][] = [];
    for (const { model, column } of this.models.referring(name)) {
      // The condition is nested one level deeper for each cascade, while the bound values stay the
      // same throughout.
      const refers = `"${column.name}" IN (SELECT "Id" FROM "${name}" WHERE ${where})`;
      const found =
        !model.isVirtual && this.prepare(`SELECT 1 FROM "${model.name}" WHERE ${refers}`).raw(true).get(values);
      if (!found) continue;
      if (!column.cascade) return conflict("DELETE", "REFERENCE", model.name, column.name, model.name);
      // Each referring column is followed once, so cascades that lead back to a model already
      // visited come to an end.
      if (!seen.has(`${model.name}.${column.name}`)) going.push([model, refers]);
      seen.add(`${model.name}.${column.name}`);
    }
    // Goes deeper only when no direct reference forbids the delete.
    for (const [model, refers] of going) {
      const found = this.findReference(model, refers, values, seen);
      if (found) return found;
    }
    return undefined;
  }
}

/**
 * For a write, `other` is the table referred to; for a delete, it is the table that still refers.
 */
function conflict(statement: string, kind: string, table: string, column: string, other: string): string {
  return `The ${statement} statement conflicted with the ${kind} constraint "FK_${table}_${column}", table "dbo.${other}"`;
}
