import type { List } from "#controls/list/list";
import type { BaseModel } from "#data/models/baseModel";
import { writeWhereRead } from "#data/proxies/deviceOrServer";
import { QueryConfig } from "#data/queries/queryConfig";
import { published } from "#toolkit/classes/publish";
import { ListPage } from "./listPage";
import type { Grid } from "./listPageView";

/** A list in whose rows some columns can be changed. Each change is saved at once, by itself. */
@published("Quovane.controller.BaseEditGridPage")
export class EditListPage extends ListPage {
  /** What heads the rows, as it was configured or is usual. */
  private ownTitle: string | null = null;

  override initializeGrid(grid: Grid): void {
    super.initializeGrid(grid);
    this.ownTitle = (grid as List).title ?? null;
    grid.on("itemvaluechange", "onItemValueChange", this);
  }

  override getGridTitle(): string | null {
    return super.getGridTitle() ?? this.ownTitle;
  }

  /** The record has the new value already. */
  async onItemValueChange(_list: Grid, _row: unknown, record: BaseModel, columnName: string): Promise<void> {
    await writeWhereRead(record);
    record.save({
      isCancelable: !this.useOptimisticEditing(),
      queryConfig: QueryConfig.create({ modelName: record.modelName, columns: [columnName] }),
      failure: this.onViewError,
      scope: this,
    });
  }
}
