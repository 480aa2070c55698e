import { existsSync, rmSync } from "node:fs";
import { join } from "node:path";
import Database from "libsql";
import type { Device, Page } from "../device";
import { refuseForeignFiles } from "./foreignFiles";
import type { Service } from "./service";

type Connection = Database.Database;

const fileName = "client.db";

/** The connections of a page, by name; each script context opens its own to the same file. */
const connections = new WeakMap<Page, Map<string, Connection | null>>();

function connectionsOf(page: Page): Map<string, Connection | null> {
  let open = connections.get(page);
  if (!open) {
    open = new Map();
    connections.set(page, open);
    page.own(() => {
      release(page);
      connections.delete(page);
    });
  }
  return open;
}

/** Opens the device's database file the way the phone's engine does. */
export function openDatabase(folder: string): Connection {
  const connection = new Database(join(folder, fileName), { timeout: 5000 });
  try {
    connection.exec("PRAGMA journal_mode = WAL; PRAGMA synchronous = NORMAL; PRAGMA recursive_triggers = OFF");
    connection.exec("PRAGMA foreign_keys = OFF");
  } catch (error) {
    connection.close();
    throw error;
  }
  return connection;
}

/** Closes a page's handles; a connection that is open for the client gets a new one with its next call. */
function release(page: Page): void {
  const open = connections.get(page);
  for (const [name, connection] of open ?? []) {
    connection?.close();
    open?.set(name, null);
  }
}

/** Lets go of the database, in every page, before something else happens to its file. */
export function releaseDatabase(device: Device, file: string): void {
  if (file !== databaseFile(device)) return;
  for (const page of device.pages) release(page);
  // A closed handle may live on until its statements are collected: the log is emptied and removed by hand, or the engine
  // would play it into the next file of that name.
  if (existsSync(`${file}-wal`) && emptyLog(device)) rmSync(`${file}-wal`, { force: true });
  rmSync(`${file}-shm`, { force: true });
}

/** What the engine calls CORRUPT and NOTADB. */
const damages = [11, 26];

/** Brings the log's content into the database; answers whether that can be done: a damaged one keeps its log. */
function emptyLog(device: Device): boolean {
  let connection: Connection | undefined;
  try {
    connection = openDatabase(device.files);
    const [checkpoint] = connection.prepare("PRAGMA wal_checkpoint(TRUNCATE)").all() as { busy: number }[];
    if (checkpoint?.busy) throw "The database is in use";
    return true;
  } catch (error) {
    if (damages.includes((error as { rawCode?: number }).rawCode ?? 0)) return false;
    throw error;
  } finally {
    connection?.close();
  }
}

export const databaseFile = (device: Device) => join(device.files, fileName);

function connectionOf(page: Page, name: string | null): Connection {
  const open = connectionsOf(page);
  const known = open.get(name ?? "");
  if (known === undefined) throw "The database is not open";
  const connection = known ?? openDatabase(page.device.files);
  open.set(name ?? "", connection);
  return connection;
}

/** Runs texts as one transaction; one that reads doesn't wait for who writes. A failure names the text, by its place, and the engine's code. */
function run<T>(
  page: Page,
  name: string | null,
  texts: string[],
  kind: "DEFERRED" | "IMMEDIATE",
  perform: (db: Connection, text: string) => T,
): T[] {
  const db = connectionOf(page, name);
  db.exec(`BEGIN ${kind}`);
  const results: T[] = [];
  try {
    for (const text of texts) results.push(perform(db, text));
    db.exec("COMMIT");
    return results;
  } catch (error) {
    if (db.inTransaction) db.exec("ROLLBACK");
    throw failureOf(error, results.length);
  }
}

/** The engine reports 0, its sign of success, for a text without a statement: a general error is told instead. */
function failureOf(error: unknown, index: number): object {
  const { message, stack = "", rawCode } = error as Error & { rawCode?: number };
  return { message, stack, code: rawCode || 1, index };
}

/**
 * A statement as this engine may have it. It knows no collation UNICODE: outside quoted texts and brackets NOCASE takes its
 * place.
 */
function permitted(sql: string): string {
  refuseForeignFiles(sql);
  if (!/collate\s+unicode/i.test(sql)) return sql;
  return sql.replace(/'[^']*'|"[^"]*"|\[[^\]]*\]|\bcollate\s+unicode\b/gi, (found) =>
    /^collate/i.test(found) ? "COLLATE NOCASE" : found,
  );
}

/**
 * One row of nothing but literals, as most statements that write are. It holds nothing to look for, and needs no question
 * how many rows it changed, which costs half as much as adding one.
 */
const plainRow = /^INSERT (?:OR REPLACE )?INTO \[\w+\] \([^()]*\) VALUES \((?:'[^']*'|NULL|[-+.\de, ])+\)$/;

export const database: Service = {
  getDBPath: () => [fileName, "/"],

  openDatabase(page, name: string | null) {
    const open = connectionsOf(page);
    if (!open.has(name ?? "")) open.set(name ?? "", openDatabase(page.device.files));
  },

  closeDatabase(page, name: string | null) {
    connectionsOf(page)
      .get(name ?? "")
      ?.close();
    connectionsOf(page).delete(name ?? "");
  },

  executeBatchSelect: (page, name: string | null, texts: string[]) =>
    run(page, name, texts, "DEFERRED", (db, text) => {
      const statement = db.prepare(permitted(text));
      if (statement.reader) return { rows: statement.all() };
      statement.run();
      return { rows: [] };
    }),

  executeBatchChange(page, name: string | null, texts: string[]) {
    // It writes the whole file anew, which the engine does in no transaction. What was in there stands in the log until then.
    if (String(texts) === "VACUUM") {
      const db = connectionOf(page, name);
      db.exec("VACUUM");
      db.prepare("PRAGMA wal_checkpoint(TRUNCATE)").all();
      return [0];
    }
    let changes: Database.Statement | undefined;
    return run(page, name, texts, "IMMEDIATE", (db, text) => {
      const isRow = plainRow.test(text);
      // Much faster than preparing each text, which is run once.
      db.exec(isRow ? text : permitted(text));
      if (isRow) return 1;
      if (!/^\s*(insert|update|delete|replace|with)\b/i.test(text)) return 0;
      changes ??= db.prepare("SELECT changes()").raw(true);
      return (changes.get() as [number])[0];
    });
  },
};
