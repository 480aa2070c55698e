import { logger } from "#core/log/logger";
import { decode } from "#core/texts/json";
import { systemData } from "#database/local/systemData";
import { readRows } from "#database/runSqls";
import { isSilence } from "#toolkit/answer";
import { unreadPattern } from "./errorLogManager";

/** A change that waits is refused by each export, and written anew. The user hears of it once. */
const key = "ToldRefusals";

/** What the user has done to a refused record before the server was asked is refused, or held back, for itself. */
const refusedSql = `SELECT DISTINCT [other].[Id] FROM [SysMobileSyncErrorLog] AS [entry]
  JOIN [SysMobileLog] AS [change] ON [change].[Id] = [entry].[SysMobileLogId]
  JOIN [SysMobileLog] AS [other] ON [other].[RecordId] = [change].[RecordId]
  WHERE IFNULL([entry].[AdditionalData], '') NOT LIKE '%"isIgnorable":true%'
  AND ([other].[Id] = [change].[Id] OR IFNULL([other].[CreatedOn] <= [entry].[CreatedOn], 1))`;
const undoneSql = `SELECT [Id] FROM [SysMobileSyncErrorLog] WHERE [AdditionalData] LIKE '${unreadPattern}'`;

/** The refusals of which the user hasn't heard, and how many of them have brought a record back. */
export interface News {
  readonly count: number;
  readonly undone: number;
}

const none: News = { count: 0, undone: 0 };
let latest: Promise<unknown> = Promise.resolve();

/** Answers what is new in the error log. It is known from then on: whoever asks tells the user, now or in another way. */
export function takeNews(): Promise<News> {
  const news = latest.then(readNews).catch((error) => {
    if (!isSilence(error)) logger.error(error);
    return none;
  });
  latest = news;
  return news;
}

async function readNews(): Promise<News> {
  const [refused, undone] = await Promise.all([readIds(refusedSql), readIds(undoneSql)]);
  const known = (decode((await systemData.getValue(key)) ?? "", true) as string[] | null | undefined) ?? [];
  const told = new Set(known);
  const isNew = (id: string) => !told.has(id);

  const news = { count: [...refused, ...undone].filter(isNew).length, undone: undone.filter(isNew).length };
  if (news.count > 0) await keep([...known, ...refused, ...undone]);
  return news;
}

/** Of what waits no more nobody needs to know. */
async function keep(told: readonly string[]): Promise<void> {
  try {
    const present = new Set(await readIds(`SELECT [Id] FROM [SysMobileLog] UNION ${undoneSql}`));
    await systemData.setValue(key, JSON.stringify([...new Set(told)].filter((id) => present.has(id))));
  } catch (error) {
    // To hear of it twice is better than never.
    if (!isSilence(error)) logger.error(error);
  }
}

async function readIds(sql: string): Promise<string[]> {
  return (await readRows(sql)).map(({ Id }) => Id);
}
