import { writeSqlDate } from "#core/dates/travel";
import { InvalidParameterException } from "#core/failures/exceptions";
import { type ColumnType, ColumnTypes } from "#core/vocabulary/enums";
import { isRecord } from "#data/models/converters";
import { Base } from "#toolkit/classes/base";
import { singleton } from "#toolkit/classes/publish";
import { isDate, isPlainObject } from "#toolkit/objects";
import { hideZeros } from "../engine/zeros";

/**
 * Writes values as statements hold them, which is also how the local database stores them. Only numbers stand without
 * quotes: whatever else a value is, it can't leave its place in the statement.
 */
class ValueToSqlValueConverter extends Base {
  readonly nullValue = "NULL";
  private lastTime = Number.NaN;
  private lastMoment = "";

  /** Takes a value and its column type, or both in one configuration. */
  convert(given: unknown, type?: ColumnType | null): string | number {
    return type === undefined && isPlainObject(given) && "value" in given
      ? this.encode(given.value, given.type as ColumnType, given.encloseWithQuotes !== false)
      : this.encode(given, type, true);
  }

  private encode(
    value: unknown,
    columnType: ColumnType | null | undefined,
    encloseWithQuotes: boolean,
  ): string | number {
    if (value === null || value === undefined) return this.nullValue;
    switch (columnType) {
      case ColumnTypes.string:
        return this.encodeString(String(value), encloseWithQuotes);
      case ColumnTypes.lookup:
      case ColumnTypes.guid:
        return this.encodeIdentifier(value);
      case ColumnTypes.date:
      case ColumnTypes.time:
      case ColumnTypes.datetime:
        return isDate(value) ? this.encodeDate(value, columnType) : this.encodeString(String(value), true);
      case ColumnTypes.bool:
        return value ? "1" : "0";
      case ColumnTypes.number:
        return this.encodeNumber(value);
      case ColumnTypes.decimal:
        return this.encodeDecimal(value);
      case ColumnTypes.image:
      case ColumnTypes.binary:
        return this.encodeString(encodeURIComponent(String(value)), true);
      case null:
      case undefined:
        break;
      default:
        columnType satisfies never;
    }
    return this.encodeUntyped(value);
  }

  encodeString(text: string, encloseWithQuotes?: boolean): string {
    const stored = hideZeros(text);
    const escaped = stored.includes("'") ? stored.replaceAll("'", "''") : stored;
    return encloseWithQuotes ? `'${escaped}'` : escaped;
  }

  /** The moment as ISO 8601 text in UTC, with a blank for its "T". */
  encodeDateTime(date: Date): string {
    return writeSqlDate(date, ColumnTypes.datetime);
  }

  private encodeDate(date: Date, type: ColumnType): string {
    const time = date.getTime();
    if (Number.isNaN(time)) return this.nullValue;
    // The stamps of records that are written together are one and the same moment.
    if (type !== ColumnTypes.datetime) return `'${this.checkDate(writeSqlDate(date, type))}'`;
    if (time !== this.lastTime) {
      this.lastMoment = `'${this.checkDate(writeSqlDate(date, type))}'`;
      this.lastTime = time;
    }
    return this.lastMoment;
  }

  /** Years of more than four digits would neither come back nor compare. */
  private checkDate(text: string): string {
    if (text.length > "2020-05-01 09:30:00.000Z".length) throw InvalidParameterException.create({ parameter: text });
    return text;
  }

  /** A record stands for its identifier. */
  private encodeIdentifier(value: unknown): string {
    const id = isRecord(value) ? value.getPrimaryColumnValue() : value;
    return id === null || id === undefined ? this.nullValue : this.encodeString(String(id).toLowerCase(), true);
  }

  private encodeNumber(value: unknown): string | number {
    const isBlank = typeof value === "string" && value.trim() === "";
    const number =
      typeof value === "number" ? value : typeof value === "object" || isBlank ? Number.NaN : Number(value);
    return Number.isFinite(number) ? number : this.nullValue;
  }

  /** Decimals are stored as texts, and the engine makes texts of 15 digits: a longer number has to be one already. */
  private encodeDecimal(value: unknown): string | number {
    const number = this.encodeNumber(value);
    if (typeof number !== "number" || Number.isSafeInteger(number)) return number;
    const text = String(number);
    return text.length > 15 ? `'${text}'` : number;
  }

  private encodeUntyped(value: unknown): string | number {
    if (typeof value === "number" || typeof value === "boolean") return this.encodeNumber(value);
    if (isRecord(value)) return this.encodeIdentifier(value);
    return isDate(value) ? this.encodeDate(value, ColumnTypes.datetime) : this.encodeString(String(value), true);
  }
}

export const sqlValues = singleton(ValueToSqlValueConverter, "Quovane.Sql.ValueToSqlValueConverter");

/** Identifiers, or records that stand for theirs, as statements hold them. */
export const idSql = (id: unknown) => String(sqlValues.convert(id, ColumnTypes.guid));
export const idsSql = (ids: readonly unknown[]) => ids.map(idSql).join(", ");
