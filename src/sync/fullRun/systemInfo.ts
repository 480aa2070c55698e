import { settingsManager } from "#core/services/settingsManager";
import { currentUserInfo, userColumns } from "#core/user/currentUserInfo";
import { dataUtils } from "#data/utilities/dataUtils";
import { MobileCodeService } from "#remote/services/mobileCodeService";
import { promised } from "#toolkit/answer";
import { isPlainObject } from "#toolkit/objects";
import { dropWorkOfOthers } from "./formerUser";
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
  sync.isUserCertain = await learnUser(sync, user, false);
}

/** Whoever has typed another name since the last run may be somebody else, now that the run has signed in. */
export async function confirmUser(sync: FullRun): Promise<void> {
  if (!sync.isUserCertain) await learnUser(sync, (await askServer()).UserInfo, true);
}

async function learnUser(sync: FullRun, user: SystemInfo["UserInfo"], hasJustSignedIn: boolean): Promise<boolean> {
  if (!isPlainObject(user) || typeof user.UserId !== "string") return true;
  const isCertain = await dropWorkOfOthers(user.UserId, hasJustSignedIn);
  const known: Record<string, unknown> = currentUserInfo.getData();
  if (user.CultureName) {
    sync.culture = String(user.CultureName);
    sync.cultureChanged ||= sync.culture !== known.CultureName;
  }
  const changed = userColumns.filter((name) => Object.hasOwn(user, name) && user[name] !== known[name]);
  if (changed.length === 0) return isCertain;
  const data = Object.fromEntries(changed.map((name) => [name, user[name]]));
  await promised<void>((answers) => settingsManager().save({ data, ...answers }));
  for (const name of changed) Object.assign(currentUserInfo, { [currentUserInfo.getPropertyName(name)]: user[name] });
  return isCertain;
}
