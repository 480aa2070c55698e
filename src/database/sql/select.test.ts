/*
 * Compares whole SELECT statements with the text expected for a small set of business models.
 * Queries go through one helper into SelectBuilder, and the results show how columns, filter and
 * order share joins and aliases, and how the column map leads from a column to its names in the
 * result. Since the full text is compared, a changed order of columns or joins fails a test even
 * if the rows would be the same. The last cases make sure that unknown paths throw wherever they
 * are used.
 */
import { afterEach, beforeAll, describe, expect, test, vi } from "vitest";
import { logger } from "#core/log/logger";
import { platform } from "#core/platform/platform";
import { ColumnTypes, FilterFunctions, FilterTypes } from "#core/vocabulary/enums";
import { Filter } from "#data/filters/filter";
import type { BaseModelClass } from "#data/models/baseModel";
import { defineModel } from "#data/models/modelFactory";
import { systemModels } from "#data/models/systemModels";
import { QueryConfig } from "#data/queries/queryConfig";
import { defineBusinessModels } from "../../../tests/businessModels";
import { countExpression } from "./aliasManager";
import { type ColumnMap, SelectBuilder, type SelectConfig } from "./selectBuilder";

/**
 * Filled only before the first test runs, so tables of test.each, which are evaluated earlier,
 * can't use it.
 */
let models: ReturnType<typeof defineBusinessModels>;
beforeAll(() => {
  models = defineBusinessModels();
});
// The platform flag is shared state: left on, it would add COLLATE UNICODE to the ordering in
// later tests.
afterEach(() => {
  platform.isAndroid = false;
  vi.restoreAllMocks();
});

/**
 * The extra configuration is spread last, so a test passes just the parts it is about; a column
 * map given here is filled while the statement is built.
 */
function select(model: BaseModelClass, query: object, config: Partial<SelectConfig> = {}): string {
  return SelectBuilder.build({ model, queryConfig: QueryConfig.create({ ...query }), ...config });
}

test("a page of contacts with their accounts is read in one statement, whose map tells where the values are", () => {
  const columnMap: ColumnMap = new Map();
  const filter = Filter.create({ property: "Name", funcType: FilterFunctions.StartsWith, value: "a1" });
  const query = { columns: ["Name", "Account", "Id"], orderByColumns: ["Name"] };
  // A prefix becomes a range whose upper bound has the last character raised by one, from 'a1' to
  // 'a2'. Comparison tells small from capital letters, so the capital form gets its own range.
  const where =
    "WHERE (([Contact].[Name] >= 'a1' AND [Contact].[Name] < 'a2') OR ([Contact].[Name] >= 'A1' AND [Contact].[Name] < 'A2'))";
  // SQLite takes a negative offset as zero and a negative limit as none, so a page may set either
  // one alone.
  expect(select(models.Contact, query, { columnMap, filter, top: 25 })).toBe(
    `SELECT [Contact].[Name] AS [ContactName], [Contact].[AccountId] AS [ContactAccountId], [Account].[Id] AS [AccountId], [Account].[Name] AS [AccountName], [Contact].[Id] AS [ContactId] FROM [Contact] AS [Contact] LEFT JOIN [Account] AS [Account] ON [Contact].[AccountId] = [Account].[Id] ${where} ORDER BY [Contact].[Name] ASC LIMIT 25 OFFSET -1`,
  );
  // An expanded lookup has two identifiers: Id comes from the joined row and is null if that row
  // is missing, while IdInParent is the reference stored in the contact itself.
  expect([...columnMap]).toEqual([
    ["Name", "ContactName"],
    ["Account", { Id: "AccountId", Name: "AccountName", IdInParent: "ContactAccountId" }],
    ["Id", "ContactId"],
  ]);
  // Without columns nothing asks for the account, so its join disappears and the count runs over
  // the contacts alone; the filter stays the same as for the page.
  const count = { columns: [], orderByColumns: ["Name"] };
  expect(select(models.Contact, count, { filter, queryColumnExpressions: [countExpression] })).toBe(
    `SELECT COUNT(*) AS count FROM [Contact] AS [Contact] ${where} ORDER BY [Contact].[Name] ASC`,
  );
});

describe("joins", () => {
  test("each path has one join, whoever asks for it, and each table its own alias", () => {
    // Contact occurs three times: as the main table, as Contact1 for the owner and as Contact2 for
    // the account's primary contact. Filter and order name the owner again and get Contact1, not
    // another join. The identifier of each joined row is read too, even of the account, which is
    // only passed through.
    const columns = ["Owner.Name", "Account.PrimaryContact.Name"];
    const filter = Filter.create({ property: "Owner.Name", value: "x" });
    expect(select(models.Contact, { columns, orderByColumns: ["Owner.Name"] }, { filter, skip: 50 })).toBe(
      "SELECT [Contact1].[Id] AS [Contact1Id], [Contact1].[Name] AS [Contact1Name], [Account].[Id] AS [AccountId], [Contact2].[Id] AS [Contact2Id], [Contact2].[Name] AS [Contact2Name] FROM [Contact] AS [Contact] LEFT JOIN [Contact] AS [Contact1] ON [Contact].[OwnerId] = [Contact1].[Id] LEFT JOIN [Account] AS [Account] ON [Contact].[AccountId] = [Account].[Id] LEFT JOIN [Contact] AS [Contact2] ON [Account].[PrimaryContactId] = [Contact2].[Id] WHERE [Contact1].[Name] = 'x' ORDER BY [Contact1].[Name] ASC LIMIT -1 OFFSET 50",
    );
  });

  test("rows that refer to the row are joined as the path's symbols say", () => {
    const columns = ["Id"];
    // The brackets hold the other table, its column and the column of this row to compare with;
    // the leading "=" asks for an INNER JOIN, so contacts without a recent entry drop out. The
    // order alone brings in the join, and nothing of that table is selected.
    const recents = {
      columns,
      orderByColumns: [{ column: "=[SysMobileRecents:RecordId:Id].ModifiedOn", orderType: "desc" }],
    };
    expect(select(models.Contact, recents)).toBe(
      "SELECT [Contact].[Id] AS [ContactId] FROM [Contact] AS [Contact] INNER JOIN [SysMobileRecents] AS [SysMobileRecents] ON [Contact].[Id] = [SysMobileRecents].[RecordId] ORDER BY [SysMobileRecents].[ModifiedOn] DESC",
    );
    // The replaced logger keeps the output quiet and records the call that is checked below.
    const warn = vi.spyOn(logger, "warn").mockReturnValue();
    // With the third part left out, the row's Id is compared. The other column is a lookup, so it
    // is written as ContactId.
    expect(select(models.Contact, { columns: ["<>[Activity:Contact].Amount"], isDistinct: true })).toBe(
      "SELECT DISTINCT [Activity].[Amount] AS [ActivityAmount] FROM [Contact] AS [Contact] LEFT JOIN [Activity] AS [Activity] ON [Contact].[Id] = [Activity].[ContactId]",
    );
    expect(warn).toHaveBeenCalledWith("SQLite does not support join type: FullOuter. LEFT JOIN will be used instead");
  });

  test("a record may be known by the one to which it refers", () => {
    const refer = (name: string) => ({ name, columnType: ColumnTypes.lookup, modelName: name });
    const name = { name: "Name", columnType: ColumnTypes.string };
    // The primary column is itself a lookup and is stored as ContactId, so a join that assumed
    // [Id] would name a column that Card doesn't have.
    defineModel({ name: "Card", primaryColumnName: "Contact", columns: [refer("Contact"), name] });
    const Visit = defineModel({ name: "Visit", columns: [refer("Card")] });
    expect(select(Visit, { columns: ["Card.Name"] })).toContain("ON [Visit].[CardId] = [Card].[ContactId]");
  });

  test("a lookup that isn't expanded gives its identifier alone", () => {
    const columnMap: ColumnMap = new Map();
    expect(select(models.Contact, { columns: ["Account"], expandLookupColumns: false }, { columnMap })).toBe(
      "SELECT [Contact].[AccountId] AS [ContactAccountId] FROM [Contact] AS [Contact]",
    );
    // There is no join, hence neither Id nor Name in the map, only the place of the stored
    // reference.
    expect(columnMap.get("Account")).toEqual({ IdInParent: "ContactAccountId" });
  });

  test("system tables are read without the tables that only a synchronization brings", () => {
    // Both of the last two are lookups, but only SysMobileLog is joined; CreatedBy yields its
    // stored identifier and no name.
    const columns = ["Title", "SysMobileLog", "CreatedBy"];
    expect(select(systemModels.SysMobileSyncErrorLog, { columns })).toBe(
      "SELECT [SysMobileSyncErrorLog].[Title] AS [SysMobileSyncErrorLogTitle], [SysMobileSyncErrorLog].[SysMobileLogId] AS [SysMobileSyncErrorLogSysMobileLogId], [SysMobileLog].[Id] AS [SysMobileLogId], [SysMobileLog].[RecordPrimaryDisplayValue] AS [SysMobileLogRecordPrimaryDisplayValue], [SysMobileSyncErrorLog].[CreatedById] AS [SysMobileSyncErrorLogCreatedById] FROM [SysMobileSyncErrorLog] AS [SysMobileSyncErrorLog] LEFT JOIN [SysMobileLog] AS [SysMobileLog] ON [SysMobileSyncErrorLog].[SysMobileLogId] = [SysMobileLog].[Id]",
    );
  });
});

test("Android orders texts by the user's language; decimals are ordered as numbers", () => {
  platform.isAndroid = true;
  // Null has to count as absent for each optional part: no WHERE, no LIMIT and the usual columns.
  const nothingElse = { filter: null, top: null, skip: null, columnMap: null, queryColumnExpressions: null };
  // Compared as texts, '10' would come before '9', which is why Rate is cast to REAL first.
  expect(select(models.Contact, { columns: ["Id"], orderByColumns: ["Rate", "Name"] }, nothingElse)).toBe(
    "SELECT [Contact].[Id] AS [ContactId] FROM [Contact] AS [Contact] ORDER BY CAST([Contact].[Rate] as REAL) COLLATE UNICODE ASC, [Contact].[Name] COLLATE UNICODE ASC",
  );
});

test.each([
  ["Nothing"],
  ["Account.Nothing"],
  ["Name.Id"],
  ["[Activity:Nothing].Id"],
  ["[Nothing:Id].Id"],
  ["Id] --"],
  ["[Activity:Contact]"],
])("the path %s, which the model lacks, is refused", (path) => {
  vi.spyOn(logger, "warn").mockReturnValue();
  // The path sits one level down, so the check has to reach subfilters as well.
  const group = { type: FilterTypes.Group, subfilters: [{ property: path, value: 1 }] };
  expect(() => select(models.Contact, { columns: [path] })).toThrow();
  // Here and in the filter case the column Id is valid, so only the path under test can cause the
  // exception.
  expect(() => select(models.Contact, { columns: ["Id"], orderByColumns: [path] })).toThrow();
  expect(() => select(models.Contact, { columns: ["Id"] }, { filter: Filter.create(group) })).toThrow();
});
