/*
 * Tests both loaders against a running server that has twenty accounts. The shared cases run once
 * for each loader, chosen through the variable `Loader`, which the helpers read when they are
 * called. They check which pages are requested, what happens when rows move between two pages, and
 * how failures and counts arrive. The tests behind them deal with filters alone. All share one
 * server, which goes back to its snapshot before each test.
 */
import { afterAll, beforeAll, beforeEach, describe, expect, test, vi } from "vitest";
import { Exception } from "#core/failures/exceptions";
import { serializer } from "#core/serializing/serializer";
import { CompareFilter, FilterGroup } from "#data/dataService/filters";
import { Filter, type FilterConfig } from "#data/filters/filter";
import type { BaseModel } from "#data/models/baseModel";
import { QueryExecutor } from "#remote/dataService/queryExecutor";
import "#remote/dataService/webKitQueryExecutor";
import { applicationConfig } from "#structure/applicationConfig";
import { promised } from "#toolkit/answer";
import { replaceEnvironment } from "#toolkit/environment";
import { id, smallCompany } from "../../../dev/server/tests/smallCompany";
import { connectServer, defineServerModels } from "../../../tests/businessServer";
import { DataServiceModelLoader } from "./dataServiceModelLoader";
import type { BaseModelDataLoader, FiltersConfig, ModelFilters } from "./modelDataLoader";
import { ODataModelLoader } from "./odataModelLoader";

/**
 * The padding makes the order of the texts that of the numbers: 7 gives "A07", which sorts before
 * "A10".
 */
const name = (number: number) => `A${String(number).padStart(2, "0")}`;
const names = (count: number, first = 1) => Array.from({ length: count }, (_, place) => name(first + place));
/**
 * Identifiers go from 1010 to 1200 in steps of 10, which leaves room to put a row before, between
 * or behind them.
 */
const accounts = Array.from({ length: 20 }, (_, place) => ({ Id: id(1010 + 10 * place), Name: name(1 + place) }));
const company = {
  ...smallCompany,
  // The company's own accounts are replaced, so that the totals depend on this list alone.
  rows: (options: Parameters<typeof smallCompany.rows>[0]) => [
    ...Array.from(smallCompany.rows(options)).filter(([model]) => model !== "Account"),
    ["Account", accounts] as const,
  ],
};

let server: Awaited<ReturnType<typeof connectServer>>;
let restore: () => void;
beforeAll(async () => {
  server = await connectServer({ company });
  defineServerModels(company.models);
  restore = replaceEnvironment({
    runScript: (text) => {
      try {
        // biome-ignore lint/security/noGlobalEval: as a page runs the scripts of its server
        globalThis.eval(text);
      } catch (error) {
        // The error is returned, not thrown: the loader looks for it in what `runScript` answers.
        return { error };
      }
    },
  });
  QueryExecutor.initializeManager("webkit");
  // Taken once the company is in place, this is the state that every test begins with.
  server.server.controls.snapshot();
});
beforeEach(() => server.server.controls.restore());
afterAll(async () => {
  restore();
  await server.close();
});

type Settings = Partial<
  Pick<BaseModelDataLoader, "pageSize" | "pagesPerLoad" | "modelDataImportLimit" | "useSkipToken">
>;
const loaders = [
  ["as entity data", ODataModelLoader],
  ["through the data service", DataServiceModelLoader],
] as const;
/**
 * The helpers below depend on this, so it has to be set before they are called.
 */
let Loader: (typeof loaders)[number][1] = ODataModelLoader;
/**
 * Twenty rows in pages of 5 make four pages, unless a test sets another size.
 */
const loader = (settings: Settings) =>
  Loader.create({ modelName: "Account", syncColumns: ["Id", "Name"], pageSize: 5, ...settings });
/**
 * Counting also tells the loader its number of pages. Without it, pages are read one at a time.
 */
const count = (loading: BaseModelDataLoader) => promised<number | null>((answers) => loading.calculateTotal(answers));

/** Reads the next load: its names, and whether it was the last. */
const load = (loading: BaseModelDataLoader) =>
  promised<[string[], boolean]>(({ success, ...answers }) =>
    loading.load({
      ...answers,
      success: (records: BaseModel[], isLast) =>
        success([records.map((record) => record.get("Name") as string), isLast]),
    }),
  );

/**
 * Names are sorted within a load only, since a model read as a single page is requested without an
 * order. The order of the loads stays as it came.
 */
async function loadAll(loading: BaseModelDataLoader): Promise<string[][]> {
  const loads: string[][] = [];
  for (let isLast = false; !isLast; ) {
    const [rows, isEnd] = await load(loading);
    loads.push(rows.sort());
    isLast = isEnd;
  }
  return loads;
}

/** The pages that were asked for: where each began. */
const pages = () =>
  server.server.controls.requests.read().flatMap(({ address, body }) => {
    // The second group of the pattern is the value without its guid wrapping: `$skip=4` gives "4".
    // Requests with neither option, such as counts, give an empty list, which `flatMap` drops.
    if (Loader === ODataModelLoader) {
      return /\$(skip|skiptoken)=(?:guid')?([^&']*)/.exec(decodeURIComponent(address))?.[2] ?? [];
    }
    // A page behind an identifier has that identifier in its filter, which goes before any offset.
    // A query with a `Count` column reads no page and is dropped.
    const { rowsOffset, filters, columns } = JSON.parse(body);
    const token = filters?.items.allFilters?.rightExpression.parameter.value;
    return columns.items.Count ? [] : (token ?? String(rowsOffset ?? 0));
  });

/** The requests for the page that begins there. */
const pageAt = (place: number) =>
  Loader === ODataModelLoader ? { path: `skip=${place}` } : { body: `"rowsOffset":${place}` };

describe.each(loaders)("%s", (_, tried) => {
  beforeEach(() => {
    Loader = tried;
  });

  // Each case gives the settings, the counted total or null, the sizes of the loads and where the
  // pages begin. Side by side, 20 rows make four pages, three in the first load and one in the
  // second: 15 and 5. Pages after the first begin one row early, so 5, 10 and 15 become 4, 9 and
  // 14. By identifier, a page begins behind the last row read: the 15th is 1150, the 12th 1120.
  // Uncounted, 8 rows of 12 end the reading by place, but by identifier only an empty page does.
  test.each<[string, Settings, number | null, number[], string[]]>([
    ["side by side", { pagesPerLoad: 3 }, 20, [15, 5], ["0", "4", "9", "14"]],
    ["up to a limit", { modelDataImportLimit: 8 }, 8, [8], ["0"]],
    ["by identifier", { useSkipToken: true, pageSize: 15 }, 20, [15, 5], ["0", id(1150)]],
    ["one by one when nobody counts", { pageSize: 12 }, null, [12, 8], ["0", id(1120)]],
    ["until none is left", { useSkipToken: true, pageSize: 12 }, null, [12, 8, 0], ["0", id(1120), id(1200)]],
    ["all at once", { pageSize: -1 }, null, [20], ["0"]],
  ])("pages are read %s", async (_, settings, total, sizes, begins) => {
    const loading = loader(settings);
    // Null leaves out the count, and so the loader doesn't know how many pages there are.
    if (total !== null) expect(await count(loading)).toBe(total);
    const loads = await loadAll(loading);
    expect(loads.map((rows) => rows.length)).toEqual(sizes);
    expect(loads.flat()).toEqual(names(total ?? 20));
    // Pages requested side by side may arrive in any order, so both lists are sorted.
    expect(pages().sort()).toEqual(begins.sort());
  });

  // Number and name stand for a row to write, or to delete where the name is null. When 1010 goes,
  // the page at offset 4 begins with 1060 instead of 1050, so the loader drops it and goes on
  // behind 1050. One going and one coming leaves the total at 20, so a count alone wouldn't show
  // it. By identifier, 1105 pushes 1200 behind the fourth page; the spare row requested there
  // finds it.
  test.each<[string, Settings, [place: number, name: string | null][]]>([
    ["one goes", {}, [[1010, null]]],
    ["one comes", {}, [[1, "New"]]],
    [
      "one goes and another comes",
      {},
      [
        [1010, null],
        [1205, "New"],
      ],
    ],
    ["one comes and pages go by identifier", { useSkipToken: true }, [[1105, "New"]]],
  ])("each row is read once, though %s between two pages", async (_, settings, changes) => {
    const { controls } = server.server;
    const loading = loader(settings);
    await count(loading);
    const byToken = Loader === ODataModelLoader ? { path: "skiptoken" } : { body: '"comparisonType":7' };
    controls.rule({ match: settings.useSkipToken ? byToken : pageAt(4), do: { hold: "second" } });
    // Answering the first load also starts the second, whose request the rule holds.
    const [first] = await load(loading);
    // The rows may change only when the second request is waiting; earlier, the first page could
    // be affected as well.
    await controls.held({ name: "second" });
    for (const [place, Name] of changes) {
      controls.row({ model: "Account", id: id(place), values: Name === null ? null : { Name } });
    }
    controls.release({ name: "second" });
    const found = [...first, ...(await loadAll(loading)).flat()];
    // Whether the new row is found depends on its place, so only the twenty known ones are
    // compared.
    expect(found.filter((each) => each !== "New")).toEqual(names(20));
  });

  // With two pages of 5 in a load, the first load begins at 0 and 4, the second at 9 and 14.
  test("the next pages are on their way while the caller works, and a failure of theirs is told when they are wanted", async () => {
    const { controls } = server.server;
    const loading = loader({ pagesPerLoad: 2 });
    await count(loading);
    controls.rule({ match: pageAt(9), do: { hold: "next" } });
    controls.rule({ match: { ...pageAt(14), times: "always" }, do: { status: 500, body: "broken" } });
    expect((await load(loading))[1]).toBe(false);
    // Nobody has asked for the second load yet, but its request is already at the server.
    await controls.held({ name: "next" });
    // The page at 9 is still held here: one failed page is enough to reject the load, without
    // waiting for the others.
    await expect(load(loading)).rejects.toMatchObject({ response: { status: 500 } });
    controls.release({ name: "next" });
  });

  // A model without an entry in `syncItems` is counted without a filter.
  const countAll = (syncItems: Record<string, { filters?: ModelFilters | null }> = {}) =>
    promised((answers) =>
      Loader.calculateTotalForMultipleModels({
        modelNames: ["SysImage", "Activity", "Account"],
        syncItems,
        ...answers,
      }),
    );

  test("several models are counted in one request, and a count that can't be read is a failure, not a zero", async () => {
    const { controls } = server.server;
    // The filters are made by the loader being tried, so they have the form that its count request
    // needs.
    const filtersOf = async (modelName: string, ...additionalFilters: Filter[]) => {
      const loading = Loader.create({ modelName });
      return {
        filters: await promised<ModelFilters | null>((answers) =>
          loading.createFilters({ additionalFilters, ...answers }),
        ),
      };
    };
    // No activity has this title, so its count is 0 and the model is missing from the answer.
    const nobody = Filter.create({ property: "Title", value: "none" });
    expect(
      await countAll({ Activity: await filtersOf("Activity", nobody), SysImage: await filtersOf("SysImage") }),
    ).toEqual({
      SysImage: 1,
      Account: 20,
    });
    // Making the filters sends nothing; the three counts together are the one request.
    expect(controls.log()).toHaveLength(1);
    // One model that may not be read fails the whole count, rather than being left out like an
    // empty one.
    controls.rights({ model: "Activity", read: false });
    await expect(countAll()).rejects.toBeInstanceOf(Exception);
    const unreadable = { d: {}, rows: [{}] };
    controls.rule({
      match: { path: Loader === ODataModelLoader ? "$count" : "Select", times: 2 },
      do: { status: 200, body: unreadable },
    });
    // The count of a single model takes another way through the loader, and an answer without a
    // number must fail there too.
    await expect(count(loader({}))).rejects.toBeInstanceOf(Exception);
  });
});

const title = (value: string): FilterConfig => ({ property: "Title", value });

// The expected titles are in the order of the subfilters: the caller's first, then the model's
// own. The function arrives as lines of text that are joined with line breaks. Its first line ends
// in a remark, which would swallow the rest if the lines were joined by spaces.
test.each<[string, unknown, boolean, (string | null)[]]>([
  ["no filter of its own", undefined, false, ["more"]],
  ["a filter", title("own"), false, ["more", "own"]],
  ["a filter that the caller leaves out", title("own"), true, ["more"]],
  [
    "a function",
    [
      "function (config) { // with a remark",
      "  config.currentFilter.addFilter({ property: 'Title', value: 'made' });",
    ].concat("  config.success.call(config.scope, config.currentFilter);", "}"),
    false,
    ["more", "made"],
  ],
])("a model may have %s", async (_, SyncFilter, ignoreModelFilters, expected) => {
  const additionalFilters = [Filter.create(title("more"))];
  // Only this loader keeps the filters in the client's form, whose `subfilters` are compared
  // below.
  Loader = ODataModelLoader;
  const filters = await promised<ModelFilters | null>((answers) =>
    loader({}).createFilters({ dataImportConfig: { SyncFilter }, additionalFilters, ignoreModelFilters, ...answers }),
  );
  expect((filters as Filter).subfilters?.map(({ value }) => value)).toEqual(expected);
});

// The function may throw when it runs, call `failure`, or not even parse. In the last case the
// error comes out of `runScript`, before there is a function to call.
test.each([
  ["throws", "function () { throw new Error('wrong'); }"],
  ["says so", "function (config) { config.failure(new Error('wrong')); }"],
  ["is none", "function ( {"],
])("a filter function that fails ends in a failure: it %s", async (_, text) => {
  const filters = promised((answers) =>
    loader({}).createFilters({ dataImportConfig: { SyncFilter: [text] }, ...answers }),
  );
  await expect(filters).rejects.toBeInstanceOf(Exception);
});

test("the data service gets the model's own condition in its words, and none where there is nothing to say", async () => {
  Loader = DataServiceModelLoader;
  const QueryFilter = FilterGroup.create({ rootSchemaName: "Account" });
  // The configuration holds the condition in serialized form, so the mock answers it like that.
  vi.spyOn(applicationConfig, "getQueryFilter").mockReturnValue(serializer.getSerializableProperty(QueryFilter, true));
  const make = (config: object) =>
    promised<FilterGroup | null>((answers) => loader({}).createFilters({ ...config, ...answers } as FiltersConfig));
  const additionalFilters = [Filter.create({ property: "Name", value: "more" })];
  const both = await make({ additionalFilters });
  // The model's condition comes first; the 36 characters are the guid in the key of the caller's
  // filter.
  expect(Object.keys(both?.items ?? {})).toEqual(["mainFilter", expect.stringMatching(/^sysFilter.{36}$/)]);
  expect(Object.values(both?.items ?? {})).toEqual([expect.any(FilterGroup), expect.any(CompareFilter)]);
  // With the model's condition left out and none from the caller, nothing remains to send.
  expect(await make({ ignoreModelFilters: true })).toBeNull();
  const SyncFilter = ["function (config) { config.success.call(config.scope, config.currentFilter); }"];
  // The mocked condition is still there, but a filter function takes its place, so there is no
  // `mainFilter`. The caller's filter comes back through the function and gets its key in the
  // conversion.
  expect(Object.keys((await make({ additionalFilters, dataImportConfig: { SyncFilter } }))?.items ?? {})).toEqual([
    "item0",
  ]);
});
