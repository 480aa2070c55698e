import { application } from "#core/startup/application";
import { type BackgroundSyncMode, BackgroundSyncModes, ConnectionTypes } from "#core/vocabulary/enums";
import { Connection } from "#device/facades/connection";
import { singleton } from "#toolkit/classes/publish";
import { Evented } from "#toolkit/events";
import { synchronizeData } from "../entry/synchronize";
import { RunTypes } from "../runs/syncRun";

/** When the application may synchronize by itself. */
class BackgroundSyncManager extends Evented {
  mode: BackgroundSyncMode | undefined;

  /** Takes a mode as the settings have it. */
  setMode(given: unknown): void {
    const mode = Number.parseInt(String(given), 10) as BackgroundSyncMode;
    if (!mode || mode === this.mode) return;
    this.mode = mode;
    this.updateBackgroundMode();
  }

  getMode(): BackgroundSyncMode | undefined {
    return this.mode;
  }

  /** For scripts that want to hear of a new mode. */
  updateBackgroundMode(): void {}

  reset(): void {
    this.mode = undefined;
  }

  addActivationListeners(): void {
    application.on("pause", "onPause", this);
    application.on("resume", "onResume", this);
  }

  removeActivationListeners(): void {
    application.un("pause", "onPause", this);
    application.un("resume", "onResume", this);
  }

  /** Uses the time in which nobody looks; the user may stop it by synchronizing. */
  onPause(): void {
    if (this.mode === BackgroundSyncModes.WiFi && Connection.getType() !== ConnectionTypes.WiFi) return;
    const runType = RunTypes.Service;
    synchronizeData({ checkIfSyncStarted: true, isCancelable: true, runType, ignoreNotifications: true });
  }

  onResume(): void {}
}

export const backgroundSyncManager = singleton(BackgroundSyncManager, "Quovane.Sync.BackgroundSyncManager");
