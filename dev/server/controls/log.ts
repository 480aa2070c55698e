import type { Incoming } from "../frame";

/** A request as tests read it. The status is missing while it is being answered, and 0 where the connection was cut. */
export interface LoggedRequest {
  readonly method: string;
  readonly address: string;
  readonly headers: Readonly<Record<string, string>>;
  readonly body: string;
  status?: number;
}

const longest = 5_000;
const secretHeaders = /^(cookie|orvcsrf|authorization)$/;
/** The only authorization that clients name openly. */
const openScheme = "Cookie";

/** The requests so far. Whatever signs somebody in is left out, so that a log can be shown and kept. */
export class RequestLog {
  private entries: LoggedRequest[] = [];

  add({ method, address, headers, body }: Incoming): LoggedRequest {
    const entry: LoggedRequest = {
      method,
      address,
      headers: Object.fromEntries(
        Object.entries(headers).map(([name, value]) => [name, shownHeader(name, String(value))]),
      ),
      body: shownBody(address, headers["content-type"], body),
    };
    this.entries.push(entry);
    if (this.entries.length > longest) this.entries.splice(0, this.entries.length - longest);
    return entry;
  }

  read(): readonly LoggedRequest[] {
    return this.entries.map((entry) => ({ ...entry }));
  }

  clear(): void {
    this.entries = [];
  }
}

function shownHeader(name: string, value: string): string {
  return secretHeaders.test(name) && value !== openScheme ? "(not shown)" : value;
}

function shownBody(address: string, type: unknown, body: Buffer): string {
  if (String(type).startsWith("application/octet-stream")) return `(${body.length} bytes)`;
  // Of a sign-in only the name is kept: a body that can't be read might hold the password anywhere.
  if (!/\/Login\b/i.test(address)) return body.toString();
  try {
    const { UserName, TimeZoneOffset } = JSON.parse(body.toString());
    return JSON.stringify({ UserName, TimeZoneOffset });
  } catch {
    return "(not shown)";
  }
}
