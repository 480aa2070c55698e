import { promised } from "#toolkit/answer";
import { dbExecutor, type Row, type SqlConfig, type StatementResult } from "./executor";

type Settings = Pick<SqlConfig, "disableLog">;

/** Runs statements as one transaction, which ends whatever becomes of the page, and waits for the result of each. */
export async function runSqls(sqls: readonly string[], settings?: Settings): Promise<StatementResult[]> {
  if (sqls.length === 0) return [];
  return await promised((answers) => dbExecutor.executeSql({ sqls, isCancelable: false, ...settings, ...answers }));
}

export async function runSql(sql: string, settings?: Settings): Promise<StatementResult> {
  const [result] = await runSqls([sql], settings);
  return result as StatementResult;
}

export const rowsOf = ({ rows }: StatementResult): Row[] =>
  Array.from({ length: rows.length }, (_, place) => rows.item(place));

export const readRows = async (sql: string, settings?: Settings): Promise<Row[]> => rowsOf(await runSql(sql, settings));
