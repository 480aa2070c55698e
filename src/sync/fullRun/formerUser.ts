import { decode } from "#core/texts/json";
import { currentUserInfo } from "#core/user/currentUserInfo";
import { ColumnTypes } from "#core/vocabulary/enums";
import { emptyingSqls, runSqls } from "#data/application/emptying";
import { systemModels } from "#data/models/systemModels";
import { systemData } from "#database/local/systemData";
import { sqlValues } from "#database/sql/literals";

/** Whose changes wait on the device. */
interface Owner {
  server: string;
  userId: string;
  /** The name with which the user signed in. */
  login: string | null;
}

const key = "ChangesOf";

/** What the system's own tables hold of the user's work. */
const ofUser = new Set(["SysMobileLog", "SysMobileSyncErrorLog", "SysMobileSyncDate", "SysMobileRecents"]);

/** The server, whichever way its address is written. */
const serverOf = (address: string) => address.replace(/^https?:\/\/|\/+$/gi, "").toLowerCase();

const ownerNow = (userId: string): Owner => ({
  ...{ server: serverOf(currentUserInfo.serverUrl), userId: userId.toLowerCase(), login: currentUserInfo.login },
});

const isSameUser = (known: Owner, now: Owner) => known.server === now.server && known.userId === now.userId;

async function readOwner(): Promise<Owner | null> {
  return (decode((await systemData.getValue(key)) ?? "", true) as Owner | null | undefined) ?? null;
}

/** What is done on the device from now on is this user's. */
export function rememberUser(userId: string): Promise<void> {
  return systemData.setValue(key, JSON.stringify(ownerNow(userId)));
}

/** Whether this user has synchronized last, with the name that is typed in now. */
export async function isKnownUser(userId: string): Promise<boolean> {
  const known = await readOwner();
  return known !== null && isSameUser(known, ownerNow(userId)) && known.login === currentUserInfo.login;
}

/**
 * The changes of somebody else must not reach the server in this user's name: they go, with all records, and everything is
 * imported anew.
 */
export async function dropWorkOfOthers(userId: string): Promise<void> {
  const known = await readOwner();
  const owner = ownerNow(userId);
  if (!known || isSameUser(known, owner)) {
    if (known?.login !== owner.login) await rememberUser(userId);
    return;
  }
  const isKept = (table: string) => Object.hasOwn(systemModels, table) && !ofUser.has(table);
  const value = sqlValues.convert(JSON.stringify(owner), ColumnTypes.string);
  // All at once: what the new user does from then on is that user's.
  await runSqls([
    ...(await emptyingSqls(isKept)),
    `UPDATE [SysMobileData] SET [Value] = ${value} WHERE [Key] = '${key}'`,
    "UPDATE [SysMobileApplicationSettings] SET [LastSyncDate] = NULL",
  ]);
  currentUserInfo.lastSyncDate = null;
}
