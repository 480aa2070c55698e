import { text } from "#core/texts/texts";
import type { BaseModelClass } from "#data/models/baseModel";
import { databaseText, referencedText } from "#sync/errorLog/entryTexts";
import { ExceptionKeys, type RefusalData } from "#sync/refusals/judgement";
import { find } from "#toolkit/classes/registry";
import type { RecordModel } from "#toolkit/records/record";
import { formatText } from "#toolkit/text/format";
import { encodeHtml } from "#toolkit/text/html";

// How the rows of the synchronization log read. Values come and texts go as markup.

type Values = Readonly<Record<string, unknown>>;

/** What the export has kept of a refusal; none when it can't be read. */
export function parseAdditionalData(given: unknown): Partial<RefusalData> | null {
  try {
    const data: unknown = JSON.parse(String(given ?? "").replaceAll("&quot;", "'"));
    return typeof data === "object" ? data : null;
  } catch {
    return null;
  }
}

export function captionOf(modelName: unknown): string {
  return encodeHtml(find<BaseModelClass>(String(modelName ?? ""))?.Caption || String(modelName ?? ""));
}

/** Records without a name of their own, such as pictures, are called by their identifier, which says nothing to anybody. */
const nameBeside = (id: unknown, name: unknown) => (name === id ? "" : name);

/** Which record it is about. Where no change waits any more, the data says so. */
export function errorTitle(values: Values, data: Partial<RefusalData> | null): string {
  const caption = captionOf(values["SysMobileLog.ModelName"] || data?.modelName);
  const id = values["SysMobileLog.RecordId"] || data?.recordId;
  const name = nameBeside(id, values.SysMobileLog || encodeHtml(String(data?.primaryDisplayValue ?? "")));
  if (name) return formatText(text("Sys.SyncLogPage.ErrorTitleWithDisplayValue.Template"), name, caption);
  if (caption) return formatText(text("Sys.SyncLogPage.ErrorTitleWithoutDisplayValue.Template"), caption);
  return text("Sys.Exception.SyncException");
}

/** Why the server refused it. Of references it speaks as databases do, which helps no user. */
export function errorReason(values: Values, data: Partial<RefusalData> | null): string {
  if (data?.exceptionType === "Quovane.ODataDeleteConstraintException") return encodeHtml(referencedText());
  const isReferenceBroken = data?.exceptionSubtype === ExceptionKeys.ForeignKeyException;
  if (isReferenceBroken && data.potentialErrorColumns?.length) return encodeHtml(databaseText("", data));
  return String(values.Title || text("Sys.Exception.SyncException"));
}

export function changeTitle({ ModelName, RecordId, RecordPrimaryDisplayValue }: Values): string {
  const caption = captionOf(ModelName);
  const name = nameBeside(RecordId, RecordPrimaryDisplayValue);
  return name ? `${caption}: ${name}` : caption;
}

/** Keeps the first of the rows that are about the same. */
export function firstOf(subjectOf: (row: RecordModel) => unknown) {
  const seen = new Set<unknown>();
  return {
    isFirst(record: RecordModel): boolean {
      const subject = subjectOf(record) || "";
      return !seen.has(subject) && Boolean(seen.add(subject));
    },
    forget: () => seen.clear(),
  };
}
