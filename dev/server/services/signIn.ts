/*
 * Opens and ends sessions for the ways in which clients sign in: by password, by certificate or
 * through another provider's page. Each way settles on a user and calls `begin`, whose cookies
 * `withSession` adds to the answer; signing out sends expiring cookies along the same path. The
 * routes read `server.switches.authentication` at each request, so a change takes effect at once.
 * A handler that answers undefined declines the request.
 */
import type { User } from "../company/company";
import { type Answer, type Exchange, json, type Route } from "../frame";
import type { BusinessServer } from "../server";
import { askerOf } from "../sessions";

/**
 * Keeps the answer's other headers, such as `location`, but replaces a "set-cookie" that it
 * already has.
 */
const withSession = (cookies: string[], answer: Answer): Answer => ({
  ...answer,
  headers: { ...answer.headers, "set-cookie": cookies },
});

/**
 * The user's contact is looked up here once and kept with the time zone in the session; later
 * changes to either show after the next sign-in.
 */
function begin({ store, sessions }: BusinessServer, user: User, timeZoneOffset: number): string[] {
  return sessions.begin(user, askerOf(store, user, timeZoneOffset));
}

interface Credentials {
  readonly UserName?: unknown;
  readonly UserPassword?: unknown;
  readonly TimeZoneOffset?: unknown;
}

function read({ incoming }: Exchange): Credentials {
  try {
    // `Object` turns null into an empty object, so that a body of "null" doesn't throw when its
    // fields are read.
    return Object(JSON.parse(incoming.body.toString()));
  } catch {
    // A broken or empty body counts as empty credentials and so ends in an ordinary refusal.
    return {};
  }
}

const refuse = (Type: string, Message: string) => json({ Code: 1, Exception: { Type, Message } });

function accept(server: BusinessServer, user: User, { TimeZoneOffset }: Credentials): Answer {
  // A missing or unreadable offset gives NaN, which becomes 0. The answer below sets `headers`
  // anew, so it takes those of `json` again to keep them beside `location`.
  const cookies = begin(server, user, Number(TimeZoneOffset) || 0);
  // Older clients read their workspace from this address.
  return withSession(cookies, { ...json({ Code: 0 }), headers: { ...json(0).headers, location: "/0" } });
}

function logIn(exchange: Exchange): Answer {
  const { server } = exchange;
  const credentials = read(exchange);
  // Case doesn't matter in names: "ANN" finds "ann". A missing name becomes the text "undefined".
  const name = String(credentials.UserName).toLowerCase();
  const user = server.company.users.find((each) => each.name.toLowerCase() === name);
  // A password in the switches goes before the server's own. Both are looked up by the stored
  // name, not by the one typed.
  const password = user && (server.switches.passwords[user.name] ?? server.passwords.get(user.name));
  // `!user` is needed beside the comparison: for an unknown name without a password both sides are
  // undefined and would count as equal.
  if (!user || password !== credentials.UserPassword) {
    return refuse("System.Security.SecurityException", "The user name or the password is wrong");
  }
  // Comes after the password check, so that expiry is told only to someone who knows the password.
  if (user.hasExpiredPassword) return refuse("Quovane.Common.PasswordExpiredException", "The password has expired");
  return accept(server, user, credentials);
}

/** Who signs in without a password: the certificate or the page of another provider is taken to say so. */
function knownUser({ company }: BusinessServer): User {
  // The order of the company's users matters: the first is the one signed in.
  const [user] = company.users;
  if (!user) throw new Error("The company has no users");
  return user;
}

function signOut({ server, incoming }: Exchange, answer: Answer): Answer {
  // Without a known session nothing is deleted, but the client is still told to drop its cookies.
  return withSession(server.sessions.end(incoming.headers.cookie), answer);
}

const page = (content: string): Answer => ({
  status: 200,
  headers: { "content-type": "text/html; charset=utf-8" },
  body: `<!DOCTYPE html><meta name="viewport" content="width=device-width"><title>Sign-in</title>${content}`,
});

/**
 * The script has to follow the form that it fills. It sends minutes, -120 for two hours ahead of
 * UTC; if it doesn't run, the empty field counts as 0.
 */
const signInPage = (action: string) =>
  page(`<form method="post" action="${action}"><input type="hidden" name="offset"><button>Sign in</button></form>
<script>document.forms[0].offset.value = new Date().getTimezoneOffset();</script>`);

/** The page of signed-in users, at which clients know that a sign-in has succeeded. */
const application = "Nui/ViewModule.aspx";
const redirect = (location: string): Answer => ({ status: 302, headers: { location } });

/** Signing in and out, with each of the ways that clients know. */
export const signIn: readonly Route[] = [
  {
    method: "POST",
    path: /^ServiceModel\/AuthService\.svc\/GetDefaultWorkspacePath$/,
    isOpen: true,
    answer: () => json("/0"),
  },
  {
    method: "GET",
    path: /^Mobile\/Services\/MobileCodeService\.ashx$/,
    isOpen: true,
    // `system` has a route for this same path that answers the empty query, so other questions are
    // declined here.
    answer: ({ server, query }) =>
      query.get("functionName") === "getAuthScheme" ? json(server.switches.authentication) : undefined,
  },
  {
    method: "GET",
    path: /^Mobile\/Services\/MobileDataService\.ashx$/,
    // Only whoever is signed in gets here.
    answer: ({ query }) => (query.size === 0 ? { status: 200 } : undefined),
  },
  { method: "POST", path: /^ServiceModel\/AuthService\.svc\/Login$/, isOpen: true, answer: logIn },
  {
    method: "POST",
    path: /^ServiceModel\/CertificateAuthService\.svc\/Login$/,
    isOpen: true,
    // The body matters just for its time zone; a name or password in it is ignored.
    answer: (exchange) =>
      exchange.server.switches.authentication.type === "Certificate"
        ? accept(exchange.server, knownUser(exchange.server), read(exchange))
        : { status: 403 },
  },
  {
    method: "POST",
    path: /^Services\/ProfileService\.asmx\/Logout$/,
    withoutToken: true,
    answer: (exchange) => signOut(exchange, { status: 200 }),
  },
  {
    method: "POST",
    path: /^rest\/MainMenuService\/Logout$/,
    withoutToken: true,
    answer: (exchange) => signOut(exchange, page("<p>You are signed out.</p>")),
  },
  {
    method: "GET",
    path: /^Nui\/ViewModule\.aspx$/,
    answer: () => page("<p>You are signed in.</p>"),
  },
  {
    method: "POST",
    path: /^ExternalLogin$/,
    isOpen: true,
    answer({ server, incoming }) {
      if (!isExternal(server)) return undefined;
      const offset = Number(new URLSearchParams(incoming.body.toString()).get("offset")) || 0;
      // The cookies travel with the redirect, so the page it leads to already finds the session.
      return withSession(begin(server, knownUser(server), offset), redirect(application));
    },
  },
  {
    method: "GET",
    path: /^(.*)$/,
    isOpen: true,
    // The pattern matches whatever path is asked for, so those that are neither the root nor the
    // provider's page must be declined first.
    answer({ server, user }, path = "") {
      if (!isExternal(server) || !["", server.switches.authentication.authUrl].includes(path)) return undefined;
      // One step up for each folder in the path: "Login/Other.aspx" has two parts and gives "../",
      // the root has one and gives "".
      const site = "../".repeat(path.split("/").length - 1);
      // Whoever is signed in goes on at once: so a client's window sees that there is somebody to sign out.
      return user ? redirect(site + application) : signInPage(`${site}ExternalLogin`);
    },
  },
];

/**
 * May stand below the routes, as their handlers call it on a request, when the module has long
 * been loaded.
 */
const isExternal = ({
  switches: {
    authentication: { type },
  },
}: BusinessServer) => type === "Federated" || type === "Extended";
