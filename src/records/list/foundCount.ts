import type { Exception } from "#core/failures/exception";
import { type Answers, isSilence, promised, toldFailureOf } from "#toolkit/answer";
import { type TurnOwner, Turns } from "#toolkit/turns";

/** What the count needs of its page, whose operations may be replaced. */
export interface CountedPage extends TurnOwner {
  readonly folder: { readonly name: string } | null;
  readonly extendedFilters: { readonly filters: { readonly subfilters: readonly unknown[] | null } | null };
  hasExtendedFilters(): boolean;
  hasFolderFilters(): boolean;
  getSummariesCount(): Promise<number | null>;
  getTotalCount(config: Answers<[total: number]> & { failure: (exception: Exception) => void }): void;
  getView():
    | {
        hideResultPanel(): void;
        showResultPanel(
          filters: number,
          folders: number,
          summaries: number | null,
        ): {
          setConfig(config: { title: string }): unknown;
        };
        setFoundResultCount(count: number | null): void;
      }
    | undefined;
}

/** While conditions are chosen, their numbers and that of the records found stand in the place of the search. */
export class FoundCount {
  private readonly showings: Turns;
  private readonly counts: Turns;
  private isFolderNamed = false;

  constructor(private readonly page: CountedPage) {
    this.showings = new Turns(page);
    this.counts = new Turns(page);
  }

  async show(): Promise<void> {
    const { page } = this;
    const turn = this.showings.begin();
    const filters = page.hasExtendedFilters() ? (page.extendedFilters.filters?.subfilters?.length ?? 0) : 0;
    const folders = page.hasFolderFilters() ? 1 : 0;
    this.isFolderNamed = folders > 0;
    if (filters + folders === 0) {
      page.getView()?.hideResultPanel();
      return;
    }
    const summaries = await turn.wait(page.getSummariesCount());
    const panel = page.getView()?.showResultPanel(filters, folders, summaries);
    if (folders > 0) panel?.setConfig({ title: page.folder?.name ?? "" });
  }

  /** A folder that was chosen meanwhile has its name there. */
  async update(): Promise<void> {
    const turn = this.counts.begin();
    const total = await turn.wait(this.read());
    if (!this.isFolderNamed) this.page.getView()?.setFoundResultCount(total);
  }

  /** Null where it couldn't be found out. */
  private async read(): Promise<number | null> {
    try {
      return await promised<number>((answers) => this.page.getTotalCount(answers));
    } catch (error) {
      // What couldn't be counted is unknown, also where the user is told of that elsewhere.
      if (isSilence(error) && !toldFailureOf(error)) throw error;
      return null;
    }
  }
}
