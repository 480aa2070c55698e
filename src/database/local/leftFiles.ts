import { logger } from "#core/log/logger";
import { genGuid } from "#core/values/guid";
import { ColumnTypes } from "#core/vocabulary/enums";
import { syncService } from "#device/facades/syncService";
import { Directory } from "#device/files/directory";
import { File } from "#device/files/file";
import { getDownloadPath } from "#device/files/filePaths";
import { type Answers, answer, isSilence, promised } from "#toolkit/answer";
import { Base } from "#toolkit/classes/base";
import { singleton } from "#toolkit/classes/publish";
import { damagedDatabase } from "../damagedDatabase";
import type { Row } from "../executor";
import { readRows, rowsOf, runSql, runSqls } from "../runSqls";
import { idSql, idsSql, sqlValues } from "../sql/literals";

/** A note in the system data: its key says what may be of no use, its value what is known of that. */
interface Note {
  readonly id: string;
  readonly kind: string;
  /** Below the downloads; of a record, its identifier. */
  readonly folder: string;
  readonly file: string;
  /**
   * Of a photo or a former file, where it was named last: a table and a row. Of an erased record, its model, and the record with
   * which it goes, until the server has erased that one.
   */
  readonly value: string;
}

const start = "LeftFile/";
const settings = { disableLog: true };
const text = (value: unknown) => sqlValues.convert(value, ColumnTypes.string);
const read = (sql: string) => readRows(sql, settings);

/**
 * Removes files that nobody needs any more, of which it was told: those of records that were erased here and at the server,
 * those that have another name by now, and photos that no record has. All others stay.
 */
class LeftFiles extends Base {
  notePhoto({ folder, ...answers }: Answers & { folder: string }): void {
    answer(answers, async () => {
      const key = `${start}photo/${folder.slice(folder.lastIndexOf("/") + 1)}`;
      await runSql(
        `INSERT INTO [SysMobileData] ([Id], [Key], [Value]) VALUES ('${genGuid()}', ${text(key)}, '')`,
        settings,
      );
      return [];
    });
  }

  /** The file of a record is about to get another path. */
  async noteFormer(recordId: unknown, path: string): Promise<void> {
    const isOther = `[Id] = ${idSql(recordId)} AND [Path] <> ${text(path)}`;
    await this.noteCached(`'${genGuid()}', '${start}former/' || [Path], ''`, isOther);
  }

  /** The server has no more of these records, which are given with the names of their models. */
  async noteErased(records: ReadonlyMap<unknown, string>): Promise<void> {
    for (const modelName of new Set(records.values())) {
      const ids = idsSql([...records].filter(([, name]) => name === modelName).map(([id]) => id));
      await this.noteErasedOf(modelName, ids);
      const [model, owner] = ["substr([Value], 1, instr([Value], '/'))", "substr([Value], instr([Value], '/') + 1)"];
      const isDetail = `[Key] LIKE '${start}erased/%' AND ${owner} IN (${ids})`;
      await this.attempt(`UPDATE [SysMobileData] SET [Value] = ${model} WHERE ${isDetail}`);
    }
  }

  /** The same for a list or a query of identifiers. With `owner` they go as soon as the server has erased that record. */
  async noteErasedOf(modelName: string, ids: string, owner: unknown = ""): Promise<void> {
    const value = text(`${modelName}/${String(owner).toLowerCase()}`);
    await this.noteCached(`[Id], '${start}erased/' || [Id], ${value}`, `[Id] IN (${ids})`);
  }

  private noteCached(values: string, condition: string): Promise<void> {
    const sql = `INSERT OR REPLACE INTO [SysMobileData] ([Id], [Key], [Value]) SELECT ${values} FROM [SysMobileFileCache]`;
    return this.attempt(`${sql} WHERE ${condition}`);
  }

  /** A file of which no note can be made only stays. */
  private async attempt(sql: string): Promise<void> {
    await runSql(sql, settings).catch((error) => {
      if (isSilence(error)) throw error;
    });
  }

  /** Only while no page is open, which might show one of them. */
  remove(config: Answers): void {
    answer(config, async () => {
      const notes = (await read(`SELECT * FROM [SysMobileData] WHERE [Key] LIKE '${start}%'`)).map(toNote);
      if (notes.length === 0 || (await isAnythingGoingOn())) return [];
      const changes = await read("SELECT lower([RecordId]) AS [Id] FROM [SysMobileLog]");
      const waiting = new Set(changes.map(({ Id }) => Id));
      // A photo doesn't say whose it is, or was.
      const isSettled = ({ kind, folder, value }: Note) =>
        kind === "photo"
          ? waiting.size === 0
          : !waiting.has(folder.toLowerCase()) && (kind === "former" || value.endsWith("/"));
      const tables = await readTables();
      const left: Note[] = [];
      for (const note of notes.filter((note) => /^[\w-]+$/.test(note.folder) && isSettled(note))) {
        if (await isInUse(note, tables)) await runSqls(forgettingSqls(note), settings);
        else left.push(note);
      }
      for (const note of await findUnnamed(left, tables)) await removeFile(note);
      return [];
    });
  }
}

function toNote({ Id, Key, Value }: Row): Note {
  const parts = String(Key).slice(start.length).split("/");
  const [kind = ""] = parts;
  const [folder = "", file = ""] = kind === "former" ? parts.slice(-2) : parts.slice(-1);
  return { id: Id, kind, folder, file, value: Value ?? "" };
}

/** A synchronization fetches files; and what a damaged database names, nobody knows. */
async function isAnythingGoingOn(): Promise<boolean> {
  if (await promised<boolean>((answers) => damagedDatabase.isAside(answers))) return true;
  return promised<boolean>((answers) => syncService.isSyncStarted(answers));
}

/** The names of all columns that may hold text, by tables: first the one for identifiers. */
type Tables = ReadonlyMap<string, readonly string[]>;

async function readTables(): Promise<Tables> {
  const tables = new Map<string, string[]>();
  const rows = await read(
    `SELECT t.name AS [Table], c.name AS [Column] FROM sqlite_master t JOIN pragma_table_info(t.name) c
    WHERE t.type = 'table' AND t.name NOT LIKE 'sqlite%' AND c.type NOT IN ('INTEGER', 'BOOLEAN')
    ORDER BY c.pk DESC`,
  );
  for (const { Table, Column } of rows) tables.set(Table, [...(tables.get(Table) ?? []), Column]);
  return tables;
}

/** An erased record may have come back, and a file may have got its name back. */
async function isInUse({ kind, folder, file, value }: Note, tables: Tables): Promise<boolean> {
  const table = { erased: value.slice(0, -1), former: "SysMobileFileCache" }[kind];
  const [key] = tables.get(table ?? "") ?? [];
  if (!key) return false;
  const [row] = await read(`SELECT * FROM [${table}] WHERE [${key}] = ${idSql(folder)}`);
  if (kind === "erased") return row !== undefined;
  return !row || plain(row.Path).endsWith(plain(`${folder}/${file}`));
}

/** Some phones tell no names apart that differ in case only, or in how accents are written. */
const plain = (path: unknown) => String(path).normalize().toLowerCase();

/** How a column may write the path of a file below the downloads; where these lie changes. */
function writtenPaths({ kind, folder, file }: Note): string[] {
  if (kind === "photo") return [folder];
  const paths = [file, encodeURI(file), encodeURIComponent(file)].map((name) => `${folder}/${name}`);
  return [...new Set([...paths, ...paths.map(encodeURIComponent)])];
}

/** Answers the notes of files that no text names. Where one was found last is looked at first. */
async function findUnnamed(notes: readonly Note[], tables: Tables): Promise<Set<Note>> {
  const unnamed = new Set(notes);
  const search = async (sqls: readonly string[]) => {
    const found = (await runSqls(sqls, settings)).flatMap(rowsOf);
    const isFound = new Map(found.map(({ Note, Place }) => [Note, Place]));
    for (const note of unnamed) if (isFound.has(note.id)) unnamed.delete(note);
    return isFound;
  };
  const known = notes.filter(({ kind, value }) => kind !== "erased" && tables.has(value.split("/")[0] ?? ""));
  await search(
    known.map((note) => {
      const [table = "", row] = note.value.split("/");
      return namingSql([note], table, tables, `rowid = ${Number(row)}`);
    }),
  );
  for (const table of tables.keys()) {
    if (unnamed.size === 0) break;
    const found = await search([namingSql([...unnamed], table, tables)]);
    const keeping = ([id, place]: [string, string]) =>
      `UPDATE [SysMobileData] SET [Value] = ${text(place)} WHERE [Id] = ${text(id)} AND [Key] NOT LIKE '${start}erased/%'`;
    await runSqls(Array.from(found, keeping), settings);
  }
  return unnamed;
}

/**
 * The query of the notes whose files a table names, each with the place of a row. Our own notes don't count, nor does what the
 * cache says of an erased record, whose note has its identifier.
 */
function namingSql(notes: readonly Note[], table: string, tables: Tables, condition = "1"): string {
  const named = notes.flatMap((note) => writtenPaths(note).map((path) => [text(note.id), text(path)] as const));
  const names = named.map((pair) => `(${pair.join(", ")})`).join(", ");
  const paths = named.map(([, path]) => path).join(", ");
  const isAsked = table === "SysMobileData" ? `${condition} AND [Key] NOT LIKE '${start}%'` : condition;
  const owner = table === "SysMobileFileCache" ? "[Id]" : "''";
  // Most texts are too short to hold a path, and needn't be searched for each.
  const texts = tables.get(table)?.map(
    (column) =>
      `SELECT rowid AS [Row], ${owner} AS [Owner], [${column}] AS [Text] FROM [${table}]
      WHERE ${isAsked} AND (length([${column}]) > 36 OR [${column}] IN (${paths}))`,
  );
  return `SELECT n.column1 AS [Note], '${table}/' || min(t.[Row]) AS [Place] FROM (${texts?.join(" UNION ALL ")}) t
    JOIN (VALUES ${names}) n ON instr(t.[Text], n.column2) AND t.[Owner] IS NOT n.column1 GROUP BY n.column1`;
}

const forgettingSqls = ({ id }: Note) => [`DELETE FROM [SysMobileData] WHERE [Id] = ${text(id)}`];

/** What can't be removed is tried again with the next start. */
async function removeFile(note: Note): Promise<void> {
  const { kind, folder, file } = note;
  try {
    if (kind === "former") await removeIfThere(File, getDownloadPath(folder, file));
    else await removeIfThere(Directory, getDownloadPath(folder));
    const row = `DELETE FROM [SysMobileFileCache] WHERE [Id] = ${idSql(folder)}`;
    await runSqls([...forgettingSqls(note), ...(kind === "erased" ? [row] : [])], settings);
  } catch (error) {
    if (isSilence(error)) throw error;
    logger.error(error);
  }
}

async function removeIfThere(kind: typeof File | typeof Directory, name: string): Promise<void> {
  if (await kind.exists({ name })) await promised<void>((answers) => kind.remove({ name, ...answers }));
}

export const leftFiles = singleton(LeftFiles, "Quovane.core.LeftFiles");
