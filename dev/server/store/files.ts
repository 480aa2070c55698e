import { createHash } from "node:crypto";
import { existsSync, mkdirSync, renameSync, writeFileSync } from "node:fs";
import { join } from "node:path";

/**
 * Values of binary columns, each a file that is named after its content and never changes. So copies of a store share them,
 * and no large value has to pass through the engine.
 */
export class Files {
  constructor(private readonly folder: string) {
    mkdirSync(folder, { recursive: true });
  }

  /** Keeps a value; answers the name by which the store knows it. */
  keep(value: Uint8Array): string {
    const name = createHash("sha1").update(value).digest("hex");
    const path = this.path(name);
    if (!existsSync(path)) {
      writeFileSync(`${path}-new`, value);
      renameSync(`${path}-new`, path);
    }
    return name;
  }

  path(name: string): string {
    return join(this.folder, name);
  }
}
