import { getFilterName } from "#controls/filters/filterColumn";
import { serializer } from "#core/serializing/serializer";
import { mobileProfileManager } from "#database/local/profileManager";
import { isSilence, promised } from "#toolkit/answer";
import { Base } from "#toolkit/classes/base";
import type { FolderDescription } from "./folderChoice";
import type { ExtendedFiltersChoice, ListPage } from "./listPage";

type ProfileProperty = "ExtendedFilters" | "FolderData" | "AreSummariesEnabled";
/** The stored choices, each as text, by key. */
export type ProfileValues = Readonly<Record<string, { get(column: "Value"): unknown }>>;

/** What the user has chosen for a list stays for the next time. The lists of details have choices of their own. */
export class ListProfile extends Base {
  getProfileDataKey(this: ListPage, property: string): string {
    return `${property}${this.getDetailConfig()?.name ?? this.getModelName()}`;
  }

  /** Calls back with the stored choices, or with none where they can't be read. */
  async loadProfileData(this: ListPage, callback: (values: ProfileValues) => unknown): Promise<void> {
    const properties: [ProfileProperty, boolean][] = [
      ["ExtendedFilters", this.getIsExtendedFiltersEnabled()],
      ["FolderData", this.shouldUseFolderFilters()],
      ["AreSummariesEnabled", this.shouldUseSummaries()],
    ];
    const keys = properties.filter(([, isUsed]) => isUsed).map(([property]) => this.getProfileDataKey(property));
    const cancellationId = this.getCancellationId("profile");
    let values: ProfileValues = {};
    try {
      values = await promised<ProfileValues>((answers) =>
        mobileProfileManager.loadRecords({ keys, cancellationId, ...answers }),
      );
    } catch (error) {
      if (isSilence(error)) throw error;
    }
    await callback(values);
  }

  /** The folder is waited for: without its filters the list would show other records. */
  async onProfileDataLoaded(this: ListPage, values: ProfileValues): Promise<void> {
    const find = (property: ProfileProperty) => values[this.getProfileDataKey(property)]?.get("Value");
    const chosen = find("ExtendedFilters");
    if (chosen) {
      const { filters, values } = serializer.deserialize(chosen) as ExtendedFiltersChoice;
      // By a column that the configuration has no more, nothing could be read.
      const present = Object.entries(values ?? {}).filter(([name]) => {
        const isPresent = this.modelClass.ColumnConfigs.containsKey(name);
        if (!isPresent) filters?.deleteFilter(getFilterName(name));
        return isPresent;
      });
      this.setExtendedFilters(filters, values && Object.fromEntries(present));
    }
    const folder = find("FolderData");
    if (folder) {
      this.folder = serializer.deserialize(folder) as FolderDescription;
      await this.initializeFolderFilters();
    }
    if (find("AreSummariesEnabled") === "true") {
      this.areSummariesEnabled = true;
      this.showSummariesPanel(this.getView()?.summaryButton, true);
    }
  }

  /** Nobody waits for it. What can't be written is as it was the next time. */
  saveProfileData(this: ListPage, property: ProfileProperty, value: unknown): void {
    mobileProfileManager.saveData({ key: this.getProfileDataKey(property), value, failure: () => {} });
  }
}
