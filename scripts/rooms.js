/**
 * The rooms of `src`, lowest first: a file imports from its own room and those before it. What it needs of a later one it
 * reaches at call time by its published name (see `service` in src/toolkit/classes/service.ts).
 */
export const rooms = [
  "toolkit",
  "core",
  "device",
  "data",
  "database",
  "remote",
  "structure",
  "sync",
  "screen",
  "controls",
  "pages",
  "records",
  "rich",
  "shell",
];
