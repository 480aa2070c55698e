import { Base } from "#toolkit/classes/base";
import { options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import { deepEquals, ownValue } from "#toolkit/objects";
import {
  type AppMetadata,
  type Difference,
  type GeneratedPage,
  isGeneratedPage,
  type Mark,
  type Marks,
  type Section,
  sections,
} from "./appMetadata";

/** The texts come with the application: this item is never fetched. */
const ownTexts = "sysstrings";

export function noDifference(): Difference {
  const none = () => ({ new: [], modified: [], unchanged: [] });
  return { sys: none(), models: none(), sourcecode: none() };
}

/** What has to be fetched, generated and copied to get from the old marks to the new ones. */
export function compareMarks(old: Marks, current: Marks): Difference {
  const difference = noDifference();
  for (const section of sections) {
    const changes = difference[section];
    for (const [name, mark] of Object.entries(current[section] ?? {})) {
      if (name === ownTexts) continue;
      const known = ownValue(old[section] ?? {}, name) as Mark | undefined;
      if (known && isSame(known, mark)) changes.unchanged.push(name);
      else if (isGeneratedPage(mark)) changes.new.push(Object.assign(mark, { name }));
      else if (!known || isGeneratedPage(known)) changes.new.push(name);
      else changes.modified.push(name);
    }
  }
  return difference;
}

function isSame(known: Mark, mark: Mark): boolean {
  if (Array.isArray(known) && Array.isArray(mark)) return deepEquals(known, mark);
  if (isGeneratedPage(known) || isGeneratedPage(mark)) return isGeneratedPage(known) && isGeneratedPage(mark);
  // No moment equals itself where there is none.
  return momentOf(known) === momentOf(mark);
}

function momentOf(mark: Mark): number {
  const { modifiedOn } = mark as { modifiedOn?: unknown };
  return typeof modifiedOn === "string" ? Date.parse(modifiedOn) : Number.NaN;
}

/** What should be copied but isn't there has to come anew. */
export function withoutMissing(
  difference: Difference,
  current: Marks,
  isThere: (section: Section, name: string) => boolean,
): Difference {
  const result = noDifference();
  for (const section of sections) {
    const changes = difference[section];
    const missing = changes.unchanged.filter((name) => !isThere(section, name));
    const isGenerated = (name: string) => isGeneratedPage(ownValue(current[section] ?? {}, name));
    const pages = missing.filter(isGenerated).map((name) => ({ ...(current[section]?.[name] as GeneratedPage), name }));
    result[section] = {
      new: [...changes.new, ...pages],
      modified: [...changes.modified, ...missing.filter((name) => !isGenerated(name))],
      unchanged: changes.unchanged.filter((name) => !missing.includes(name)),
    };
  }
  return result;
}

export function isNothingChanged(difference: Difference): boolean {
  return sections.every((section) => difference[section].new.length + difference[section].modified.length === 0);
}

/** Finds what a server's structure changes in the stored one. */
@published("Quovane.Sync.AppMetadataBaseComparer")
export class AppMetadataBaseComparer extends options(Base, {
  oldMetadata: null as AppMetadata | null | undefined,
  newMetadata: null as AppMetadata | null,
}) {
  /** Which way to compare is up to the server. */
  static createComparer(config: { oldMetadata?: AppMetadata | null; newMetadata: AppMetadata }) {
    return config.newMetadata.version === 2
      ? AppMetadataV2Comparer.create(config)
      : AppMetadataV1Comparer.create(config);
  }

  calculateDifference(): Difference {
    return noDifference();
  }

  /** Whether there is nothing to be done; no answer means that there is. */
  areEqual(_difference?: Difference): boolean | undefined {
    return undefined;
  }
}

/** Servers that don't tell what has changed: everything counts as new, each time. */
@published("Quovane.Sync.AppMetadataV1Comparer")
export class AppMetadataV1Comparer extends AppMetadataBaseComparer {
  override calculateDifference(): Difference {
    const difference = noDifference();
    for (const section of sections) {
      difference[section].new = (this.newMetadata?.[section] ?? []).filter((name) => name !== ownTexts);
    }
    return difference;
  }
}

@published("Quovane.Sync.AppMetadataV2Comparer")
export class AppMetadataV2Comparer extends AppMetadataBaseComparer {
  oldAttachedMetadata: Marks = {};
  newAttachedMetadata: Marks = {};
  difference: Difference = noDifference();

  override calculateDifference(): Difference {
    this.oldAttachedMetadata = this.oldMetadata?.attachedMetadata ?? {};
    this.newAttachedMetadata = this.newMetadata?.attachedMetadata ?? {};
    this.difference = compareMarks(this.oldAttachedMetadata, this.newAttachedMetadata);
    return this.difference;
  }

  override areEqual(difference: Difference = this.calculateDifference()): boolean {
    return isNothingChanged(difference);
  }
}
