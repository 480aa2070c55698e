import { messageBox } from "#controls/messages/messageBox";
import type { Exception } from "#core/failures/exception";
import { ItemNotFoundException } from "#core/failures/exceptions";
import type { FolderType } from "#core/vocabulary/pages";
import type { AbstractFoldersData } from "#data/application/listProviders";
import { Connection } from "#device/facades/connection";
import { isSilence, promised } from "#toolkit/answer";
import { type Masked, type TurnOwner, Turns } from "#toolkit/turns";

/** A folder as it is kept. */
export interface FolderDescription {
  readonly id: unknown;
  readonly name: string;
  readonly type: FolderType;
  readonly parent: FolderDescription | null;
}

/** What the choice needs of its page, whose operations may be replaced. */
export interface FolderPage extends TurnOwner, Masked {
  /** Answers a failure after which the folder before is in force again. */
  initializeFolderFilters(): Promise<Exception | null>;
  getFoldersDataInstance(): Pick<AbstractFoldersData, "getFilters">;
  getCancellationId(key: string): string;
  saveFolderProfileData(): void;
  updateResultPanel(): unknown;
  loadData(): unknown;
}

/** The folder that a list's user has chosen, and the conditions that leave only its records. The server says which these are. */
export class FolderChoice {
  folder: FolderDescription | null = null;
  filters: unknown = null;
  /** The folder whose conditions `filters` are. */
  private inForce: FolderDescription | null = null;
  private readonly choices: Turns;
  private readonly requests: Turns;

  constructor(private readonly page: FolderPage) {
    this.choices = new Turns(page);
    this.requests = new Turns(page);
  }

  /** Takes a folder, or null for none, and has the list follow. */
  async choose(folder: FolderDescription | null): Promise<void> {
    const turn = this.choices.begin();
    this.folder = folder;
    const exception = await turn.wait(this.page.initializeFolderFilters());
    if (exception) {
      messageBox.showException(exception);
      return;
    }
    this.page.updateResultPanel();
    this.page.loadData();
    this.page.saveFolderProfileData();
  }

  /**
   * Asks for the conditions of the folder that was chosen. One that is gone is forgotten; after another failure, which is
   * answered, the folder before it is in force again. Answers even when overtaken: a list that is opened goes on without it.
   */
  async askForFilters(): Promise<Exception | null> {
    const { folder, page } = this;
    if (!folder || !Connection.isOnline()) {
      this.drop();
      return null;
    }
    const { id: folderId, type: folderType } = folder;
    const cancellationId = page.getCancellationId("initFolderFilters");
    const turn = this.requests.begin(page);
    try {
      this.filters = await turn.wait(
        promised<unknown>((answers) =>
          page.getFoldersDataInstance().getFilters({ folderId, folderType, cancellationId, ...answers }),
        ),
      );
      this.inForce = folder;
    } catch (error) {
      if (!turn.isCurrent()) return null;
      if (isSilence(error)) throw error;
      if (!(error instanceof ItemNotFoundException)) {
        this.folder = this.inForce;
        return error as Exception;
      }
      this.drop();
      page.saveFolderProfileData();
    } finally {
      turn.end();
    }
    return null;
  }

  /** No folder is chosen any more, not even the one whose conditions are under way. */
  forget(): void {
    this.choices.cancel();
    this.drop();
  }

  private drop(): void {
    this.requests.cancel();
    this.folder = this.inForce = null;
    this.filters = null;
  }
}
