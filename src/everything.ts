/** Loads every module of the client, so that every published name answers. */
export const modules = import.meta.glob(["./*/**/*.ts", "!./**/*.test.ts"], { eager: true });
