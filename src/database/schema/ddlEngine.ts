/*
 * Builds SQL texts from model and column descriptions and returns them, leaving it to the callers
 * to collect or run them in order. A statement is joined from a fixed head, in most cases an
 * optional existence clause, and encoded names. Nothing is kept between calls. The encoding
 * functions throw on a text that is no valid name, so a bad description fails before its statement
 * exists.
 */
import { byColumnType } from "#core/vocabulary/enums";
import { Base } from "#toolkit/classes/base";
import { singleton } from "#toolkit/classes/publish";
import { encodeColumnName, encodeName } from "../sql/names";
import type { ModelColumnMetadata, ModelMetadata } from "./modelMetadata";

/** The child rows that go when a row of the parent goes. */
export interface CascadeConfig {
  /** The parent's key column. */
  readonly refColumn: string | null;
  readonly model: string;
  /** The child's lookup column. */
  readonly column: string;
}

const lineBreak = "\r\n";

/** Writes the statements that shape the local database; it runs none. */
class DDLEngine extends Base {
  readonly cascadeDeleteTriggerNameSuffix = "OnCascadeDeleteTrigger";
  /** Decimals are texts, so that no digit is lost. */
  readonly dataTypesMap = byColumnType({
    ...{ string: "TEXT", lookup: "TEXT", guid: "TEXT", decimal: "TEXT" },
    ...{ number: "INTEGER", bool: "BOOLEAN" },
    ...{ date: "DATETIME", datetime: "DATETIME", time: "DATETIME" },
    ...{ image: "BLOB", binary: "BLOB" },
  });

  /**
   * The text brings its own blanks on both sides, so callers put it straight between keyword and
   * name: "DROP TABLE" + " IF EXISTS " + "[Contact]". Without the switch one blank remains, which
   * still has to part the two.
   */
  getExistSql(switchOnExistOperator?: boolean, isNot?: boolean): string {
    if (!switchOnExistOperator) return " ";
    return isNot ? " IF NOT EXISTS " : " IF EXISTS ";
  }

  /**
   * A type without an entry in the map, such as the null that an unknown type name becomes, is
   * stored as TEXT.
   */
  getColumnDefinition(column: ModelColumnMetadata): string {
    return `${this.encodeColumn(column)} ${this.dataTypesMap.get(column.type) ?? "TEXT"}`;
  }

  generateCreateTableSQL(model: ModelMetadata, ifNotExists?: boolean): string {
    const head = `CREATE TABLE${this.getExistSql(ifNotExists, true)}${encodeName(model.name)}`;
    if (model.columns.length === 0) return head;
    const columns = model.columns.map((column) => {
      // Names are compared exactly; a model whose primary column name is null gets a table without
      // a key.
      const key = column.name === model.primaryColumnName ? " NOT NULL PRIMARY KEY" : "";
      return this.getColumnDefinition(column) + key;
    });
    return `${head} (${lineBreak}${columns.join(`,${lineBreak}`)}${lineBreak})`;
  }

  generateDropTableSQL(model: ModelMetadata, ifExists?: boolean): string {
    return `DROP TABLE${this.getExistSql(ifExists)}${encodeName(model.name)}`;
  }

  generateAddColumnSQL(modelName: string, column: ModelColumnMetadata): string {
    return `ALTER TABLE ${encodeName(modelName)} ADD COLUMN ${this.getColumnDefinition(column)}`;
  }

  generateCreateIndexSQL(
    indexName: string,
    modelName: string,
    column: ModelColumnMetadata,
    ifNotExists?: boolean,
  ): string {
    const head = `CREATE INDEX${this.getExistSql(ifNotExists, true)}${encodeName(indexName)}`;
    return `${head} ON ${encodeName(modelName)}(${this.encodeColumn(column)});`;
  }

  generateCreateTriggerForCascadeDeleteSQL(
    modelName: string,
    children: readonly CascadeConfig[],
    ifNotExists?: boolean,
  ): string {
    const deletes = children.map(({ refColumn, model, column }) => {
      const child = encodeName(model);
      // The config carries no column type, so the stored form of a lookup is asked for outright:
      // Owner of Activity gives [Activity].[OwnerId].
      const reference = `${child}.${encodeColumnName(column, true, true)}`;
      return `DELETE FROM ${child} WHERE ${reference} = OLD.${encodeName(String(refColumn))};`;
    });
    return [
      `CREATE TRIGGER${this.getExistSql(ifNotExists, true)}${this.encodeTrigger(modelName)}`,
      `BEFORE DELETE ON ${encodeName(modelName)}`,
      "BEGIN",
      ...deletes,
      "END;",
    ].join(lineBreak);
  }

  generateDropTriggerForCascadeDeleteSQL(modelName: string, ifExists?: boolean): string {
    return `DROP TRIGGER${this.getExistSql(ifExists)}${this.encodeTrigger(modelName)}`;
  }

  /**
   * Creating and dropping both take the name from here, so a drop finds what a create made. The
   * suffix is added before encoding, to stand inside the brackets:
   * [ContactOnCascadeDeleteTrigger].
   */
  private encodeTrigger(modelName: string): string {
    return encodeName(modelName + this.cascadeDeleteTriggerNameSuffix);
  }

  private encodeColumn(column: ModelColumnMetadata): string {
    return encodeColumnName(column.name, column.type, true);
  }
}

export const ddlEngine = singleton(DDLEngine, "Quovane.Sql.DDLEngine");
