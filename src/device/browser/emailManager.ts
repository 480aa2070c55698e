import type { WrittenEmail } from "#device/facades/emailManager";
import { run } from "#toolkit/answer";
import { define } from "#toolkit/classes/define";
import { environment } from "#toolkit/environment";

/** The longest text that mail programs take from an address. */
const longest = 1967;
const pause = 50;

/** Without the frames of call stacks, which would take all the room. */
function shorten(body: string): string {
  return body
    .replace(/\r?\n {4}at .*/g, "")
    .replace(/^.*(?:callstack|Stack trace).*$/gm, "")
    .replace(/^ *\r\n/gm, "");
}

/** Cuts an encoded text between two characters, never within one. */
function cut(encoded: string): string {
  let kept = encoded.slice(0, longest);
  while (!isWhole(kept)) kept = kept.slice(0, kept.lastIndexOf("%"));
  return kept;
}

function isWhole(encoded: string): boolean {
  try {
    return decodeURIComponent(encoded) !== null;
  } catch {
    return false;
  }
}

/** Each part is encoded by itself, so that none can add a recipient or another field. */
function addressOf({ to, subject, body }: WrittenEmail): string {
  const recipient = encodeURIComponent(String([to].flat()[0] ?? "")).replaceAll("%40", "@");
  return `mailto:${recipient}?subject=${encodeURIComponent(subject ?? "")}&body=${cut(encodeURIComponent(shorten(body ?? "")))}`;
}

define("Quovane.WebKitEmailManager", {
  singleton: true,
  /** Has the computer's own mail program open the e-mail, and shows it to developers. */
  sendEmail(email: WrittenEmail): void {
    const lines = ["E-Mail", `To: ${[email.to].flat()[0]}`, `Subject: ${email.subject}`, "Body:", email.body ?? ""];
    // biome-ignore lint/suspicious/noConsole: this is for the developer at the browser
    for (const line of lines) console.log(line);
    environment.setTimeout(() => {
      environment.leaveFor(addressOf(email));
      environment.setTimeout(() => run(email.callback, email.scope, []), pause);
    }, pause);
  },
});
