import { currentUserInfo } from "#core/user/currentUserInfo";
import { ColumnTypes } from "#core/vocabulary/enums";
import { emptyingSqls, runSqls } from "#data/application/emptying";
import { systemModels } from "#data/models/systemModels";
import { systemData } from "#database/local/systemData";
import { sqlValues } from "#database/sql/literals";

const key = "ChangesOf";

/** What the system's own tables hold of the user's work. */
const ofUser = new Set(["SysMobileLog", "SysMobileSyncErrorLog", "SysMobileSyncDate", "SysMobileRecents"]);

/** The server whichever way its address is written. */
const serverOf = (address: string) => address.replace(/^https?:\/\/|\/+$/gi, "");

/**
 * Remembers whose changes wait on the device. When somebody else has signed in, these must not reach the server in that user's
 * name: they go, with all records, and everything is imported anew.
 */
export async function dropWorkOfOthers(userId: string): Promise<void> {
  const user = `${serverOf(currentUserInfo.serverUrl)} ${userId}`.toLowerCase();
  const known = await systemData.getValue(key);
  if (known === user) return;
  if (!known) {
    await systemData.setValue(key, user);
    return;
  }
  const isKept = (table: string) => Object.hasOwn(systemModels, table) && !ofUser.has(table);
  const value = sqlValues.convert(user, ColumnTypes.string);
  // All at once: what the new user does from now on is that user's.
  await runSqls([
    ...(await emptyingSqls(isKept)),
    `UPDATE [SysMobileData] SET [Value] = ${value} WHERE [Key] = '${key}'`,
    "UPDATE [SysMobileApplicationSettings] SET [LastSyncDate] = NULL",
  ]);
  currentUserInfo.lastSyncDate = null;
}
