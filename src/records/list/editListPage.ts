import type { List } from "#controls/list/list";
import type { Exception } from "#core/failures/exception";
import type { BaseModel } from "#data/models/baseModel";
import { endHolds, findHold, letWrite } from "#data/models/holds";
import { hasInput, isChangedSince, noteInput } from "#data/models/userInput";
import { writeWhereRead } from "#data/proxies/deviceOrServer";
import { QueryConfig } from "#data/queries/queryConfig";
import { isSilence, promised } from "#toolkit/answer";
import { published } from "#toolkit/classes/publish";
import { Turns } from "#toolkit/turns";
import { ListPage } from "./listPage";
import type { Grid } from "./listPageView";

/** A list in whose rows some columns can be changed. Each change is saved at once, by itself. */
@published("Quovane.controller.BaseEditGridPage")
export class EditListPage extends ListPage {
  /** What heads the rows, as it was configured or is usual. */
  private ownTitle: string | null = null;
  /** The records of the changes that are on their way. */
  private readonly underWay: BaseModel[] = [];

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
    noteInput(record, columnName);
    await this.saveRow(record);
  }

  /**
   * Sends what was typed there, with what couldn't be saved before: after a save, all counts as saved. Ends when the server has
   * answered, whatever it said.
   */
  private async saveRow(record: BaseModel): Promise<void> {
    this.underWay.push(record);
    try {
      await writeWhereRead(record);
      const isTyped = (name: string) => isChangedSince(record, name, 0) && record.isUnsent(name);
      const columns = Object.keys(record.modified).filter(isTyped);
      // An earlier change may have taken this one along.
      if (columns.length === 0) return;
      const queryConfig = QueryConfig.create({ modelName: record.modelName, columns });
      // Who has left the list hears of a failure, too.
      await promised((answers) => record.save({ isCancelable: false, queryConfig, ...answers }));
    } catch (error) {
      if (!isSilence(error)) this.onViewError(error as Exception);
    } finally {
      this.underWay.splice(this.underWay.indexOf(record), 1);
    }
  }

  // What couldn't be saved

  /** The rows that come anew don't have it: it is sent once more before. */
  override async beforeLoadData(): Promise<void> {
    const turn = new Turns(this).begin();
    await turn.wait(Promise.all(this.findUnsaved().map((record) => this.saveRow(record))));
    await turn.wait(super.beforeLoadData());
  }

  private findUnsaved(): BaseModel[] {
    const rows = (this.getStore()?.getRange() ?? []) as BaseModel[];
    return rows.filter((record) => hasInput(record) && !this.underWay.includes(record));
  }

  /** A script that runs before the record is written may never answer. */
  private findHeld(): BaseModel[] {
    return this.underWay.filter((record) => hasInput(record) && findHold(record));
  }

  holdsInput(): boolean {
    return this.findUnsaved().length > 0 || this.findHeld().length > 0;
  }

  isSaving(): boolean {
    return this.underWay.length > 0;
  }

  async saveInput(): Promise<boolean> {
    const held = this.findHeld().map(letWrite);
    await Promise.all([...held, ...this.findUnsaved().map((record) => this.saveRow(record))]);
    return this.holdsInput();
  }

  dropInput(): void {
    const unsaved = [...this.findUnsaved(), ...this.findHeld()];
    for (const record of unsaved) {
      endHolds(record);
      record.reject();
    }
  }
}
