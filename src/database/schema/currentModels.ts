import { currentUserInfo } from "#core/user/currentUserInfo";
import { promised } from "#toolkit/answer";
import { MetadataManagerFactory } from "./metadataFactory";
import type { MetadataManager, ModelMetadataMap } from "./metadataManager";

/** A revision never changes, and has a file for each model: they are read once. */
let known: { readonly revision: number; readonly models: Promise<ModelMetadataMap> } | null = null;

/** The models of the revision in use; none before the first. */
export async function readCurrentModels(): Promise<ModelMetadataMap> {
  const revision = currentUserInfo.getCurrentRevision();
  if (revision === null) return new Map();
  if (known?.revision !== revision) {
    const reading = { revision, models: readModels(revision) };
    known = reading;
    reading.models.catch(() => {
      if (known === reading) known = null;
    });
  }
  return known.models;
}

async function readModels(revision: number): Promise<ModelMetadataMap> {
  const metadata = await promised<MetadataManager>((answers) =>
    MetadataManagerFactory.createFromRevision({ revision, ...answers }),
  );
  return metadata.getMetadataForAllModels();
}

/** For who has made a revision: when the device was wiped, there was another with its number before. */
export function forgetCurrentModels(): void {
  known = null;
}
