import { encodeServiceUrl } from "#core/addresses/serverAddress";
import { servicePaths } from "#core/addresses/servicePaths";
import { featureUtils } from "#core/application/featureUtils";
import {
  AuthenticationException,
  type Exception,
  ServerException,
  ServerNotReachableException,
  UnauthorizedServerException,
} from "#core/failures/exceptions";
import { platform } from "#core/platform/platform";
import { serviceUtils } from "#core/responses/serviceUtils";
import { decode } from "#core/texts/json";
import { text } from "#core/texts/texts";
import { currentUserInfo } from "#core/user/currentUserInfo";
import { serverInfo } from "#core/user/serverInfo";
import { ResponseStatusCodes } from "#core/vocabulary/enums";
import { NativeServices } from "#device/facades/nativeServices";
import { type Answers, answer, promised } from "#toolkit/answer";
import { Base } from "#toolkit/classes/base";
import { published } from "#toolkit/classes/publish";
import type { HttpResponse } from "../requests/httpRequest";
import { isPage } from "../services/ask";
import { sessionClock } from "./sessionClock";
import { call, failureOf, refusalIn, timeZoneOffset } from "./signInCalls";

export interface Credentials {
  name: string | null;
  password: string | null;
}

const { Unauthorized } = ResponseStatusCodes;

/** Signs in with a name and a password, and out. These requests wait for no sign-in: they go past the request queue. */
@published("Quovane.service.AuthService", { also: ["Quovane.AuthService"] })
export class AuthService extends Base {
  /** Answers the number of the user's workspace where the server tells it. */
  static login({ name, password, ...answers }: Credentials & Answers<[string]>): void {
    answer(answers, async () => {
      const url = encodeServiceUrl(`${servicePaths.AuthServiceUrl}Login`, true);
      const offset = timeZoneOffset();
      const body = { UserName: name, UserPassword: password, TimeZoneOffset: offset };
      const response = await call(url, { jsonData: body }).catch((refused) => {
        throw refusal(refused, refused.status === Unauthorized);
      });
      const refused = refusalIn(response);
      if (refused) throw refusal(response, refused.Exception?.Type === "System.Security.SecurityException");
      sessionClock.note(offset);
      const path = response.headers.location;
      if (serverInfo.isLessThan("7.9.1")) currentUserInfo.setWorkspaceIdByPath(path);
      return [/\d*$/.exec(path ?? "")?.[0] ?? ""];
    });
  }

  static logout(config: Answers): void {
    answer(config, async () => {
      try {
        await (featureUtils.useNativeLogout() && !platform.isWebKit ? logoutNatively() : logoutByRequest());
      } catch (exception) {
        // Nobody was signed in.
        if (serviceUtils.getStatusCodeFromException(exception) !== Unauthorized) throw exception;
      }
      return [];
    });
  }

  /** Answers the path that ends in the number of the workspace, if there is one; a failure tells nothing. */
  static getDefaultWorkspacePath({ serverUrl, ...answers }: { serverUrl?: string } & Answers<[unknown?]>): void {
    answer(answers, async () => {
      const url = encodeServiceUrl(`${servicePaths.AuthServiceUrl}GetDefaultWorkspacePath`, true, serverUrl);
      const { responseText } = await call(url).catch(() => Promise.reject());
      return responseText ? [decode(responseText, true)] : [];
    });
  }

  /** Answers whether the user is signed in. */
  static getIsAuthorized(config: Answers<[boolean]>): void {
    answer(config, async () => {
      try {
        await call(encodeServiceUrl(servicePaths.MobileDataServiceUrl), { method: "GET" });
        return [true];
      } catch (refused) {
        if ((refused as HttpResponse).status === Unauthorized) return [false];
        throw serviceUtils.getExceptionFromResponse(refused as HttpResponse);
      }
    });
  }
}

/**
 * Why a sign-in failed: where the server says no more, it was for the name or the password. A page is the word of somebody who
 * stands before it.
 */
function refusal(response: HttpResponse, isRejected: boolean): Exception {
  const isForeign = isPage(response.responseText);
  if (isRejected && !isForeign) return AuthenticationException.create({ response });
  const exception = failureOf(response);
  const isGeneral = [ServerException, UnauthorizedServerException].includes(exception.constructor as never);
  if (isGeneral && isForeign) return ServerNotReachableException.create();
  if (isGeneral) exception.message = text("Sys.Exception.LoginOrPasswordIsWrong.Message");
  return exception;
}

const logoutNatively = () => promised<void>((answers) => NativeServices.logout(answers));

async function logoutByRequest(): Promise<void> {
  const url = encodeServiceUrl(`${servicePaths.ProfileServiceUrl}Logout`);
  await call(url, { jsonData: { customData: "", doLogout: "true" } }).catch((refused) => {
    throw serviceUtils.getExceptionFromResponse(refused);
  });
}
