import { logger } from "#core/log/logger";
import type { AbstractSummariesData, SummaryItem } from "#data/application/listProviders";
import type { Button } from "#screen/button";
import { isSilence, toldFailureOf } from "#toolkit/answer";
import { type Masked, type TurnOwner, Turns } from "#toolkit/turns";

type Configurable<T> = { setConfig(config: T): unknown };

/** What the totals need of their page, whose operations may be replaced. */
export interface TotalsPage extends TurnOwner {
  getSummariesCount(): Promise<number | null>;
  getSummariesValues(): Promise<readonly SummaryItem[]>;
  getSummariesDataInstance(): Pick<AbstractSummariesData, "getValues">;
  showSummariesPanel(button: Button | null | undefined, isVisible: boolean): unknown;
  updateSummaries(): unknown;
  saveSummariesProfileData(): void;
  getView():
    | {
        getSummariesPanel(): Masked & Configurable<{ hidden?: boolean; data?: readonly SummaryItem[] }>;
        getSummaryButtons(): readonly (Configurable<{ text: string }> | null | undefined)[];
      }
    | undefined;
}

/** Totals over the records of a list, which the user switches on and off. */
export class Totals {
  areEnabled = false;
  private readonly updates: Turns;
  private readonly showings: Turns;

  constructor(private readonly page: TotalsPage) {
    this.updates = new Turns(page);
    this.showings = new Turns(page);
  }

  toggle(button: Button): void {
    this.areEnabled = !this.areEnabled;
    this.page.showSummariesPanel(button, this.areEnabled);
    if (this.areEnabled) this.page.updateSummaries();
    this.page.saveSummariesProfileData();
  }

  /** The buttons say how many totals there are. */
  async show(button: Button | null | undefined, isVisible: boolean): Promise<void> {
    const turn = this.showings.begin();
    const count = isVisible ? await turn.wait(this.page.getSummariesCount()) : null;
    const text = count === null ? "" : String(count);
    const view = this.page.getView();
    for (const each of [button, ...(view?.getSummaryButtons() ?? [])]) each?.setConfig({ text });
    view?.getSummariesPanel().setConfig({ hidden: !count });
  }

  async update(): Promise<void> {
    const panel = this.page.getView()?.getSummariesPanel();
    const turn = this.updates.begin(panel);
    try {
      const data = await turn.wait(this.read());
      panel?.setConfig({ data });
    } finally {
      turn.end();
    }
  }

  /** Where they can't be worked out, the captions stand there alone. */
  private async read(): Promise<readonly SummaryItem[]> {
    try {
      return await this.page.getSummariesValues();
    } catch (error) {
      // Those of other records must not stand there, also where the user is told of the failure elsewhere.
      if (isSilence(error) && !toldFailureOf(error)) throw error;
      logger.error(toldFailureOf(error) ?? error);
      return (await this.page.getSummariesDataInstance().getValues({ useEmptyValues: true })) ?? [];
    }
  }
}
