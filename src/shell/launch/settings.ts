/*
 * Turns the stored settings row into the state that sign-in, server information and background
 * synchronization work from. updateSettings loads the row and gives it to readSettings, which
 * copies it into the current user's information before initializeSettings sets up the three
 * services. A caller that already holds a row can begin at readSettings.
 */
import { backgroundSyncService } from "#core/services/backgroundSync";
import { decode } from "#core/texts/json";
import { currentUserInfo } from "#core/user/currentUserInfo";
import { serverInfo } from "#core/user/serverInfo";
import { BackgroundSyncModes } from "#core/vocabulary/enums";
import { systemModels } from "#data/models/systemModels";
import { mobileSettingsManager, type SettingsRow } from "#database/settings/settingsManager";
import { loginManager } from "#remote/signIn/loginManager";
import { type Answers, answer, promised } from "#toolkit/answer";
import { isPlainObject } from "#toolkit/objects";
import type { Core } from "./core";

export interface SettingsUpdate extends Answers {
  /** The columns to take over; else all of them. */
  names?: readonly string[] | null;
}

/** Reads the stored settings for the pages. */
export const settings = {
  updateSettings(this: Core, config: SettingsUpdate): void {
    answer(config, async () => {
      const row = await promised<SettingsRow | null>((answers) => mobileSettingsManager.load(answers));
      this.readSettings(row, config.names);
      return [];
    });
  },

  readSettings(this: Core, row: SettingsRow | null, names?: readonly string[] | null): void {
    if (row) currentUserInfo.saveFromRecord(row, false, names);
    this.initializeSettings(row);
  },

  /** Prepares sign-in, what is known of the server, and the background synchronization. */
  initializeSettings(given: SettingsRow | null): void {
    // Without a stored row a newly created record stands in, so all three services are still
    // initialized.
    const row = given ?? systemModels.SysMobileApplicationSettings.create();
    const scheme = decode(row.get("AuthScheme") ?? "", true);
    loginManager.initialize(isPlainObject(scheme) ? scheme : {});
    serverInfo.initialize(row.get("ProductInfo"));
    const { Never, Always, WiFi } = BackgroundSyncModes;
    // A stored mode of Never outranks the restriction. In every other case the restriction alone
    // decides, so a stored WiFi without it becomes Always.
    const allowed = row.get("RestrictBackgroundMobileData") ? WiFi : Always;
    backgroundSyncService().setMode(row.get("BackgroundSyncMode") === Never ? Never : allowed);
  },
};
