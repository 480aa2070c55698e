import { Base } from "#toolkit/classes/base";
import { abstractCall } from "#toolkit/classes/define";
import { published } from "#toolkit/classes/publish";
import { MetadataApplier } from "./metadataApplier";
import type { Operation } from "./operation";

type Diff = readonly Operation[];

/** What all pages' settings say: which model they are for. */
export interface Metadata {
  name: string;
  entitySchemaName: string;
}

/** Configures pages as the designer has stored them: each kind of settings has a class that says them in our own terms. */
@published("Quovane.sdk.BaseMetadataApplier")
export class BaseMetadataApplier<M extends Metadata = Metadata> extends Base {
  metadata!: M;
  modelName!: string;

  /** Takes the layers of a page, the oldest first. */
  static applyMetadata(...diffs: Diff[]): void {
    this.create().applyMetadata(diffs);
  }

  applyMetadata(diffs: readonly Diff[]): void {
    const [metadata] = MetadataApplier.applyDiff(diffs) as unknown as M[];
    if (!metadata) return;
    this.metadata = metadata;
    this.modelName = metadata.entitySchemaName;
    this.processMetadata();
  }

  processMetadata(): void {
    abstractCall(this, "processMetadata");
  }
}
