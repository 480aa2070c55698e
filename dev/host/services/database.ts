import { join } from "node:path";
import Database from "libsql";
import type { Page } from "../device";
import type { Service } from "./service";

type Connection = Database.Database;

const fileName = "client.db";

/** The connections of a page, by name; each script context opens its own to the same file. */
const connections = new WeakMap<Page, Map<string, Connection>>();

function connectionsOf(page: Page): Map<string, Connection> {
  let open = connections.get(page);
  if (!open) {
    open = new Map();
    connections.set(page, open);
    page.own(() => closeAll(page));
  }
  return open;
}

/** Opens the device's database file the way the phone's engine does. */
export function openDatabase(folder: string): Connection {
  const connection = new Database(join(folder, fileName), { timeout: 5000 });
  connection.exec("PRAGMA journal_mode = WAL; PRAGMA synchronous = NORMAL; PRAGMA recursive_triggers = OFF");
  connection.exec("PRAGMA foreign_keys = OFF");
  return connection;
}

/** Closes a page's connections, as before its database file is replaced. */
export function closeAll(page: Page): void {
  for (const connection of connections.get(page)?.values() ?? []) connection.close();
  connections.get(page)?.clear();
}

function run<T>(page: Page, name: string | null, texts: string[], perform: (db: Connection, text: string) => T): T[] {
  const db = connectionsOf(page).get(name ?? "");
  if (!db) throw "The database is not open";
  db.exec("BEGIN IMMEDIATE");
  try {
    const results = texts.map((text) => perform(db, withKnownCollation(text)));
    db.exec("COMMIT");
    return results;
  } catch (error) {
    if (db.inTransaction) db.exec("ROLLBACK");
    throw error;
  }
}

/** The engine knows no collation UNICODE: outside quoted texts and brackets NOCASE takes its place. */
export function withKnownCollation(sql: string): string {
  if (!/collate\s+unicode/i.test(sql)) return sql;
  return sql.replace(/'[^']*'|"[^"]*"|\[[^\]]*\]|\bcollate\s+unicode\b/gi, (found) =>
    /^collate/i.test(found) ? "COLLATE NOCASE" : found,
  );
}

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
    run(page, name, texts, (db, text) => {
      const statement = db.prepare(text);
      if (statement.reader) return { rows: statement.all() };
      statement.run();
      return { rows: [] };
    }),

  executeBatchChange: (page, name: string | null, texts: string[]) =>
    run(page, name, texts, (db, text) => {
      const statement = db.prepare(text);
      if (!statement.reader) return statement.run().changes;
      statement.all();
      return 0;
    }),
};
