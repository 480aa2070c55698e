/*
 * Builds one DELETE statement from a model and an optional filter; the table and the condition
 * share one alias manager, so both call the table by the same alias.
 */
import type { Filter } from "#data/filters/filter";
import type { BaseModelClass } from "#data/models/baseModel";
import { Base } from "#toolkit/classes/base";
import { published } from "#toolkit/classes/publish";
import { AliasManager } from "./aliasManager";
import { WhereBuilder } from "./whereBuilder";

/** Writes the statement that erases the rows that a filter selects: without one, all of them. */
@published("Quovane.Sql.DeleteBuilder")
export class DeleteBuilder extends Base {
  override construct(): void {}

  static build(config: { model: BaseModelClass; filter?: Filter | null }): string {
    return this.create().build(config);
  }

  build({ model, filter }: { model: BaseModelClass; filter?: Filter | null }): string {
    const aliasManager = AliasManager.of(model);
    const condition = WhereBuilder.build({ filter, model, aliasManager });
    // An empty condition stays empty text here, so the blank is written only where a condition
    // follows it.
    return `DELETE FROM ${aliasManager.getPrimaryModelAlias().expr}${condition && ` ${condition}`}`;
  }
}
