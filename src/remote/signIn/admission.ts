import { redirectToPage } from "#core/addresses/leaving";
import { encodeServiceUrl } from "#core/addresses/serverAddress";
import { entryPages, servicePaths } from "#core/addresses/servicePaths";
import { ServerNotReachableException } from "#core/failures/exceptions";
import { serviceUtils } from "#core/responses/serviceUtils";
import { decode } from "#core/texts/json";
import { UrlHashParameters } from "#core/vocabulary/enums";
import { cookie } from "#device/facades/signInServices";
import { syncService } from "#device/facades/syncService";
import { endSilently, promised } from "#toolkit/answer";
import { isPlainObject } from "#toolkit/objects";
import { requestManager } from "../requests/requestManager";
import { isSystemInfo } from "../services/ask";
import type { BaseLoginProvider } from "./baseLoginProvider";
import { dropWorkOfOthers, hasFormerUser, isAnotherUser, mayDropWork, recallUser, type User } from "./formerUser";
import { call } from "./signInCalls";

interface SignIn {
  provider: typeof BaseLoginProvider;
  signIn: () => Promise<void>;
  /** The name that was typed. */
  login?: string | null;
  /** Stores what the user has signed in with. */
  keep?: () => Promise<void>;
  /** Requests wait for this sign-in already. */
  isHeld?: boolean;
}

/**
 * Has the user sign in, who may be another one than the one before: the server says who it is, not the name. Nothing is sent
 * until that is settled. Whoever takes the place of another begins with a synchronization.
 */
export function admit({ provider, signIn, login = null, keep, isHeld }: SignIn): Promise<void> {
  const work = async () => {
    await signIn();
    let user: User | null;
    let isAnother: boolean;
    try {
      // Nobody else can have left anything where nobody was.
      user = (await hasFormerUser()) ? { userId: await askUserId(), login } : null;
      isAnother = user !== null && (await takesPlace(user));
      if (user && isAnother) {
        requestManager.abortRequests();
        await promised<void>((answers) => syncService.stopSync(answers)).catch(() => {});
        await dropWorkOfOthers(user);
      }
    } catch (error) {
      await endSession(provider);
      throw error;
    }
    await keep?.();
    if (user && !isAnother) await recallUser(user);
    if (!isAnother) return;
    redirectToPage(entryPages.LoginPageUrl, UrlHashParameters.Autosync);
    endSilently();
  };
  return isHeld ? work() : requestManager.signInBefore(work);
}

/** Whether a user takes the place of another. Ends silently if that isn't to be. */
async function takesPlace(user: User): Promise<boolean> {
  if (!(await isAnotherUser(user))) return false;
  return (await mayDropWork()) || endSilently();
}

/** Older servers don't say who the user is, but they answer themselves. */
async function askUserId(): Promise<string | null> {
  const url = `${encodeServiceUrl(servicePaths.MobileCodeServiceUrl)}?functionName=getSystemInfo`;
  const { responseText } = await call(url, { method: "GET" }).catch((refused) => {
    throw serviceUtils.getExceptionFromResponse(refused);
  });
  if (!isSystemInfo(responseText)) throw ServerNotReachableException.create();
  const { UserInfo } = Object(decode(responseText, true)) as { UserInfo?: { UserId?: unknown } };
  return isPlainObject(UserInfo) && typeof UserInfo.UserId === "string" ? UserInfo.UserId : null;
}

async function endSession(provider: typeof BaseLoginProvider): Promise<void> {
  await promised<void>((answers) => provider.logout(answers)).catch(() => {});
  await new Promise<void>((done) => cookie.clearAll(done));
}
