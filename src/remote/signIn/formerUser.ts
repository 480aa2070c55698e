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
import { applicationUtils } from "#data/application/applicationUtils";
import { emptyFolders, emptyingSqls, emptyTables } from "#data/application/emptying";
import { systemModels } from "#data/models/systemModels";
import { damagedDatabase } from "#database/damagedDatabase";
import { systemData } from "#database/local/systemData";
import { runSql } from "#database/runSqls";
import { sqlValues } from "#database/sql/literals";
import { callerId } from "#device/facades/callerId";
import { promised } from "#toolkit/answer";

/** Who signs in, as far as that is known. */
export interface User {
  /** The server's identifier. Some servers tell none. */
  readonly userId: string | null;
  /** The name that was typed; none where a page of the server's or a certificate says who it is. */
  readonly login: string | null;
}

/** Whose changes wait on the device. */
interface Owner extends User {
  readonly server: string;
}

const key = "ChangesOf";

/** What the system's own tables hold of the user's work. */
const ofUser = new Set([
  ...["SysMobileLog", "SysMobileSyncErrorLog", "SysMobileSyncDate", "SysMobileRecents", "SysMobileFileCache"],
]);

/** What the settings say of the user, who may be one whom the server doesn't name. */
const ofSettings = [
  ...["LastSyncDate", "LastCallerIdSyncDate", "WorkplaceCode"],
  ...["UserId", "ContactId", "ContactName", "AccountId", "AccountName"],
];

/** The server, whichever way its address is written. */
const serverOf = (address: string) => address.replace(/^https?:\/\/|\/+$/gi, "").toLowerCase();

const ownerNow = ({ userId, login }: User): Owner => ({
  ...{ server: serverOf(currentUserInfo.serverUrl), userId: userId?.toLowerCase() ?? null, login },
});

const plain = (login: string | null) => login?.trim().toLowerCase() || null;

/** Identifiers decide where both are known, else the names. */
function isSameUser(known: Owner, now: Owner): boolean {
  if (known.server !== now.server) return false;
  if (known.userId && now.userId) return known.userId === now.userId;
  const [before, after] = [plain(known.login), plain(now.login)];
  if (before && after) return before === after;
  if (!known.userId) return true;
  // Nobody typed a name, and the server, which told who it was before, doesn't: nobody has signed in.
  if (!after) throw AuthenticationException.create({ message: text("Sys.Login.AuthenticationFailed") });
  return false;
}

async function readNote(): Promise<Owner | null> {
  return (decode((await systemData.getValue(key)) ?? "", true) as Owner | null | undefined) ?? null;
}

/** Where it was never noted, it is whoever the settings name. */
async function readOwner(): Promise<Owner | null> {
  const note = await readNote();
  const { userId, login } = currentUserInfo;
  return note || applicationUtils.isAppEmpty() || !(userId || login) ? note : ownerNow({ userId, login });
}

/** What is done on the device from now on is this user's. */
export function rememberUser(user: User): Promise<void> {
  return systemData.setValue(key, JSON.stringify(ownerNow(user)));
}

/** The same user goes on, of whom more may be known by now, or less. */
export async function recallUser(user: User): Promise<void> {
  if (await isKnownUser(user)) return;
  const known = await readOwner();
  await rememberUser({ userId: user.userId ?? known?.userId ?? null, login: user.login ?? known?.login ?? null });
}

export const hasFormerUser = async () => (await readOwner()) !== null;

/** Whether this user has synchronized last, with the name that is typed in now. */
export async function isKnownUser(user: User): Promise<boolean> {
  const [note, now] = [await readNote(), ownerNow(user)];
  if (note?.server !== now.server) return false;
  const hasName = now.login !== null;
  if (hasName && note.login !== now.login) return false;
  return note.userId === now.userId || (hasName && now.userId === null);
}

/** Whether what is on the device was somebody else's. */
export async function isAnotherUser(user: User): Promise<boolean> {
  const known = await readOwner();
  return known !== null && !isSameUser(known, ownerNow(user));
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
export async function dropWorkOfOthers(user: User): Promise<void> {
  // The note is written in the same breath as the rest: there has to be one.
  if (!(await readNote())) await recallUser({ userId: null, login: null });
  const isKept = (table: string) => Object.hasOwn(systemModels, table) && !ofUser.has(table);
  const value = sqlValues.convert(JSON.stringify(ownerNow(user)), ColumnTypes.string);
  // All at once: what the new user does from then on is that user's.
  await emptyTables([
    ...(await emptyingSqls(isKept)),
    `UPDATE [SysMobileData] SET [Value] = ${value} WHERE [Key] = '${key}'`,
    `UPDATE [SysMobileApplicationSettings] SET ${ofSettings.map((name) => `[${name}] = NULL`).join(", ")}`,
  ]);
  for (const name of ofSettings) Object.assign(currentUserInfo, { [currentUserInfo.getPropertyName(name)]: null });
  // By it the phone would go on naming callers whom the new user may not know.
  await promised<void>((answers) => callerId.clearAddressBook(answers)).catch(() => {});
  await promised<void>((answers) => damagedDatabase.remove(answers));
  await emptyFolders(appDirectoryStructureService().ApplicationDownloadDirectoryPath);
}
