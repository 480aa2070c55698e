import type { Answers } from "#toolkit/answer";
import { service } from "#toolkit/classes/service";

/** Runs lists of statements on the local database. */
export interface SqlExecutorService {
  executeSql(config: { sqls: readonly string[]; isCancelable?: boolean } & Answers<[unknown[]]>): void;
  /** Refuses all later calls; calls back when the running ones have ended. */
  destroy(callback: () => void): void;
}

export interface DatabaseEngineService {
  closeDatabase(config: Answers): void;
}

/** Damaged databases lie aside, since unsent work may still be read from them. */
export interface DamagedDatabaseService {
  /** Has a new one take the place of a damaged one. */
  replace(config: Answers): void;
  /** Removes those that lie aside. */
  remove(config: Answers): void;
}

declare module "#toolkit/classes/service" {
  interface Services {
    "Quovane.Sql.DBExecutor": SqlExecutorService;
    "Quovane.Sql.DBEngine": DatabaseEngineService;
    "Quovane.Sql.DamagedDatabase": DamagedDatabaseService;
  }
}

export const sqlExecutorService = service("Quovane.Sql.DBExecutor", {
  executeSql: ({ success }) => success?.([]),
  destroy: (callback) => callback(),
});

export const databaseEngineService = service("Quovane.Sql.DBEngine", {
  closeDatabase: ({ success }) => success?.(),
});

export const damagedDatabaseService = service("Quovane.Sql.DamagedDatabase", {
  replace: ({ success }) => success?.(),
  remove: ({ success }) => success?.(),
});
