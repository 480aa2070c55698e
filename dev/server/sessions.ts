import { randomBytes } from "node:crypto";
import type { User } from "./company/company";
import type { Asker } from "./store/query";

/** The cookie of a sign-in, which scripts can't read, and the one with the value that they send along against forgery. */
const [signIn, forgery] = ["ORVAUTH", "ORVCSRF"] as const;

export interface Session {
  readonly user: User;
  readonly asker: Asker;
  readonly token: string;
}

/** Who is signed in. */
export class Sessions {
  private readonly open = new Map<string, Session>();
  /** The answers to sign-ins that were ended from outside. */
  private readonly expired = new Map<string, number>();

  /** Opens a session; answers the cookies that the client is to keep. */
  begin(user: User, asker: Asker): string[] {
    const [key, token] = [randomBytes(24).toString("base64url"), randomBytes(24).toString("base64url")];
    this.open.set(key, { user, asker, token });
    return [`${signIn}=${key}; HttpOnly; SameSite=Lax`, `${forgery}=${token}; SameSite=Lax`];
  }

  /** The session of a request, or the status that refuses it. */
  find(cookies: string | undefined): Session | number {
    const key = keyIn(cookies);
    return this.open.get(key) ?? this.expired.get(key) ?? 401;
  }

  /** Ends a session; answers what makes the client forget its cookies. */
  end(cookies: string | undefined): string[] {
    this.open.delete(keyIn(cookies));
    return [`${signIn}=; HttpOnly; SameSite=Lax; Max-Age=0`, `${forgery}=; SameSite=Lax; Max-Age=0`];
  }

  /** Ends all sign-ins, as time does; who comes with an old one is refused with this status. */
  expire(status: 401 | 403): void {
    for (const key of this.open.keys()) this.expired.set(key, status);
    this.open.clear();
  }
}

function keyIn(cookies = ""): string {
  const pair = cookies.split("; ").find((each) => each.startsWith(`${signIn}=`));
  return pair?.slice(signIn.length + 1) ?? "";
}
