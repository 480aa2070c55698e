/*
 * Checks the phones' configuration against the server's models and the client's own classes, so
 * that a misspelt column, model, module or title fails here. `run` evaluates a module's text with
 * a `Quovane` that looks into `known` first and then into the client's `root`; parts of the sdk
 * note each call in `calls` before the client carries it out. Some tests walk the noted settings
 * with `strayColumns`, others read what the client has built from them in `applicationConfig`.
 * Both stores are shared between tests, so `run` empties the first and `configured` the second
 * before anything is read.
 */
import { expect, test, vi } from "vitest";
import "../../../../src/belowScreen";
import { Filter } from "#data/filters/filter";
import { applicationConfig } from "#structure/applicationConfig";
import { root } from "#toolkit/classes/registry";
import { deepCopy } from "#toolkit/objects";
import english from "../../../../resources/texts/en-GB.json";
import { defineServerModels } from "../../../../tests/businessServer";
import { models } from "../models";
import { configuration } from ".";
import { manifest, workplaces } from "./manifest";

type Settings = Record<string, any>;
const byName = new Map(models.map((model) => [model.name, model]));
/**
 * Accepted on any known model without standing in its list of columns, but only as the last step
 * of a path: to go on from `CreatedBy` the model itself must declare it, since the next model
 * comes from `referenceSchemaName`.
 */
const systemColumns = ["Id", "CreatedOn", "CreatedBy", "ModifiedOn", "ModifiedBy"];

/** Whether the path leads from column to column over lookups. */
function leads(model: string | undefined, path: string): boolean {
  // For "Contact.Owner" on ContactCommunication it finds the column Contact, takes the model that
  // this refers to and asks there for "Owner". An unknown step leaves the model undefined, and the
  // answer is then false rather than an error.
  const [first, ...rest] = path.split(".");
  const column = byName.get(model ?? "")?.columns.find(({ name }) => name === first);
  if (rest.length > 0) return leads(column?.referenceSchemaName, rest.join("."));
  return column !== undefined || (byName.has(model ?? "") && systemColumns.includes(path));
}

/** Under these names stand columns of the model that is configured, and of the model that the same settings name. */
const own =
  /^(columns?|columnName|displayColumn|property|primaryKey|masterColumn(Name)?|(start|end)DateColumnName|triggeredByColumns|dependentColumnNames|conditionalColumns|leftColumn|rightColumn|filteredColumn|parent|child|sourceModelColumnNames)$/;
/**
 * Both patterns are anchored, so a key must match as a whole. A key in neither of them is no
 * column itself, and its value is searched further down.
 */
const others =
  /^(foreignKey|parentColumnName|detailColumn|assocProperty|orderByColumns|destinationModelColumnNames|evaluateModelColumnConfig)$/;

/** All columns that the settings name and no model has. */
function strayColumns(model: string, settings: unknown): string[] {
  if (typeof settings !== "object" || settings === null) return [];
  if (Array.isArray(settings)) return settings.flatMap((item) => strayColumns(model, item));
  // Settings name the model of their details in different ways; the first that is present wins.
  const {
    modelName,
    model: detail,
    entitySchemaName,
    values,
    filteredColumn,
    triggeredByColumns,
  } = settings as Settings;
  // The filter of a rule is one for the records among which a lookup lets choose.
  const filtered = byName.get(model)?.columns.find(({ name }) => name === (filteredColumn ?? triggeredByColumns?.[0]));
  const named = modelName ?? detail ?? entitySchemaName ?? values?.entitySchemaName;
  // Without a named model, a rule triggered by a lookup column has its filters checked against the
  // model which that lookup refers to, and failing that against the configured model.
  const other = named ?? filtered?.referenceSchemaName ?? model;
  return Object.entries(settings).flatMap(([key, value]) => {
    const owner = own.test(key) ? model : others.test(key) ? other : undefined;
    // The model changes on the way down only below a filter; other nested settings still speak of
    // the configured one and work out their own `other` anew.
    if (!owner) return strayColumns(key === "filters" || key === "filter" ? other : model, value);
    // A column may be given as a string, as an object with `column` or `name`, or as a list that
    // mixes them. Empty texts and values that aren't strings drop out in the next step.
    const paths = [value].flat().map((item) => item?.column ?? item?.name ?? item);
    return paths
      .filter((path) => typeof path === "string" && path && !leads(owner, path))
      .map((path) => `${owner}.${path}`);
  });
}

interface Call {
  readonly operation: string;
  readonly given: any[];
}

const calls: Call[] = [];
/**
 * Copied before the client gets hold of the arguments, so that the notes show what the module has
 * said. Functions have to survive the copy, because the test of deals calls the handlers that it
 * finds here.
 */
const note = (operation: string, given: any[]) => void calls.push({ operation, given: deepCopy(given) });

/** Stands in for operations that the client doesn't have yet. */
const missing = (part: string, operation: string) => ({
  [operation]: (...given: any[]) => note(`${part}.${operation}`, given),
});

/** Notes what a part of the client is told, and has it done. */
function noted(part: string, object: Settings): Settings {
  return new Proxy(object, {
    get(_, name: string) {
      if (typeof object[name] !== "function") throw new Error(`There is no Quovane.sdk.${part}.${name}`);
      // The note comes first, so a call is on record even if the client then throws. The method is
      // called on the object itself, and its answer goes back to the module.
      return (...given: any[]) => {
        note(`${part}.${name}`, given);
        return object[name](...given);
      };
    },
  });
}

const known: Settings = {
  // Not all classes are there yet from which modules derive theirs.
  define: (name: string, { statics = {}, defined }: Settings) => {
    // A class is only noted: `defined` runs with the statics and an empty `initFields`, and an
    // empty class takes its place under `Quovane.configuration`, from which later modules can
    // derive. Methods of the definition are never run here.
    note("define", [name]);
    defined?.({ ...statics, initFields: () => {} });
    known["configuration"][name.replace("Quovane.configuration.", "")] = class {};
  },
  override: (name: string) => note("override", [name]),
  configuration: { SystemModels: [] },
  // There is no screen.
  controller: {},
  model: defineServerModels(models),
  sdk: Object.fromEntries(Object.entries(root.sdk as Settings).map(([part, object]) => [part, noted(part, object)])),
  AppSyncModule: missing("AppSyncModule", "setHandler"),
  SyncUtils: missing("SyncUtils", "addSyncModule"),
  PushNotification: missing("PushNotification", "setDefaultReceiver"),
  DynamicLink: missing("DynamicLink", "setReceiver"),
};

/** Runs a module in the client, and answers what it has said. */
function run(text: string): Call[] {
  // Emptied in place because `note` holds on to this very array. The answer is a copy for the same
  // reason: the next run would otherwise clear what an earlier one has returned.
  calls.length = 0;
  const quovane = new Proxy(known, {
    get: (_, name: string) => known[name] ?? strictly(name, (root as Settings)[name]),
  });
  // The text sees the two names as parameters, as if they were globals. A title that the
  // configuration lacks throws as soon as the module reads it.
  new Function("Quovane", "LocalizableStrings", text)(quovane, strictly("LocalizableStrings", titlesIn("en-GB")));
  return [...calls];
}

/** The same, but for names that it doesn't have, which are faults. */
function strictly(title: string, value: any): any {
  if (value === undefined) throw new Error(`There is no Quovane.${title}`);
  if (typeof value !== "object") return value;
  return new Proxy(value, {
    // The guard reaches one level deep: a wrong member of `Quovane.FilterOperations` throws, but
    // what a member returns is not wrapped again. Functions are bound so that they run on the
    // object and not on the proxy.
    get(target, name: string) {
      if (!(name in target)) throw new Error(`${title} has no ${name}`);
      return typeof target[name] === "function" ? target[name].bind(target) : target[name];
    },
  });
}

const titlesIn = (culture: string) =>
  Object.fromEntries(Object.entries(configuration.titles).map(([key, texts]) => [key, texts[culture]]));

test.each(Object.entries(configuration.modules))("%s runs, and names only columns that there are", (_, text) => {
  const calls = run(text);
  const stray = calls.flatMap(({ operation, given: [model, ...given] }) => {
    // Here the first argument is no model name but an operation or a list of them; the model
    // stands in the values of the first.
    if (operation.endsWith("MetadataApplier.applyMetadata")) {
      const operations = [model, ...given].flat();
      return strayColumns(operations[0].values.entitySchemaName, operations);
    }
    const [part, name = ""] = operation.split(".");
    // Definitions, overrides and receivers are no parts of the sdk, and what `Application` is told
    // begins with no model, so there is nothing to look up.
    if (!Object.hasOwn(root.sdk as object, part ?? "") || part === "Application") return [];
    if (!byName.has(model)) return [`${operation}: ${model}`];
    // Lists are told their columns one by one, record pages set by set.
    if (/^set.*Columns?$/.test(name)) return strayColumns(model, { columns: given[0] });
    const columns = Array.isArray(given[1]) ? given[1] : [];
    if (name !== "addEmbeddedDetail") return [...strayColumns(model, given[0]), ...strayColumns(model, { columns })];
    // An embedded detail mixes two models: its settings are checked from the side of the record
    // page, its preview and columns against the model of the detail.
    const { previewConfig, ...detail } = given[0];
    return [...strayColumns(model, detail), ...strayColumns(detail.modelName, { previewConfig, columns })];
  });
  // Without `BasePage` a module may skip its pages and say nothing at all, which is allowed only
  // for the kinds named here. Any other silent module would pass the check of columns without
  // having been checked.
  expect(calls.length > 0 || /IconsConfiguration|OverviewController", \{/.test(text)).toBe(true);
  expect(stray).toEqual([]);
});

test("the manifest names models, columns, modules and titles that there are", () => {
  const faults: string[] = [];
  // Takes a single name, a list or nothing, and collects faults instead of throwing, so that one
  // run shows them all.
  const expectKnown = (kind: string, known: (name: string) => boolean, names: unknown) => {
    for (const name of [names ?? []].flat() as string[]) if (!known(name)) faults.push(`${kind} ${name}`);
  };
  const isModel = (name: string) => byName.has(name);
  const isModule = (name: string) => name in configuration.modules;
  const check = ({ Models = {}, Modules = {}, SyncOptions = {}, Features = {}, ...manifest }: Settings) => {
    expectKnown("module", isModule, [manifest["CustomSchemas"], manifest["SyncExtensions"]].flat().filter(Boolean));
    for (const [name, model] of Object.entries<Settings>(Models)) {
      expectKnown("model", isModel, [name, ...(model["RequiredModels"] ?? [])]);
      expectKnown("module", isModule, [...(model["ModelExtensions"] ?? []), ...(model["PagesExtensions"] ?? [])]);
    }
    for (const { Model, Title } of Object.values<Settings>(Modules)) {
      expectKnown("model", isModel, Model);
      expectKnown("title", (title) => title in configuration.titles, Title);
    }
    expectKnown("model", isModel, SyncOptions["SysLookupsImportConfig"]);
    for (const item of SyncOptions["ModelDataImportConfig"] ?? []) {
      // An import may be just a name, such as "Product", and is then treated as an item without
      // columns and filter.
      const { Name, SyncColumns, SyncFilter, SyncByParentObjectWithRights, HistoricalColumns }: Settings =
        typeof item === "string" ? { Name: item } : item;
      const columns = [SyncColumns, SyncByParentObjectWithRights, HistoricalColumns].flat().filter(Boolean);
      expectKnown("model", isModel, Name);
      expectKnown(
        `column of ${Name}`,
        (path) => leads(Name, path),
        columns.map((column) => column.Name ?? column),
      );
      // A filter given as a list is the text of a function, line by line, and can't be searched
      // for columns; the one for activities is run in a test of its own.
      if (!Array.isArray(SyncFilter)) checkFilter(Name, SyncFilter);
    }
    // A feature is a small package with the same sections, so it goes through the same check.
    for (const part of Object.values<Settings>(Features)) check(part);
  };
  const checkFilter = (model: string, filter?: Settings) => {
    for (const subfilter of filter?.["subfilters"] ?? []) checkFilter(model, subfilter);
    // In the filter of SysImage, the condition on Contact has its `Photo` and `Owner` looked up in
    // Contact, since `modelName` beats the model around it.
    const { modelName = model, assocProperty, property } = filter ?? {};
    const columns = [assocProperty, property].filter(Boolean);
    expectKnown(`column of ${modelName}`, (path) => leads(modelName, path), columns);
  };
  for (const part of [...manifest, ...Object.values(workplaces)]) check(part);
  expect(faults).toEqual([]);
});

/** What all modules together have made of the models. */
function configured() {
  // Modules write into the one `applicationConfig` of the client, so without this the sets and
  // columns of earlier runs would still be there.
  applicationConfig.clear();
  for (const text of Object.values(configuration.modules)) run(text);
  return applicationConfig.models.getRange();
}

test("lists and record pages read columns that there are", () => {
  const queries = configured().flatMap(({ gridQueryConfig, lookupGridQueryConfig, recordQueryConfig }) => [
    gridQueryConfig,
    lookupGridQueryConfig,
    recordQueryConfig,
    ...recordQueryConfig.associationsConfig.getRange(),
  ]);
  const read = queries.flatMap(({ modelName, columns, orderByColumns }) =>
    [...columns, ...orderByColumns.map(({ column }) => column)].map((path) => ({ modelName, path })),
  );
  // Keeps the next check from passing merely because nothing was read.
  expect(read.length).toBeGreaterThan(100);
  expect(read.filter(({ modelName, path }) => !leads(modelName ?? "", path))).toEqual([]);
});

test("products are shown as the designer has stored it, with what the sales office has changed", () => {
  configured();
  const { gridConfig, columnSets, actions } = applicationConfig.getModelConfig("Product");
  expect(gridConfig).toMatchObject({
    primaryColumn: "Name",
    subtitleColumns: ["Category"],
    groupColumns: [{ name: "Price" }, { name: "InStock" }],
  });
  const sets = columnSets.getCollection().getRange();
  expect(
    sets.map(({ name, columns }) => [
      name,
      columns
        .getCollection()
        .getRange()
        .map((column) => column.name),
    ]),
  ).toEqual([
    ["primaryColumnSet", ["Name", "Code", "Price", "Description"]],
    ["DealProducts", []],
    ["stockColumnSet", ["InStock", "IsAvailable", "Unit"]],
  ]);
  expect(
    actions
      .getCollection()
      .getRange()
      .map(({ name }) => name),
  ).toEqual(["Quovane.ActionCopy"]);
});

test("whatever opens from a record page has pages in the manifest", () => {
  const sets = configured().flatMap(({ columnSets }) => columnSets.getCollection().getRange());
  // A standard detail opens pages of `model`, another set those of `modelName` and only if it has
  // a `pagingConfig`. Sets that open nothing give a falsy value and are filtered out.
  const opened = sets
    .map((set) => (set.isStandardDetail ? set.model : set.pagingConfig && set.modelName))
    .filter(Boolean);
  const known = manifest.flatMap((part) => Object.keys((part as Settings)["Models"]));
  expect([...new Set(opened)].sort()).toEqual(["Activity", "Contact", "ContactFile", "Deal", "DealProduct"]);
  expect(known).toEqual(expect.arrayContaining(opened));
});

test("a phone fetches what its user has to do, not what is long past", () => {
  const items = manifest.flatMap((part) => (part as Settings)["SyncOptions"].ModelDataImportConfig);
  const { SyncFilter } = items.find(({ Name }) => Name === "Activity");
  const currentFilter = Filter.create({ type: 1 });
  let result: Filter | undefined;
  const success = (filter: Filter) => {
    result = filter;
  };
  // The lines make up a function expression, which is built with the client's real `Quovane` and
  // called at once. It has to answer before it returns, because `result` is read right after.
  new Function("Quovane", `return ${SyncFilter.join("\n")}`)(root)({ currentFilter, success });
  expect(result?.subfilters?.map(({ property }) => property)).toEqual(["DueDate", "Owner"]);
});

test("a deal is as probable as its stage, and the amount of a product has no more than cents", () => {
  const given = run(configuration.modules["MobileDealModelConfig"]!).map((call) => call.given);
  const { executeFn } = given.find(([, rule]) => rule.name === "Amount")![1];
  const inserting = given.find(([, event]) => event === "Inserting")![2];
  // As much of a record as the handlers need: `get` and `set` over one map. Spreading it into the
  // deal keeps both working on that same map.
  const record = (values: Settings) => {
    const known = new Map(Object.entries(values));
    return { get: (name: string) => known.get(name), set: (name: string, value: unknown) => known.set(name, value) };
  };
  const callbacks = { success: vi.fn() };
  const product = record({ Quantity: 3, Price: 129.9 });
  executeFn(product, null, "Price", {}, callbacks);
  const Products = () => ({ getRange: () => [product, product] });
  const deal = { ...record({ Stage: record({ Probability: 50 }) }), Products };
  inserting.call(deal, callbacks);
  // 3 times 129.9 is 389.7, and the deal, which lists the same product twice, comes to 779.4. The
  // comparison is exact, so a remainder from floating point would fail.
  expect([product, deal].map((one) => one.get("Amount"))).toEqual([389.7, 779.4]);
  expect(deal.get("Probability")).toBe(50);
  expect(callbacks.success).toHaveBeenCalledTimes(2);
});

test("every title is used, and every one that is used is there", () => {
  const texts = [JSON.stringify(manifest), ...Object.values(configuration.modules)].join("\n");
  const columns = models.flatMap((model) => model.columns.map(({ name }) => name));
  // Finds titles by their endings and only in double quotes, which is why the manifest is turned
  // into JSON first. "JobTitle" fits the pattern as well, but is a column and is sorted out by
  // `isOther`.
  const used = texts.match(/(?<=")[A-Z]\w+(Title|Label|Placeholder|Message)(?=")/g) ?? [];
  // The client brings some titles itself.
  const isOther = (key: string) => columns.includes(key) || key in english;
  const own = Object.keys(configuration.titles).filter((key) => !key.startsWith("Sys."));
  // Equality works both ways: a title that nobody uses fails just like one that is missing.
  expect([...new Set(used)].filter((key) => !isOther(key)).sort()).toEqual(own.sort());
});
