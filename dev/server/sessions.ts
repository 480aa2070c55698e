import { randomBytes } from "node:crypto";
import type { User } from "./company/company";
import { is } from "./store/conditions";
import type { Asker, Records } from "./store/query";

/** The cookie of a sign-in, which scripts can't read, and the one with the value that they send along against forgery. */
const [signIn, forgery] = ["ORVAUTH", "ORVCSRF"] as const;

export interface Session {
  readonly user: User;
  readonly asker: Asker;
  readonly token: string;
}

/** Who is signed in. */
export class Sessions {
  /** By the key in the cookie: the session, or the status that refuses it since it was ended from outside. */
  private readonly known = new Map<string, Session | number>();

  /** Opens a session; answers the cookies that the client is to keep. */
  begin(user: User, asker: Asker): string[] {
    const [key, token] = [randomBytes(24).toString("base64url"), randomBytes(24).toString("base64url")];
    this.known.set(key, { user, asker, token });
    return [`${signIn}=${key}; HttpOnly; SameSite=Lax`, `${forgery}=${token}; SameSite=Lax`];
  }

  /** The session of a request, or the status that refuses it. */
  find(cookies: string | undefined): Session | number {
    return this.known.get(keyIn(cookies)) ?? 401;
  }

  /** Ends a session; answers what makes the client forget its cookies. */
  end(cookies: string | undefined): string[] {
    this.known.delete(keyIn(cookies));
    return [`${signIn}=; HttpOnly; SameSite=Lax; Max-Age=0`, `${forgery}=; SameSite=Lax; Max-Age=0`];
  }

  /** Ends all sign-ins, as time does; who comes with an old one is refused with this status. */
  expire(status: 401 | 403): void {
    for (const key of this.known.keys()) this.known.set(key, status);
  }

  /** The sign-ins as they are now, for `restore`. */
  copy(): [key: string, session: Session | number][] {
    return [...this.known];
  }

  restore(copy: readonly (readonly [key: string, session: Session | number])[]): void {
    this.known.clear();
    for (const [key, session] of copy) this.known.set(key, session);
  }
}

/** How the records know a user who asks from that zone. */
export function askerOf(records: Records, { id: userId }: User, timeZoneOffset: number): Asker {
  const asker = { userId, contactId: null, timeZoneOffset };
  const [row] = records.select(
    {
      model: "SysAdminUnit",
      columns: { contact: { path: "Contact" } },
      where: is("Id", userId),
    },
    asker,
  );
  return { ...asker, contactId: (row?.contact ?? null) as string | null };
}

function keyIn(cookies = ""): string {
  const pair = cookies.split("; ").find((each) => each.startsWith(`${signIn}=`));
  return pair?.slice(signIn.length + 1) ?? "";
}
