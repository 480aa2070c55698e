import { mkdirSync } from "node:fs";
import { join } from "node:path";
import type { Company, CompanyOptions } from "./company/company";
import { Files } from "./store/files";
import { Models } from "./store/models";
import { Store } from "./store/store";

/** Stores as companies begin them: each is made once and then copied, which takes a moment instead of seconds. */
export class Beginnings {
  readonly files: Files;
  private readonly made = new Map<Company, Map<string, string>>();
  private count = 0;

  constructor(private readonly folder: string) {
    this.files = new Files(join(folder, "files"));
  }

  /** The file of a store with a company's records. */
  of(company: Company, options: CompanyOptions): string {
    const known = this.made.get(company) ?? new Map<string, string>();
    this.made.set(company, known);
    const choice = JSON.stringify([options.seed, options.size, options.now.toISOString().slice(0, 10)]);
    const file = known.get(choice) ?? this.make(company, options);
    known.set(choice, file);
    return file;
  }

  private make(company: Company, options: CompanyOptions): string {
    mkdirSync(this.folder, { recursive: true });
    const file = join(this.folder, `${this.count++}.db`);
    const now = () => options.now.getTime();
    Store.create({ file, models: new Models(company.models), files: this.files, now }, company.rows(options)).close();
    return file;
  }
}
