import { ServerNotReachableException } from "#core/failures/exceptions";
import { currentUserInfo, userColumns } from "#core/user/currentUserInfo";
import { AuthenticationType } from "#core/vocabulary/enums";
import { dataUtils } from "#data/utilities/dataUtils";
import { mobileSettingsManager } from "#database/settings/settingsManager";
import { MobileCodeService } from "#remote/services/mobileCodeService";
import {
  dropWorkOfOthers,
  isAnotherUser,
  isKnownUser,
  mayDropWork,
  recallUser,
  type User,
} from "#remote/signIn/formerUser";
import { loginManager } from "#remote/signIn/loginManager";
import { endSilently, promised } from "#toolkit/answer";
import { isPlainObject } from "#toolkit/objects";
import type { FullRun } from "./fullRun";

interface SystemInfo {
  ProductInfo?: unknown;
  UserInfo?: Record<string, unknown> | null;
}

async function askServer(): Promise<SystemInfo> {
  const info = await promised<unknown>((answers) =>
    MobileCodeService.getSystemInfo({ suppressRequestEvents: true, ...answers }),
  );
  if (isPlainObject(info)) return info;
  // Older servers say nothing at all. One that has named its user would: somebody else has answered in its place.
  if (!isNameTyped() && currentUserInfo.userId) throw ServerNotReachableException.create();
  return {};
}

const isNameTyped = () => loginManager.AuthType === AuthenticationType.Internal;

/** Learns which product the server runs, and who the user is. */
export async function learnSystemInfo(sync: FullRun): Promise<void> {
  const { ProductInfo: productInfo, UserInfo: user } = await askServer();
  await promised((answers) => dataUtils.saveProductInfo({ productInfo, ...answers }));
  // The session may still be that of somebody who was signed in before: the run's own sign-in will tell.
  sync.isUserOpen = sync.isToSignIn && !(await isKnownUser(identify(user?.UserId)));
  if (!sync.isUserOpen) await learnUser(sync, user);
}

/** Asks once more who the user is, if that was open until the sign-in. */
export async function confirmUser(sync: FullRun): Promise<void> {
  if (sync.isUserOpen) await learnUser(sync, (await askServer()).UserInfo);
}

/** Who a run works for: the user whom the server names, or else the name with which the run signs in. */
export function identify(userId: unknown): User {
  return { userId: typeof userId === "string" ? userId : null, login: isNameTyped() ? currentUserInfo.login : null };
}

async function learnUser(sync: FullRun, user: SystemInfo["UserInfo"]): Promise<void> {
  await admit(sync, identify(user?.UserId));
  if (typeof user?.UserId !== "string") return;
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
async function admit({ run }: FullRun, user: User): Promise<void> {
  if (await isKnownUser(user)) return;
  if (!(await isAnotherUser(user))) return recallUser(user);
  const endSession = () => promised<void>((answers) => loginManager.logout(answers)).catch(() => {});
  if (await mayDropWork()) {
    return dropWorkOfOthers(user).catch(async (error) => {
      await endSession();
      throw error;
    });
  }
  await endSession();
  run.stop();
  endSilently();
}
