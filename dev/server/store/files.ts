import { createHash } from "node:crypto";
import { existsSync, mkdirSync, renameSync, writeFileSync } from "node:fs";
import { join } from "node:path";

/**
 * Values of binary columns, each a file that is named after its content and never changes. So copies of a store share them,
 * and no large value has to pass through the engine.
 */
export class Files {
  /** Values that aren't in the folder are those of another, which is left as it is. */
  constructor(
    private readonly folder: string,
    private readonly others?: Files,
  ) {}

  /** Keeps a value; answers the name by which the store knows it. */
  keep(value: Uint8Array): string {
    const name = createHash("sha1").update(value).digest("hex");
    if (!existsSync(this.path(name))) {
      const path = join(this.folder, name);
      mkdirSync(this.folder, { recursive: true });
      writeFileSync(`${path}-new`, value);
      renameSync(`${path}-new`, path);
    }
    return name;
  }

  path(name: string): string {
    const own = join(this.folder, name);
    return this.others && !existsSync(own) ? this.others.path(name) : own;
  }
}
