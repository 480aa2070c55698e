interface Cookie {
  readonly name: string;
  readonly value: string;
  /** Without a port: browsers make no difference. */
  readonly host: string;
  /** Requests below this folder take it along. */
  readonly path: string;
}

/** The cookies of a device: its pages and its native services send the same ones, in whatever browser the pages are. */
export class Cookies {
  private cookies: readonly Cookie[] = [];
  private kept: readonly Cookie[] = [];

  /** Takes over what an answer sets, a line for each cookie. */
  take(address: string, lines: readonly string[]): void {
    const { hostname: host, pathname } = new URL(address);
    for (const line of lines) {
      const [pair = "", ...attributes] = line.split(/;\s*/);
      const [, name = "", value = ""] = /^([^=]*)=(.*)$/.exec(pair) ?? [];
      const attribute = (wanted: string) =>
        attributes.find((each) => each.toLowerCase().startsWith(`${wanted}=`))?.slice(wanted.length + 1);
      const path = attribute("path") ?? pathname.replace(/[^/]*$/, "");
      const others = this.cookies.filter(
        (known) => !(known.name === name && known.host === host && known.path === path),
      );
      this.cookies = attribute("max-age") === "0" ? others : [...others, { name, value, host, path }];
    }
  }

  /** What a request to an address takes along, by name. */
  for(address: string): ReadonlyMap<string, string> {
    const { hostname: host, pathname } = new URL(address);
    const own = this.cookies.filter((cookie) => cookie.host === host && pathname.startsWith(cookie.path));
    return new Map(own.map(({ name, value }) => [name, value]));
  }

  /** The same as the header of a request. */
  headerFor(address: string): string {
    return Array.from(this.for(address), ([name, value]) => `${name}=${value}`).join("; ");
  }

  clear(): void {
    this.cookies = [];
  }

  snapshot(): void {
    this.kept = this.cookies;
  }

  restore(): void {
    this.cookies = this.kept;
  }
}

/** Sends a request with a device's cookies and keeps those of the answer. */
export async function fetchWith(cookies: Cookies, address: string, request: RequestInit = {}): Promise<Response> {
  const headers = new Headers(request.headers);
  const cookie = cookies.headerFor(address);
  if (cookie) headers.set("cookie", cookie);
  const answer = await fetch(address, { ...request, headers });
  cookies.take(address, answer.headers.getSetCookie());
  return answer;
}
