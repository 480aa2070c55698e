import { settingsManager } from "#core/services/settingsManager";
import { currentUserInfo, userColumns } from "#core/user/currentUserInfo";
import { dataUtils } from "#data/utilities/dataUtils";
import { MobileCodeService } from "#remote/services/mobileCodeService";
import { promised } from "#toolkit/answer";
import { isPlainObject } from "#toolkit/objects";
import { dropWorkOfOthers } from "./formerUser";
import type { FullRun } from "./fullRun";

/** Asks the server which product it runs, and who the user is. */
export async function learnSystemInfo(sync: FullRun): Promise<void> {
  const info = await promised<unknown>((answers) =>
    MobileCodeService.getSystemInfo({ suppressRequestEvents: true, ...answers }),
  );
  const { ProductInfo: productInfo, UserInfo: user } = isPlainObject(info) ? info : {};
  await promised((answers) => dataUtils.saveProductInfo({ productInfo, ...answers }));
  if (isPlainObject(user)) await learnUser(sync, user);
}

async function learnUser(sync: FullRun, user: Record<string, unknown>): Promise<void> {
  if (typeof user.UserId === "string") await dropWorkOfOthers(user.UserId);
  if (typeof user.CultureName === "string" && user.CultureName) {
    sync.culture = user.CultureName;
    sync.cultureChanged = sync.culture !== currentUserInfo.cultureName;
  }
  const known: Record<string, unknown> = currentUserInfo.getData();
  const changed = userColumns.filter((name) => Object.hasOwn(user, name) && user[name] !== known[name]);
  if (changed.length === 0) return;
  const data = Object.fromEntries(changed.map((name) => [name, user[name]]));
  await promised<void>((answers) => settingsManager().save({ data, ...answers }));
  for (const name of changed) Object.assign(currentUserInfo, { [currentUserInfo.getPropertyName(name)]: user[name] });
}
