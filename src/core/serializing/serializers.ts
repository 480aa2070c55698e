/*
 * Holds serializers that are called on the class itself, for values that need a special form. An
 * exception becomes a flat record of separately encoded values, with its class name under a
 * reserved key and its inner exception as a nested record; the way back reads that key to create
 * the same class again. A select query is only written, field by field, into the shape of the
 * request.
 */
import type { Exception } from "#core/failures/exception";
import { decode, encode } from "#core/texts/json";
import { Base } from "#toolkit/classes/base";
import { published } from "#toolkit/classes/publish";
import { classNameOf, createByName } from "#toolkit/classes/registry";

/** Serializers of single classes, which work without an object of their own. */
@published("Quovane.serializer.Base")
export class BaseSerializer extends Base {
  static serialize(_value: unknown): unknown {
    return undefined;
  }

  static deserialize(_data: unknown): unknown {
    return undefined;
  }
}

type Data = Record<string, unknown>;

/** Carries an exception to another script context: a plain record whose values are JSON texts. */
@published("Quovane.serializer.Exception", { also: ["Quovane.ExceptionSerializer"] })
export class ExceptionSerializer extends BaseSerializer {
  /**
   * An exception may have a className value of its own, as the plugin exception in the tests does.
   * Under the plain key that value, written later, would replace the name of the class.
   */
  static ClassNamePropertyName = "Quovane.ExceptionSerializer:className";

  static override serialize(exception: Exception | null | undefined): Data | null {
    if (!exception) return null;
    // The inner exception is kept out of the loop because it goes through this method itself,
    // which records its class too. The chain ends where there is none, with null.
    const { innerException, ...values } = exception.getCurrentConfig();
    const data: Data = { [this.ClassNamePropertyName]: classNameOf(exception) };
    // Encoding each value by itself limits a loss to that value: data that hold themselves come
    // back as null, while the message still arrives.
    for (const [name, value] of Object.entries(values)) data[name] = encode(value, null, undefined, true);
    data.innerException = this.serialize(innerException as Exception | null);
    return data;
  }

  static override deserialize(data: Data | null | undefined): Exception | null {
    if (!data) return null;
    const { [this.ClassNamePropertyName]: name, innerException, ...texts } = data;
    // A missing or empty text becomes null without being decoded. The text "0" has a length of 1,
    // so a type of 0 comes back as 0.
    const values = Object.entries(texts).map(([key, text]) => [
      key,
      (text as string | null)?.length ? decode(String(text)) : null,
    ]);
    const config = { ...Object.fromEntries(values), innerException: this.deserialize(innerException as Data | null) };
    const exception = createByName<Exception>(String(name), config);
    // Inner exceptions get this mark too, since they are restored by the same method.
    exception.isRestored = true;
    return exception;
  }
}

interface SelectQuery {
  readonly columns: { eachKey(visit: (key: unknown, column: unknown) => void): void };
  readonly isDistinct: boolean;
  readonly isHierarchical: boolean;
  readonly requestAllColumns: boolean;
  readonly rowCount: number;
  readonly serverESQCacheParameters: object;
  readonly modelName: string | null;
  readonly operationType: number;
}

/** Writes the body of the data service's select request. */
@published("Quovane.serializer.EntitySchemaQuery", { also: ["Quovane.EntitySchemaQuerySerializer"] })
export class EntitySchemaQuerySerializer extends BaseSerializer {
  static serializeColumns(columns: SelectQuery["columns"]): { items: Data } {
    const items: Data = {};
    // Insertion order is the order of the columns in the request, except that JavaScript puts keys
    // that look like whole numbers first. The column objects are passed on as they are.
    columns.eachKey((key, column) => {
      items[String(key)] = column;
    });
    return { items };
  }

  static override serialize(query: SelectQuery): Data {
    return {
      columns: this.serializeColumns(query.columns),
      isDistinct: query.isDistinct,
      filters: null,
      isHierarchical: query.isHierarchical,
      allColumns: query.requestAllColumns,
      rowCount: query.rowCount,
      serverESQCacheParameters: query.serverESQCacheParameters,
      rootSchemaName: query.modelName,
      operationType: query.operationType,
    };
  }
}
