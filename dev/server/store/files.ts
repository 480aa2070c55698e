import { createHash } from "node:crypto";
import { existsSync, mkdirSync, readFileSync, renameSync, writeFileSync } from "node:fs";
import { join } from "node:path";

/** Values of binary columns. Small ones stand in the column itself, as text. */
const [inColumn, inFolder] = ["data:", "file:"] as const;
const longestInColumn = 4096;

/**
 * Keeps the large values of binary columns in files, so that neither the engine nor a copy of the store has to carry them. Each is
 * named after its content and never changes: copies of a store share them.
 */
export class Files {
  /** `make` gives the file for which any other text stands. Without a folder all values stay in their columns. */
  constructor(
    private readonly folder: string | undefined,
    private readonly make: (text: string) => Uint8Array,
  ) {}

  /** Keeps a value; answers what stands for it in the column. */
  keep(value: Uint8Array): string {
    if (!this.folder || value.length <= longestInColumn) return inColumn + Buffer.from(value).toString("base64");
    const name = createHash("sha1").update(value).digest("hex");
    writeOnce(join(this.folder, name), value);
    return inFolder + name;
  }

  read(text: string): Uint8Array {
    if (text.startsWith(inColumn)) return Buffer.from(text.slice(inColumn.length), "base64");
    if (this.folder && text.startsWith(inFolder)) return readFileSync(join(this.folder, text.slice(inFolder.length)));
    return this.make(text);
  }
}

/** Writes a file that is never there in part, also where others write the same. */
export function writeOnce(path: string, value: Uint8Array): void {
  if (existsSync(path)) return;
  mkdirSync(join(path, ".."), { recursive: true });
  const part = `${path}-${process.pid}`;
  writeFileSync(part, value);
  renameSync(part, path);
}
