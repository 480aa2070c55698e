import { getCurrentTimezoneOffsetInMinutes } from "#core/dates/zones";
import { logger } from "#core/log/logger";
import { systemData } from "#database/local/systemData";
import { environment } from "#toolkit/environment";

const key = "SessionClock";
const minute = 60_000;
let told: number | null = null;
let written: Promise<void> = Promise.resolve();
let readAt = Number.NaN;

/**
 * The clock that the last sign-in told the server of. Unless the application works in UTC, all date-times come as that clock
 * shows them, also those of the other half of the year.
 */
export const sessionClock = {
  /** Minutes from that clock to UTC. Where the server was told of none, the device's own clock has to do. */
  getOffset: (): number => told ?? getCurrentTimezoneOffsetInMinutes(),

  /** Somebody has signed in; nobody waits until that is written down. */
  note(offset: number | null): void {
    told = offset;
    written = systemData
      .setValue(key, offset === null ? "" : String(offset))
      .catch((error) => void logger.error(error));
  },

  /**
   * The pages of the application share one session: another one may have signed in, or this one before it was opened anew.
   * That tells the server of the device's clock. As long as that is the session's, a look now and then is enough.
   */
  async refresh(): Promise<void> {
    const now = environment.now();
    const isRecent = Math.abs(now - readAt) < minute;
    if (isRecent && this.getOffset() === getCurrentTimezoneOffsetInMinutes()) return;
    const last = written;
    await last;
    const stored = await systemData.getValue(key);
    if (written !== last) return;
    if (typeof stored === "string") told = stored === "" ? null : Number(stored);
    readAt = now;
  },
};
