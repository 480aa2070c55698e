/*
 * Builds the rows of four contact folders, each with its filter stored as JSON text. Small helpers
 * put together columns, values and conditions, and `written` joins the conditions of a folder
 * under numbered keys. Only the folder of those met at the fair depends on the people given; the
 * others describe their contacts by a rule.
 */
import type { Row } from "../../store/model";
import { idOf } from "./chance";

type Filter = Readonly<Record<string, unknown>>;

const column = (columnPath: string) => ({ expressionType: 0, columnPath });
const value = (dataValueType: number, value: unknown) => ({
  expressionType: 2,
  parameter: { dataValueType, value },
});
/**
 * What is in `more` wins over the defaults, because it is spread last: `hasDeal` replaces
 * comparisonType 3 with 15.
 */
const condition = (filterType: number, columnPath: string, more: Filter): Filter => ({
  ...{ filterType, comparisonType: 3, isEnabled: true, leftExpression: column(columnPath) },
  ...more,
});

/** The text of a filter as the data service takes it. */
const written = (...filters: Filter[]): string =>
  JSON.stringify({
    ...{ filterType: 6, logicalOperation: 0, isEnabled: true, rootSchemaName: "Contact" },
    items: Object.fromEntries(filters.map((filter, place) => [`item${place}`, filter])),
  });

const isCustomer = condition(1, "Account.Type.Name", { rightExpression: value(1, "Customer") });
const hasDeal = condition(5, "[Deal:Contact].Id", { comparisonType: 15, subFilters: null });
const hasBirthday = condition(2, "BirthDate", { comparisonType: 2, isNull: false });
/**
 * Refers to a macro and holds no fixed id, so the filter's text is the same for everyone.
 */
const isMine = condition(1, "Owner", { rightExpression: { expressionType: 1, functionType: 1, macrosType: 2 } });

/** Folders of contacts: of some kind, put there by hand, and a favourite. */
export function makeFolders(people: readonly { readonly row: Row }[]): Row[] {
  // Places 7, 47, 87 and so on, so the choice depends on the order of the people; fewer than eight
  // give an empty list.
  const met = people.filter((_, place) => place % 40 === 7).map(({ row }) => value(10, row.Id));
  const folder = (name: string, Name: string, FolderType: number, ...filters: Filter[]) => ({
    ...{ Id: idOf(`Folder ${name}`), Name, ModelName: "Contact", FolderType },
    Filter: written(...filters),
  });
  // Parent is made from the same text as the id of the first folder; if one changes, the other
  // must too.
  return [
    folder("customers", "Customers", 2, isCustomer),
    { ...folder("buyers", "With deals", 2, isCustomer, hasDeal), Parent: idOf("Folder customers") },
    folder("fair", "Met at the fair", 1, condition(4, "Id", { rightExpressions: met })),
    folder("birthdays", "Cards to write", 3, hasBirthday, isMine),
  ];
}
