/*
 * Asks the server for a session by certificate alone: the request carries just the time zone
 * offset, no name or password. The offset goes to the session clock only after the server has
 * accepted, and a refusal or a failed call ends in an exception instead.
 */
import { encodeServiceUrl } from "#core/addresses/serverAddress";
import { servicePaths } from "#core/addresses/servicePaths";
import { CertificateAuthenticationException } from "#core/failures/exceptions";
import { ResponseStatusCodes } from "#core/vocabulary/enums";
import { type Answers, answer } from "#toolkit/answer";
import { Base } from "#toolkit/classes/base";
import { published } from "#toolkit/classes/publish";
import { sessionClock } from "./sessionClock";
import { call, failureOf, refusalIn, timeZoneOffset } from "./signInCalls";

/** Signs in with the certificate that the device presents to the server. */
@published("Quovane.service.CertificateAuthService", { also: ["Quovane.CertificateAuthService"] })
export class CertificateAuthService extends Base {
  static login(config: Answers): void {
    answer(config, async () => {
      const url = encodeServiceUrl(`${servicePaths.CertificateAuthServiceUrl}Login`, true);
      const offset = timeZoneOffset();
      const response = await call(url, { jsonData: { TimeZoneOffset: offset } }).catch((refused) => {
        throw refused.status === ResponseStatusCodes.Forbidden
          ? CertificateAuthenticationException.create({ response: refused })
          : failureOf(refused);
      });
      // A call that succeeds can still bring a refusal in its body, so nothing is noted before
      // this check.
      const refused = refusalIn(response);
      if (!refused) {
        sessionClock.note(offset);
        return [];
      }
      const isRejected = refused.Exception?.Type === "System.Security.SecurityException";
      // The server's own wording is passed on for a security exception only; other refusals carry
      // null.
      const message = isRejected ? String(refused.Exception?.Message) : null;
      throw CertificateAuthenticationException.create({ response, message });
    });
  }
}
