/*
 * Chooses the title and text of an error log entry by the type of the exception that the server's
 * refusal carries. Each known type has a pair of writers that fill translated templates; a writer
 * answers an empty string when it has nothing fitting to say. The two exported entry functions
 * take that, or an unknown type, as the sign to fall back to the caption with the record's name,
 * or to the entry's own title.
 */
import { findText, type TextKey, text } from "#core/texts/texts";
import { formatText } from "#toolkit/text/format";
import { ExceptionKeys, type RefusalData } from "../refusals/judgement";

// How an entry of the synchronization error log reads, in the user's language. `section` is the caption of the model.

type Data = Partial<RefusalData> | null | undefined;
type Write = (section: string, data: Data) => string;

const generic = "GenericOdataDbOperationException";
const { ForeignKeyException, SecurityException, ItemNotFoundException } = ExceptionKeys;

/** A record without a name is told by its section alone. */
export function titleTemplate(key: string, displayValue: unknown): string {
  // A missing template becomes an empty string rather than an error, which is what lets the
  // callers go on to their next choice with a plain "or".
  return findText(`Sys.${key}.${displayValue ? "TitleWithDisplayValue" : "TitleWithoutDisplayValue"}.Template`) ?? "";
}

/**
 * Whether data has a name picks the template, so the places given must suit that variant.
 */
function fillTitle(key: string, data: Data, ...places: readonly unknown[]): string {
  const template = titleTemplate(key, data?.primaryDisplayValue);
  return template && formatText(template, ...places);
}

/**
 * Without a name the section moves up to the first place. A subtype such as UniqueIndexException
 * that has no title template gets the generic one, filled with the same places.
 */
export const databaseTitle: Write = (section, data) => {
  const name = data?.primaryDisplayValue;
  const places = name ? [name, section] : [section];
  // Not every kind has a title of its own.
  return fillTitle(data?.exceptionSubtype || generic, data, ...places) || fillTitle(generic, data, ...places);
};

/**
 * Without a name the title stays empty, and entryTitle builds one such as "People: Bob" from the
 * entry itself.
 */
export const rightsTitle: Write = (section, data) =>
  data?.primaryDisplayValue ? fillTitle(SecurityException, data, data.primaryDisplayValue, section) : "";

/**
 * The section keeps the second place even without a name, unlike in databaseTitle; both variants
 * of this template have to count on that.
 */
export const notFoundTitle: Write = (section, data) =>
  fillTitle(ItemNotFoundException, data, data?.primaryDisplayValue, section);

/**
 * Only a foreign key failure can name columns: Owner and Account become 'Owner', 'Account'.
 * Without any columns the list is empty and the sentence keeps a gap there.
 */
export const databaseText: Write = (_section, data) => {
  if (data?.exceptionSubtype !== ForeignKeyException) return text(`Sys.${generic}.Text.Template`);
  const columns = (data.potentialErrorColumns ?? []).map((name) => `'${name}'`);
  return text("Sys.ForeignKeyException.Text.Template", columns.join(", "));
};

/**
 * The spaces belong to the value: with a name they surround it, without one a single space keeps
 * the words apart.
 */
export const notFoundText: Write = (section, data) => {
  const name = data?.primaryDisplayValue;
  return text("Sys.ItemNotFoundException.Text.Template", name ? ` '${name}' ` : " ", section);
};

/** Why a record can't be deleted to which others refer. */
export const referencedText = () => text("Sys.Exception.DeleteConstraintException.Message");

/**
 * The delete constraint has an empty title on purpose of the fallback, so its entry is headed by
 * section and name while the text gives the reason.
 */
const writers: Record<string, { title: Write; text: Write }> = {
  "Quovane.ODataDbOperationException": { title: databaseTitle, text: databaseText },
  "Quovane.ODataDeleteConstraintException": { title: () => "", text: referencedText },
  "Quovane.ODataSecurityException": { title: rightsTitle, text: () => text("Sys.SecurityException.Text.Template") },
  "Quovane.ODataItemNotFoundException": { title: notFoundTitle, text: notFoundText },
};
const writerOf = (data: Data) => writers[data?.exceptionType ?? ""];

/**
 * The name used in the fallback is the entry's own display value, not the one in data, and the two
 * may differ.
 */
export function entryTitle(section: string, data: Data, displayValue: unknown): string {
  return writerOf(data)?.title(section, data) || section + (displayValue ? `: ${displayValue}` : "");
}

export function entryText(section: string, data: Data, title: string | null | undefined): string {
  const label: TextKey = "Sys.ExceptionErrors.label";
  // An entry without data or with an unlisted type shows its title behind the error label; without
  // a title as well, the text is empty.
  return writerOf(data)?.text(section, data) || (title ? `${text(label)}: ${title}` : "");
}
