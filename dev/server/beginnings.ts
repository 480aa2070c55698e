import { createHash } from "node:crypto";
import { existsSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, renameSync, rmSync, statSync } from "node:fs";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { fileURLToPath } from "node:url";
import { company as demo } from "./company";
import type { Company, CompanyOptions } from "./company/company";
import { Files, writeOnce } from "./store/files";
import { Models } from "./store/models";
import { Store } from "./store/store";

const program = fileURLToPath(import.meta.url);
const isBuilt = program.endsWith(".js");
const hash = (text: string | Buffer) => createHash("sha1").update(text).digest("hex");

/** Where each company's beginnings lie. */
const folders = new Map<Company, string>();

/**
 * The demo company's beginnings are made once for the code that makes them: in the project's build, where all programs and test
 * runs find them. Those of other companies go with their servers.
 */
function folderOf(company: Company): string {
  const folder =
    folders.get(company) ?? (company === demo ? demoFolder() : mkdtempSync(join(tmpdir(), "quovane-company-")));
  folders.set(company, folder);
  return folder;
}

/** A server of the company has ended: what only it needed is made again if there is another. */
export function forgetBeginnings(company: Company): void {
  const folder = folders.get(company);
  if (!folder || company === demo) return;
  folders.delete(company);
  rmSync(folder, { recursive: true, force: true });
}

function demoFolder(): string {
  const all = join(dirname(program), isBuilt ? ".." : "../../build", "company");
  const sources = readdirSync(dirname(program), { recursive: true, encoding: "utf8" }).filter((name) =>
    /(?<!\.test)\.ts$/.test(name),
  );
  const code = isBuilt ? [program] : sources.sort().map((name) => join(dirname(program), name));
  const folder = join(all, hash(code.map((file) => hash(readFileSync(file))).join()));
  mkdirSync(folder, { recursive: true });
  const yesterday = Date.now() - 24 * 3600_000;
  for (const name of readdirSync(all)) {
    const old = join(all, name);
    if (old !== folder && statSync(old).mtimeMs < yesterday) rmSync(old, { recursive: true, force: true });
  }
  return folder;
}

/** The file of a store with the records that a company begins with: it takes a moment to copy, and seconds to make. */
export function beginningOf(company: Company, { seed, size, now }: CompanyOptions): string {
  const day = hash(`${now.toDateString()} ${now.getTimezoneOffset()}`).slice(0, 8);
  const file = join(folderOf(company), `${seed}-${size}-${day}.db`);
  if (existsSync(file)) return file;
  const part = `${file}-${process.pid}`;
  const options = { file: part, models: new Models(company.models), now: () => now.getTime() };
  const files = new Files(undefined, company.makeFile);
  Store.create({ ...options, files }, company.rows({ seed, size, now })).close();
  renameSync(part, file);
  return file;
}

/** A file of the company's records, which is made when it is first asked for. */
export function fileOf(company: Company, text: string): Uint8Array {
  const path = join(folderOf(company), hash(text));
  if (!existsSync(path)) writeOnce(path, company.makeFile(text));
  return readFileSync(path);
}
