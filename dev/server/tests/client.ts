/*
 * Sends requests to a started server over HTTP and carries its cookies from one to the next. Each
 * answer's Set-Cookie headers update one map, from which the following request takes both its
 * cookie header and its orvcsrf header. So sign in first, and await each answer before sending
 * what depends on it.
 */
import type { StartedServer } from "../servers";

export interface Sent {
  readonly method?: string;
  readonly headers?: Record<string, string>;
  readonly body?: string | Uint8Array | object;
}

/** Asks a server as the client does: with the cookies of a sign-in, and the value against forgery. */
export class Caller {
  private cookies = new Map<string, string>();

  constructor(readonly started: StartedServer) {}

  async send(path: string, { method, headers = {}, body }: Sent = {}): Promise<Response> {
    const isPlain = typeof body === "string" || body instanceof Uint8Array || body === undefined;
    // Redirects are not followed: fetch would hide the cookies that the redirecting answer sets.
    const answer = await fetch(this.started.address + path, {
      method: method ?? (body === undefined ? "GET" : "POST"),
      headers: { cookie: this.cookie, orvcsrf: this.cookies.get("ORVCSRF") ?? "", ...headers },
      body: isPlain ? (body as string | undefined) : JSON.stringify(body),
      redirect: "manual",
    });
    // A cookie sent with an empty value is dropped, so "ORVCSRF=; path=/" ends it here too.
    for (const cookie of answer.headers.getSetCookie()) {
      const [, name = "", value = ""] = /^(\w+)=([^;]*)/.exec(cookie) ?? [];
      if (value) this.cookies.set(name, value);
      else this.cookies.delete(name);
    }
    return answer;
  }

  get cookie(): string {
    return Array.from(this.cookies, ([name, value]) => `${name}=${value}`).join("; ");
  }

  /** Signs in from a place two hours east of Greenwich. */
  async signIn(name = "ann", TimeZoneOffset = -120): Promise<Response> {
    const UserPassword = this.started.server.passwords.get(name);
    return this.send("ServiceModel/AuthService.svc/Login", { body: { UserName: name, UserPassword, TimeZoneOffset } });
  }
}
