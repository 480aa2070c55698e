import { json } from "#core/failures/json";
import { logger } from "#core/log/logger";
import { settingsManagerService } from "#core/services/settingsManager";
import type { SettingsRecord } from "#core/user/currentUserInfo";
import { run } from "#toolkit/answer";
import { replaceable } from "#toolkit/classes/replaceable";

export interface RevisionQuestion {
  callback: (isAvailable: boolean) => void;
  scope?: unknown;
}

/** The first revision has the number 0. */
function isAhead(settings: SettingsRecord | null): boolean {
  const next = settings?.get("NewApplicationRevision");
  return typeof next === "number" && next > Number(settings?.get("ApplicationRevision"));
}

export const { isNewRevisionAvailable } = replaceable("Quovane.util", {
  /** Whether a structure of the application waits to be used. Where nobody can tell, there is none: start-up goes on. */
  isNewRevisionAvailable({ callback, scope }: RevisionQuestion): void {
    const tell = (isAvailable: boolean) => run(callback, scope, [isAvailable]);
    settingsManagerService().load({
      success: (settings) => tell(isAhead(settings)),
      failure: (exception) => {
        logger.warn(json(exception));
        tell(false);
      },
      cancelled: () => tell(false),
    });
  },
});

/** Each says whether something would be lost if the application started anew now. */
const obstacles: (() => boolean)[] = [];

export function guardRestart(obstacle: () => boolean): void {
  obstacles.push(obstacle);
}

/** A new revision is taken up only when nothing stands in the way; else the next pause or start is as good. */
export function canRestart(): boolean {
  return !obstacles.some((isThere) => isThere());
}
