import { truncateSymbols } from "#core/texts/truncate";

/** Members that no log or report may show. */
const secret = /password|csrf|^(set-)?cookie$/i;

/**
 * Data as JSON for logs and reports. Secrets are left out. Where data holds itself, each object is written one time;
 * what can't be written at all gives the reason instead.
 */
export function json(value: unknown, indent = ""): string {
  try {
    return JSON.stringify(value, hideSecrets, indent) ?? "null";
  } catch {
    // below, with more care
  }
  const seen = new Set<unknown>();
  const careful = (key: string, member: unknown) => {
    if (typeof member === "bigint") return String(member);
    if (typeof member !== "object" || member === null) return hideSecrets(key, member);
    if (seen.has(member)) return "(see above)";
    seen.add(member);
    return hideSecrets(key, member);
  };
  try {
    return JSON.stringify(value, careful, indent) ?? "null";
  } catch (error) {
    return JSON.stringify(`Not to be written: ${error}`);
  }
}

function hideSecrets(key: string, value: unknown): unknown {
  return value && secret.test(key) ? "***" : value;
}

/** As much of a long text as a log entry should hold. */
export function excerpt(text: string): string {
  return truncateSymbols(text, 5000, "...");
}
