import { text } from "#core/texts/texts";
import { type Answers, run } from "#toolkit/answer";
import { Base } from "#toolkit/classes/base";
import { abstractCall } from "#toolkit/classes/define";
import { published } from "#toolkit/classes/publish";

/** The server's sign-in scheme: which of the ways to sign in it wants. */
export interface AuthScheme {
  type?: unknown;
  /** The page on which users sign in, below the server's address. */
  authUrl?: string | null;
}

export interface LoginConfig extends Answers {
  /** Signs in at once with what is stored, and shows no page. */
  authOnly?: boolean;
  /** Set by the providers whose sign-in pages are the server's. */
  authUrl?: string;
}

export interface ClearConfig extends Answers {
  /** The client certificate to remove. */
  filePath?: string | null;
  password?: string | null;
}

/** A way to sign in. Its operations are those of the class. */
@published("Quovane.core.BaseLoginProvider", { also: ["Quovane.BaseLoginProvider"] })
export class BaseLoginProvider extends Base {
  static login(_config: LoginConfig): void {
    abstractCall(this, "login");
  }

  static logout(_config: Answers): void {
    abstractCall(this, "logout");
  }

  static initialize(_scheme: AuthScheme): void {}

  /** Removes what the device keeps for this way to sign in. */
  static clearAuthData({ success, scope }: ClearConfig): void {
    run(success, scope, []);
  }

  static getAuthFailedMessage(): string {
    return text("Sys.Login.AuthenticationFailed");
  }

  /** Whether the device itself signs in. */
  static shouldUseNative(): boolean {
    return false;
  }
}
