import { lstatSync, type Stats } from "node:fs";
import { join, resolve, sep } from "node:path";
import type { Device } from "../device";

/** What a file operation fails with: a code of the file-system standard. */
export function fileError(code: keyof typeof codes): { code: number; message: string } {
  return { code: codes[code], message: code };
}

const codes = {
  "not found": 1,
  "not allowed": 2,
  "not readable": 4,
  "bad name": 5,
  "read only": 6,
  "not possible": 9,
  "no space": 10,
  "another type": 11,
  exists: 12,
} as const;

const systemErrors: Record<string, keyof typeof codes> = {
  ENOENT: "not found",
  EACCES: "not allowed",
  EPERM: "not allowed",
  EROFS: "read only",
  ENAMETOOLONG: "bad name",
  ENOTEMPTY: "not possible",
  EINVAL: "not possible",
  ENOSPC: "no space",
  EDQUOT: "no space",
  ENOTDIR: "another type",
  EISDIR: "another type",
  EEXIST: "exists",
};

export function isFileProblem(error: unknown): boolean {
  return (
    (error as NodeJS.ErrnoException | undefined)?.code !== undefined && (error as { code: string }).code in systemErrors
  );
}

/** Runs work on files; an error of the operating system becomes one of the file system that the client knows. */
export async function asFileError<T>(work: () => Promise<T> | T): Promise<T> {
  try {
    return await work();
  } catch (error) {
    if (!(error instanceof Error)) throw error;
    throw fileError(systemErrors[(error as NodeJS.ErrnoException).code ?? ""] ?? "not readable");
  }
}

type FileSystemName = "persistent" | "temporary";

export function isFileSystem(name: unknown): name is FileSystemName {
  return name === "persistent" || name === "temporary";
}

/** A place in a device's file system: on this machine's disk, and as the client names it. */
export interface Place {
  readonly type: FileSystemName;
  /** Begins with "/". */
  readonly path: string;
  readonly file: string;
  /** What lies there now, if anything. */
  readonly stats: Stats | undefined;
}

/** The names along a path; none may lead up or hold control characters. */
export function checkNames(path: string): string[] {
  const names = path.split("/").filter((name) => name !== "" && name !== ".");
  // biome-ignore lint/suspicious/noControlCharactersInRegex: they are what is looked for
  if (names.some((name) => name === ".." || /[\0-\x1f\x7f]/.test(name))) throw fileError("bad name");
  return names;
}

/**
 * Finds a path of the client below the device's folder. Names come from records and from the server: one that leads out,
 * by "..", by a link or otherwise, or that holds control characters, is refused.
 */
export function locate(device: Device, type: unknown, path: unknown): Place {
  if (!isFileSystem(type) || typeof path !== "string") throw fileError("bad name");
  const root = join(device.folder, type);
  const names = checkNames(path);
  let file = root;
  let stats: Stats | undefined = lstatSync(root);
  for (const name of names) {
    const next = resolve(file, name);
    if (!next.startsWith(file + sep)) throw fileError("bad name");
    file = next;
    stats = stats && statsOf(file);
    if (stats?.isSymbolicLink()) throw fileError("not allowed");
  }
  return { type, path: `/${names.join("/")}`, file, stats };
}

function statsOf(file: string): Stats | undefined {
  try {
    return lstatSync(file, { throwIfNoEntry: false });
  } catch (error) {
    // Below a file there is nothing.
    if ((error as NodeJS.ErrnoException).code === "ENOTDIR") return undefined;
    throw error;
  }
}
