import { currentUserInfo, userColumns } from "#core/user/currentUserInfo";
import { dataUtils } from "#data/utilities/dataUtils";
import { mobileSettingsManager } from "#database/settings/settingsManager";
import { MobileCodeService } from "#remote/services/mobileCodeService";
import { dropWorkOfOthers, isAnotherUser, isKnownUser, mayDropWork, rememberUser } from "#remote/signIn/formerUser";
import { loginManager } from "#remote/signIn/loginManager";
import { endSilently, promised } from "#toolkit/answer";
import { isPlainObject } from "#toolkit/objects";
import type { FullRun } from "./fullRun";

interface SystemInfo {
  ProductInfo?: unknown;
  UserInfo?: Record<string, unknown>;
}

async function askServer(): Promise<SystemInfo> {
  const info = await promised<unknown>((answers) =>
    MobileCodeService.getSystemInfo({ suppressRequestEvents: true, ...answers }),
  );
  return isPlainObject(info) ? info : {};
}

/** Learns which product the server runs, and who the user is. */
export async function learnSystemInfo(sync: FullRun): Promise<void> {
  const { ProductInfo: productInfo, UserInfo: user } = await askServer();
  await promised((answers) => dataUtils.saveProductInfo({ productInfo, ...answers }));
  if (!isUser(user)) return;
  // The session may still be that of somebody who was signed in before: the run's own sign-in will tell.
  sync.isUserOpen = sync.isToSignIn && !(await isKnownUser(user.UserId));
  if (!sync.isUserOpen) await learnUser(sync, user);
}

/** Asks once more who the user is, if that was open until the sign-in. */
export async function confirmUser(sync: FullRun): Promise<void> {
  if (!sync.isUserOpen) return;
  const { UserInfo: user } = await askServer();
  if (isUser(user)) await learnUser(sync, user);
}

type User = Record<string, unknown> & { UserId: string };

const isUser = (user: unknown): user is User => isPlainObject(user) && typeof user.UserId === "string";

async function learnUser(sync: FullRun, user: User): Promise<void> {
  await admit(sync, user.UserId);
  const known: Record<string, unknown> = currentUserInfo.getData();
  if (user.CultureName) {
    sync.culture = String(user.CultureName);
    sync.cultureChanged = sync.culture !== known.CultureName;
  }
  const changed = userColumns.filter((name) => Object.hasOwn(user, name) && user[name] !== known[name]);
  if (changed.length === 0) return;
  const data = Object.fromEntries(changed.map((name) => [name, user[name]]));
  await promised((answers) => mobileSettingsManager.save({ data, ...answers }));
  for (const name of changed) Object.assign(currentUserInfo, { [currentUserInfo.getPropertyName(name)]: user[name] });
}

/** Nothing of somebody else's changes is sent: they go, or the run ends with the session. */
async function admit({ run }: FullRun, userId: string): Promise<void> {
  if (await isKnownUser(userId)) return;
  if (!(await isAnotherUser(userId))) await rememberUser(userId);
  else if (await mayDropWork()) await dropWorkOfOthers(userId);
  else {
    await promised<void>((answers) => loginManager.logout(answers)).catch(() => {});
    run.stop();
    endSilently();
  }
}
