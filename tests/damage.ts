import { closeSync, openSync, writeSync } from "node:fs";
import Database from "libsql";

/** Spoils the first page of a table in a database that nobody has open, or that of the whole, as a worn-out memory does. */
export function damage(file: string, table = ""): void {
  const database = new Database(file);
  const sql = "SELECT max(rootpage) AS page, (SELECT page_size FROM pragma_page_size) AS size FROM sqlite_master";
  const { page, size } = database.prepare(`${sql} WHERE name = ?`).get(table) as { page: number; size: number };
  database.close();
  const handle = openSync(file, "r+");
  writeSync(handle, Buffer.alloc(size, 7), 0, size, ((page || 1) - 1) * size);
  closeSync(handle);
}
