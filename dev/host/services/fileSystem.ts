import { cpSync, mkdirSync, readdirSync, rmdirSync, rmSync, statSync, unlinkSync, writeFileSync } from "node:fs";
import { copyFile } from "node:fs/promises";
import { sep } from "node:path";
import type { Page } from "../device";
import { decoded, partAddress } from "../files/addresses";
import { asFileError, fileError, locate, type Place } from "../files/paths";
import { replace, takePlace } from "../files/replace";
import { releaseDatabase } from "./database";
import type { Service } from "./service";

interface Options {
  create?: boolean;
  exclusive?: boolean;
}

/** An entry as the client gets it. */
function entry({ type, path, stats }: Place) {
  if (!stats) throw fileError("not found");
  return { type, path, isFile: stats.isFile() };
}

/**
 * Finds what the client names. Copies carry percent-encoded names: where there is no entry of the plain name, that of the
 * encoded one is meant.
 */
function find(page: Page, type: unknown, path: string): Place {
  const place = locate(page.device, type, path);
  if (place.stats) return place;
  const slash = path.lastIndexOf("/") + 1;
  const encoded = locate(page.device, type, path.slice(0, slash) + encodeURI(path.slice(slash)));
  return encoded.stats ? encoded : place;
}

function findExisting(page: Page, type: unknown, path: string): Place {
  const place = find(page, type, path);
  if (!place.stats) throw fileError("not found");
  return place;
}

/** The place that a moved or copied entry gets: a new name in a folder that exists. */
function target(page: Page, type: unknown, folder: string, name: string): Place {
  if (typeof name !== "string" || name === "" || name.includes("/")) throw fileError("bad name");
  if (!findExisting(page, type, folder).stats?.isDirectory()) throw fileError("another type");
  return locate(page.device, type, `${folder}/${name}`);
}

/** What is moved or copied takes the place of an entry of its own kind, but neither of itself nor of what holds it. */
function checkPlaces(source: Place, { stats, file }: Place): void {
  if (stats && stats.isDirectory() !== source.stats?.isDirectory()) throw fileError("another type");
  const [from, to] = [source.file + sep, file + sep];
  if (from.startsWith(to) || to.startsWith(from)) throw fileError("not possible");
}

function refuseRoot({ path }: Place): void {
  if (path === "/") throw fileError("not possible");
}

const actions: Service = {
  lookup(page, type, path: string, kind: "file" | "folder", { create, exclusive }: Options = {}) {
    const place = create ? locate(page.device, type, path) : find(page, type, path);
    if (place.stats && create && exclusive) throw fileError("exists");
    if (place.stats && place.stats.isFile() !== (kind === "file")) throw fileError("another type");
    if (place.stats || !create) return entry(place);
    if (kind === "file") writeFileSync(place.file, "", { flag: "wx" });
    else mkdirSync(place.file);
    return { type: place.type, path: place.path, isFile: kind === "file" };
  },

  list(page, type, path: string) {
    const folder = findExisting(page, type, path);
    const base = folder.path === "/" ? "" : folder.path;
    return readdirSync(folder.file, { withFileTypes: true })
      .filter((found) => found.isFile() || found.isDirectory())
      .map((found) => ({ type, path: `${base}/${found.name}`, isFile: found.isFile() }));
  },

  remove(page, type, path: string) {
    const place = findExisting(page, type, path);
    refuseRoot(place);
    releaseDatabase(page.device, place.file);
    if (place.stats?.isDirectory()) rmdirSync(place.file);
    else unlinkSync(place.file);
  },

  removeRecursively(page, type, path: string) {
    const place = findExisting(page, type, path);
    refuseRoot(place);
    rmSync(place.file, { recursive: true });
  },

  move(page, type, path: string, toType, folder: string, name: string) {
    const source = findExisting(page, type, path);
    refuseRoot(source);
    const place = target(page, toType, folder, name);
    if (place.file !== source.file) {
      checkPlaces(source, place);
      takePlace(page.device, source.file, place.file);
    }
    return { ...entry(source), type: place.type, path: place.path };
  },

  async copy(page, type, path: string, toType, folder: string, name: string) {
    const source = findExisting(page, type, path);
    const place = target(page, toType, folder, name);
    checkPlaces(source, place);
    releaseDatabase(page.device, source.file);
    const isFile = source.stats?.isFile();
    await replace(page.device, place.file, async (part) => {
      if (isFile) await copyFile(source.file, part);
      // For a folder of many files the asynchronous way takes fifteen times as long.
      else cpSync(source.file, part, { recursive: true });
    });
    return { ...entry(source), type: place.type, path: place.path };
  },

  getMetadata(page, type, path: string) {
    const { size, mtimeMs } = statSync(findExisting(page, type, path).file);
    return { size, modificationTime: mtimeMs };
  },

  /** What a phone would keep about a file, such as that backups leave it out, means nothing here. */
  setMetadata(page, type, path: string) {
    return entry(findExisting(page, type, path));
  },

  /** Finds the entry of a local address, which comes encoded. */
  resolve(page, address: string) {
    const { type, path } = partAddress(decoded(address));
    return entry(find(page, type, path));
  },

  requestQuota: (_page, bytes: number) => bytes,
};

export const fileSystem: Service = Object.fromEntries(
  Object.entries(actions).map(([name, action]) => [
    name,
    (page: Page, ...args: unknown[]) => asFileError(() => action(page, ...args)),
  ]),
);
