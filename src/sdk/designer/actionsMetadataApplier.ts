import { actions } from "#sdk/actions";
import { published } from "#toolkit/classes/publish";
import { BaseMetadataApplier, type Metadata } from "./baseMetadataApplier";

interface ActionMetadata {
  /** The name of the class that does it, too. */
  name: string;
  title?: string;
}

interface ActionsMetadata extends Metadata {
  items?: ActionMetadata[];
}

@published("Quovane.sdk.ActionsMetadataApplier")
export class ActionsMetadataApplier extends BaseMetadataApplier<ActionsMetadata> {
  override processMetadata(): void {
    for (const config of this.metadata.items ?? []) this.addAction(config);
  }

  /** Record pages offer it, with its title; lists don't. */
  addAction({ name, title }: ActionMetadata): void {
    const action = { name, actionClassName: name, isVisibleInGrid: false, isDisplayTitle: true };
    actions.add(this.modelName, title ? { ...action, title } : action);
  }
}
