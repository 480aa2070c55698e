/*
 * Holds a value with its server type and turns it into the written form when it is serialized, so
 * the value itself stays as it was given until then.
 */
import { writeServiceDate } from "#core/dates/travel";
import { Serializable } from "#core/serializing/serializable";
import { DataValueType } from "#core/vocabulary/enums";
import { isRecord } from "#data/models/converters";
import { Base } from "#toolkit/classes/base";
import { mix } from "#toolkit/classes/mixin";
import { options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import { isDate, isEmpty } from "#toolkit/objects";
import { type Described, fromDescription } from "./description";

/** A value of a query with the server's type of it. */
@published("Quovane.data.query.Parameter", { also: ["Quovane.QueryParameter"] })
export class Parameter extends options(mix(Base, Serializable), {
  dataValueType: DataValueType.Text as DataValueType,
  value: null as unknown,
}) {
  static getInstance(config: Described<Parameter>): Parameter | null {
    return fromDescription(config, config instanceof Parameter, (description) => Parameter.create(description));
  }

  override getSerializableProperties(): Record<string, unknown> {
    // Emptiness is tested before the type, so a Boolean without a value is written as null and not
    // as false. Zero is a value and is kept.
    const { dataValueType, value } = this;
    return { dataValueType, value: isEmpty(value) ? null : writeValue(value, dataValueType) };
  }
}

function writeValue(value: unknown, type: DataValueType): unknown {
  // A record stands for its primary key, whatever the type says.
  if (isRecord(value)) return value.getPrimaryColumnValue() ?? null;
  switch (type) {
    case DataValueType.Date:
    case DataValueType.Time:
    case DataValueType.DateTime:
      return writeDate(value, type);
    case DataValueType.Boolean:
      // Text counts as true unless it spells "false" in any case, so "False" gives false and "0"
      // gives true. Other values follow the truth rules of the language.
      return typeof value === "string" ? value.toLowerCase() !== "false" : Boolean(value);
    default:
      return value;
  }
}

/** The server takes a date in quotes of its own; configuration may have them already. */
function writeDate(value: unknown, type: DataValueType): unknown {
  // An invalid date has no text form, so it is written as null.
  if (isDate(value) && Number.isNaN(value.getTime())) return null;
  const text = isDate(value) ? writeServiceDate(value, type) : value;
  // Quotes are added just where they are lacking: 2026-05-04 gains a pair, and a text that already
  // has them is left alone. A value that is neither a date nor text, such as a number, passes
  // unchanged.
  return typeof text === "string" && !/^".*"$/.test(text) ? `"${text}"` : text;
}
