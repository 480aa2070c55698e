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

/** At most 5,000 characters of a text. */
export function excerpt(text: string): string {
  return text.length > 5000 ? `${text.slice(0, 4997).trim()}...` : text;
}
