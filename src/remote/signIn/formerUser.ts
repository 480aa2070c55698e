import { isInputTyped } from "#core/application/typedInput";
import { AuthenticationException } from "#core/failures/exceptions";
import { appDirectoryStructureService } from "#core/services/appDirectoryStructure";
import { busyMaskService } from "#core/services/busyMask";
import { askUser } from "#core/services/messageBox";
import { decode } from "#core/texts/json";
import { text } from "#core/texts/texts";
import { currentUserInfo } from "#core/user/currentUserInfo";
import { constants } from "#core/vocabulary/constants";
import { ColumnTypes } from "#core/vocabulary/enums";
import { emptyFolders, emptyingSqls, runSqls } from "#data/application/emptying";
import { systemModels } from "#data/models/systemModels";
import { systemData } from "#database/local/systemData";
import { runSql } from "#database/runSqls";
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
const ofUser = new Set([
  ...["SysMobileLog", "SysMobileSyncErrorLog", "SysMobileSyncDate", "SysMobileRecents", "SysMobileFileCache"],
]);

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

export const hasFormerUser = async () => (await readOwner()) !== null;

/** Whether this user has synchronized last, with the name that is typed in now. */
export async function isKnownUser(userId: string): Promise<boolean> {
  const known = await readOwner();
  return known !== null && isSameUser(known, ownerNow(userId)) && known.login === currentUserInfo.login;
}

/** Whether what is on the device was somebody else's. */
export async function isAnotherUser(userId: string): Promise<boolean> {
  const known = await readOwner();
  return known !== null && !isSameUser(known, ownerNow(userId));
}

/**
 * The changes of somebody else must not reach the server in this user's name. Answers whether they may go, with what is typed
 * on open pages; where there is neither, nothing is lost.
 */
export async function mayDropWork(): Promise<boolean> {
  const { rows } = await runSql("SELECT 1 FROM [SysMobileLog] LIMIT 1");
  if (rows.length === 0 && !isInputTyped()) return true;
  // There the user can't be asked: the page that hears of it has them sign in, and asks.
  if (constants.RunInSyncService) throw AuthenticationException.create();
  const mask = busyMaskService();
  const isMasked = mask.isMasked();
  // It would cover the question.
  if (isMasked) mask.hide({ force: true });
  const message = text("Sys.MobileSettingsPage.ConfirmClearDB.Message");
  const isAgreed = await new Promise<boolean>((answer) =>
    askUser({ message, htmlEncode: false, isLoss: true }, answer),
  );
  if (isMasked) mask.showImmediately();
  return isAgreed;
}

/** The work of another user goes, with all records and files, and everything is imported anew. */
export async function dropWorkOfOthers(userId: string): Promise<void> {
  const isKept = (table: string) => Object.hasOwn(systemModels, table) && !ofUser.has(table);
  const value = sqlValues.convert(JSON.stringify(ownerNow(userId)), ColumnTypes.string);
  // All at once: what the new user does from then on is that user's.
  await runSqls([
    ...(await emptyingSqls(isKept)),
    `UPDATE [SysMobileData] SET [Value] = ${value} WHERE [Key] = '${key}'`,
    "UPDATE [SysMobileApplicationSettings] SET [LastSyncDate] = NULL, [WorkplaceCode] = NULL",
  ]);
  Object.assign(currentUserInfo, { lastSyncDate: null, workplaceCode: null });
  await emptyFolders(appDirectoryStructureService().ApplicationDownloadDirectoryPath);
}
