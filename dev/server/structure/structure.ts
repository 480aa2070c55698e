import { createHash } from "node:crypto";
import type { Configuration } from "../company/company";
import type { Model } from "../store/model";
import type { Models } from "../store/models";
import { describeModel, textIn } from "./describe";
import { orderModels } from "./order";

/** What clients need whatever is configured. */
const requiredModels = ["Account", "Contact", "SysAdminUnit", "SysImage"];

/** Changes of the configuration since the start. */
export interface StructureChanges {
  /** Models that are new or replace one of the same name. */
  readonly models: readonly Model[];
  /** Modules by name, null for one that is gone. */
  readonly modules: Readonly<Record<string, string | null>>;
  /** Packages that follow those of the company. */
  readonly manifest: readonly object[];
  /** Models that clients don't get. */
  readonly without: readonly string[];
}

export const unchanged: StructureChanges = { models: [], modules: {}, manifest: [], without: [] };

/** The application that clients download: its table of contents and its items. */
export class Structure {
  constructor(
    private readonly models: Models,
    private readonly configuration: Configuration,
    private readonly changes: StructureChanges = unchanged,
    private readonly workplace = "",
  ) {}

  /** The script that hands over the manifest. Its titles stand in no table of texts, so it brings them. */
  manifest(culture: string): string {
    const titles = Object.entries(this.configuration.titles).map(
      ([key, captions]) =>
        `LocalizableStrings[${JSON.stringify(key)}] = ${JSON.stringify(textIn(captions, culture))};\n`,
    );
    return `${titles.join("")}Quovane.ApplicationConfig.load(${JSON.stringify(this.packages, null, 1)});\n`;
  }

  module(name: string): string | undefined {
    return this.modules.get(name);
  }

  /** The metadata of a model, or undefined where there is none. */
  model(name: string, culture: string): object | undefined {
    return this.models.has(name) ? describeModel(this.models, this.models.get(name), culture) : undefined;
  }

  /** The table of contents, with a mark for each item by which clients see whether it has changed. */
  contents() {
    const models = this.usedModels();
    const { order, loops } = orderModels(models);
    const pages = Object.entries(this.configuration.generatedPages).filter(([name]) => !this.modules.has(name));
    return {
      version: 2,
      sys: ["appmanifest"],
      models: models.map(({ name }) => name),
      sourcecode: [...this.modules.keys(), ...pages.map(([name]) => name)],
      attachedMetadata: {
        sys: { appmanifest: changeOf(JSON.stringify([this.packages, this.configuration.titles])) },
        models: Object.fromEntries(models.map((model) => [model.name, [hashOf(JSON.stringify(model)), "1"]])),
        sourcecode: {
          ...Object.fromEntries(Array.from(this.modules, ([name, text]) => [name, changeOf(text)])),
          ...Object.fromEntries(pages.map(([name, page]) => [name, { autogenerate: true, ...page }])),
        },
      },
      modelTopologicalOrder: order,
      modelLoops: loops,
    };
  }

  private get packages(): readonly object[] {
    const { manifest, without } = this.changes;
    const Models = Object.fromEntries(without.map((name) => [name, true]));
    const removal = { Remove: { Models, SyncOptions: { ModelDataImportConfig: without } } };
    const { workplaces = {}, manifest: common } = this.configuration;
    const own = Object.hasOwn(workplaces, this.workplace) ? workplaces[this.workplace] : undefined;
    return [...common, ...(own ? [own] : []), ...manifest, ...(without.length > 0 ? [removal] : [])];
  }

  private get modules(): ReadonlyMap<string, string> {
    const modules = Object.entries({ ...this.configuration.modules, ...this.changes.modules });
    return new Map(modules.filter((entry): entry is [string, string] => entry[1] !== null));
  }

  /** The models that manifest and modules name, and all to which these refer. */
  private usedModels() {
    const configured = [JSON.stringify(this.packages), ...this.modules.values()].join("\n");
    const used = new Set(requiredModels);
    for (const [, name = ""] of configured.matchAll(/["'](\w+)["']/g)) if (this.models.has(name)) used.add(name);
    for (const name of used) {
      for (const { referenceSchemaName: target } of this.models.get(name).columns) if (target) used.add(target);
    }
    const left = [...used].filter((name) => !this.changes.without.includes(name));
    return left.sort().map((name) => this.models.get(name));
  }
}

/** The day of an item's last change, as clients see it: each content has one of its own, so that none needs to be kept. */
function changeOf(content: string): { modifiedOn: string } {
  const seconds = Number.parseInt(hashOf(content).slice(0, 6), 16);
  return { modifiedOn: new Date(Date.UTC(2026, 0, 1) + seconds * 1000).toISOString() };
}

function hashOf(content: string): string {
  return createHash("sha1").update(content).digest("hex").slice(0, 12);
}
