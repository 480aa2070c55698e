import { closeSync, mkdirSync, openSync, writeSync } from "node:fs";
import { open, writeFile } from "node:fs/promises";
import { dirname, join } from "node:path";
import { strToU8, Unzip, type UnzipFile, UnzipInflate, zipSync } from "fflate";
import { findFileAsWritten, partAddress } from "../files/addresses";
import { checkNames, fileError, locate } from "../files/paths";
import { replace } from "../files/replace";
import type { Service } from "./service";

export const zip: Service = {
  /** Makes an archive with one entry of a file that exists. */
  async createZip({ device }, address: string, text: string, name: string) {
    checkNames(name);
    const { file } = findFileAsWritten(device, address);
    await replace(device, file, (part) => writeFile(part, zipSync({ [name]: strToU8(text) })));
  },

  /** Unpacks an archive into a folder beside it that has its name, whole or not at all; answers the folder. */
  async unpackZip({ device }, folder: string, fileName: string) {
    const archive = findFileAsWritten(device, `${folder}/${fileName}`);
    const name = fileName.replace(/\.[^.]*$/, "") || fileName;
    const place = locate(device, archive.type, `${partAddress(folder).path}/${name === fileName ? `${name}_` : name}`);
    await replace(device, place.file, (part) => unpack(archive.file, part));
    return `${folder}/${place.path.slice(place.path.lastIndexOf("/") + 1)}`;
  },
};

/** Reads an archive in pieces and writes each entry as it comes. */
async function unpack(archive: string, folder: string): Promise<void> {
  mkdirSync(folder);
  const unfinished = new Set<number>();
  let failure: unknown;
  const unzip = new Unzip((entry) => {
    try {
      const file = placeOf(folder, entry);
      if (!file) return;
      const handle = openSync(file, "wx");
      unfinished.add(handle);
      entry.ondata = (error, data, isLast) => {
        failure ??= error;
        if (data) writeSync(handle, data);
        if (!isLast) return;
        closeSync(handle);
        unfinished.delete(handle);
      };
      entry.start();
    } catch (error) {
      failure ??= error;
    }
  });
  unzip.register(UnzipInflate);
  const source = await open(archive);
  try {
    let isFirst = true;
    for await (const piece of source.createReadStream({ autoClose: false })) {
      if (isFirst && piece.toString("latin1", 0, 2) !== "PK") throw "The file is no archive";
      isFirst = false;
      unzip.push(piece);
      if (failure) throw failure;
    }
    unzip.push(new Uint8Array(0), true);
    if (failure) throw failure;
    if (isFirst || unfinished.size > 0) throw "The archive is not complete";
  } finally {
    for (const handle of unfinished) closeSync(handle);
    await source.close();
  }
}

/** The file that an entry becomes, none for a folder. A name that would lead out of the folder is refused. */
function placeOf(folder: string, { name }: UnzipFile): string | undefined {
  if (/^[/\\]|^[a-z]:/i.test(name)) throw fileError("bad name");
  const path = name.replaceAll("\\", "/");
  checkNames(path);
  const file = join(folder, path);
  mkdirSync(path.endsWith("/") ? file : dirname(file), { recursive: true });
  return path.endsWith("/") ? undefined : file;
}
