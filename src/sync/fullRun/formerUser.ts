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
  /** The name with which the user is known to have signed in. */
  login: string | null;
}

const key = "ChangesOf";

/** What the system's own tables hold of the user's work. */
const ofUser = new Set(["SysMobileLog", "SysMobileSyncErrorLog", "SysMobileSyncDate", "SysMobileRecents"]);

/** The server, whichever way its address is written. */
const serverOf = (address: string) => address.replace(/^https?:\/\/|\/+$/gi, "").toLowerCase();

const ownerNow = (userId: string, login: string | null): Owner => ({
  ...{ server: serverOf(currentUserInfo.serverUrl), userId: userId.toLowerCase(), login },
});

/** What is done on the device from now on is this user's. */
export function rememberUser(userId: string, login: string | null): Promise<void> {
  return systemData.setValue(key, JSON.stringify(ownerNow(userId, login)));
}

/**
 * The changes of somebody else must not reach the server in this user's name: they go, with all records, and everything is
 * imported anew. Answers whether the name that was typed is known to be this user's: an older session may still be going on.
 */
export async function dropWorkOfOthers(userId: string, hasJustSignedIn: boolean): Promise<boolean> {
  const login = hasJustSignedIn ? currentUserInfo.login : null;
  const owner = ownerNow(userId, login);
  const known = decode((await systemData.getValue(key)) ?? "", true) as Owner | undefined;
  const isSame = known?.server === owner.server && known.userId === owner.userId;
  if (known && !isSame) await dropAll(owner);
  else if (!known || (hasJustSignedIn && known.login !== login)) await rememberUser(userId, login);
  return isSame && known.login === currentUserInfo.login;
}

/** All at once: what the new user does from then on is that user's. */
async function dropAll(owner: Owner): Promise<void> {
  const isKept = (table: string) => Object.hasOwn(systemModels, table) && !ofUser.has(table);
  const value = sqlValues.convert(JSON.stringify(owner), ColumnTypes.string);
  await runSqls([
    ...(await emptyingSqls(isKept)),
    `UPDATE [SysMobileData] SET [Value] = ${value} WHERE [Key] = '${key}'`,
    "UPDATE [SysMobileApplicationSettings] SET [LastSyncDate] = NULL",
  ]);
  currentUserInfo.lastSyncDate = null;
}
