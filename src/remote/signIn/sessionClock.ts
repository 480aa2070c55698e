import { getCurrentTimezoneOffsetInMinutes } from "#core/dates/zones";
import { logger } from "#core/log/logger";
import { systemData } from "#database/local/systemData";

const key = "SessionClock";
let told: number | null = null;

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
    systemData.setValue(key, offset === null ? "" : String(offset)).catch((error) => logger.error(error));
  },

  /** The pages of the application share one session: another one may have signed in, or this one before it was opened anew. */
  async refresh(): Promise<void> {
    const stored = await systemData.getValue(key);
    if (typeof stored === "string") told = stored === "" ? null : Number(stored);
  },
};
