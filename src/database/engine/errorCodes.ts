import { Base } from "#toolkit/classes/base";
import { published } from "#toolkit/classes/publish";
import { KeyedCollection } from "#toolkit/collections/keyedCollection";

/** SQLite's result codes from 0 on. */
const primaryNames =
  "OK ERROR INTERNAL PERM ABORT BUSY LOCKED NOMEM READONLY INTERRUPT IOERR CORRUPT NOTFOUND FULL CANTOPEN PROTOCOL EMPTY SCHEMA TOOBIG CONSTRAINT MISMATCH MISUSE NOLFS AUTH FORMAT RANGE NOTADB".split(
    " ",
  );

/** Its extended codes: the primary one, and the names of its numbers from 1 on; a dash leaves a number out. */
const extendedNames: readonly [primary: string, names: string][] = [
  [
    "IOERR",
    "READ SHORT_READ WRITE FSYNC DIR_FSYNC TRUNCATE FSTAT UNLOCK RDLOCK DELETE BLOCKED NOMEM ACCESS CHECKRESERVEDLOCK LOCK CLOSE DIR_CLOSE SHMOPEN SHMSIZE SHMLOCK SHMMAP SEEK DELETE_NOENT",
  ],
  ["LOCKED", "SHAREDCACHE"],
  ["BUSY", "RECOVERY"],
  ["CANTOPEN", "NOTEMPDIR ISDIR FULLPATH"],
  ["CORRUPT", "VTAB"],
  ["READONLY", "RECOVERY CANTLOCK"],
  ["ABORT", "- ROLLBACK"],
];

const browserNames = [
  "UNKNOWN_ERR",
  "DATABASE_ERR",
  "VERSION_ERR",
  "TOO_LARGE_ERR",
  "QUOTA_ERR",
  "SYNTAX_ERR",
  "CONSTRAINT_ERR",
  "TIMEOUT_ERR",
];

function* nativeCodes(): Iterable<[code: number, name: string]> {
  for (const [code, name] of primaryNames.entries()) yield [code, name];
  yield [100, "ROW"];
  yield [101, "DONE"];
  for (const [primary, names] of extendedNames) {
    for (const [index, name] of names.split(" ").entries()) {
      if (name !== "-") yield [primaryNames.indexOf(primary) | ((index + 1) << 8), `${primary}_${name}`];
    }
  }
}

function collection(codes: Iterable<[number, string]>, prefix: string): KeyedCollection<string> {
  const keys = KeyedCollection.create() as KeyedCollection<string>;
  for (const [code, name] of codes) keys.add(code, prefix + name);
  return keys;
}

/** What the executor asks of the table of the platform it runs on. */
export interface ErrorsProvider {
  /** The keys of the texts, by the engine's code. */
  getErrorsCollection(): KeyedCollection<string>;
  /** Whether the engine reports a failure under this code; else all codes but 0 are failures. */
  isFailure?(code: number): boolean;
}

/** The codes of the phone's engine. */
@published("Quovane.HybridSqlErrorProvider", { ownStatics: ["errorCodes"] })
export class HybridSqlErrorProvider extends Base {
  static errorCodes: KeyedCollection<string> | undefined;

  static getErrorsCollection(): KeyedCollection<string> {
    this.errorCodes ??= collection(nativeCodes(), "Sys.Exception.HybridSqlErrorProvider.SQLITE_");
    return this.errorCodes;
  }
}

/** The codes of a browser's engine, where 0 is an error without a name. */
@published("Quovane.WebKitSqlErrorProvider", { ownStatics: ["errorCodes"] })
export class WebKitSqlErrorProvider extends Base {
  static errorCodes: KeyedCollection<string> | undefined;

  static getErrorsCollection(): KeyedCollection<string> {
    this.errorCodes ??= collection(browserNames.entries(), "Sys.Exception.WebKitSqlErrorProvider.");
    return this.errorCodes;
  }

  static isFailure(_code: number): boolean {
    return true;
  }
}
