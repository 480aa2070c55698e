/*
 * Runs fileCache and downloadRecordFile on a local database, while connection, file system and
 * transfer are replaced by simple ones that the variables outcome, isConnected and isRemoved
 * steer. The addresses of downloads gather in asked, which shows whether a file was fetched or
 * came from the cache. The first test is one long course: its steps go on from the cache entry,
 * clock and record that earlier ones left, so they can't be reordered freely. The second test
 * watches the busy mask.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { NoInternetConnectionException } from "#core/failures/exceptions";
import { ProxyType } from "#core/vocabulary/enums";
import type { BaseModel } from "#data/models/baseModel";
import { systemModels } from "#data/models/systemModels";
import { metadataToSqlGenerator } from "#database/schema/generator";
import { MetadataManagerFactory } from "#database/schema/metadataFactory";
import { applicationStructureInitializer } from "#database/schema/systemTables";
import { fileTransfer } from "#device/transfer/fileTransfer";
import { AppDirectoryStructure } from "#structure/appDirectoryStructure";
import { promised } from "#toolkit/answer";
import { define, override } from "#toolkit/classes/define";
import { defineBusinessModels } from "../../../tests/businessModels";
import { TestClock } from "../../../tests/clock";
import { connectDevice, runSql } from "../../../tests/localDevice";
import { fileCache, type GetFileConfig } from "./fileCache";
import { downloadRecordFile } from "./recordFile";
import "#database/proxy/sqlProxy";

const models = defineBusinessModels();
const clock = new TestClock();
let stopClock: () => void;
let device: ReturnType<typeof connectDevice>;
/** How the next download ends: null stands for an empty file, a failure for a broken connection. */
let outcome: "whole" | "broken" | null;
const asked: string[] = [];
let isConnected = true;
let isRemoved = false;

beforeAll(async () => {
  device = connectDevice();
  stopClock = clock.install();
  await applicationStructureInitializer.initSystemTables(Object.values(systemModels));
  await runSql(...metadataToSqlGenerator.generate(MetadataManagerFactory.createFromModels(Object.values(models))));
  override("Quovane.nativeApi.Connection", {
    statics: {
      isConnected: (callback: (isConnected: boolean) => void) => callback(isConnected),
      isOnline: () => isConnected,
    },
  });
  override("Quovane.core.File", {
    statics: { exists: async ({ name = "" }) => !isRemoved && !name.startsWith("file:") },
  });
  fileTransfer.Manager = {
    download: ({ url, name, progress, success, failure }) => {
      asked.push(url.replace(/.*svc/, ""));
      // Progress comes before the end is known, so a broken download reports 50 as well.
      progress?.(50);
      if (outcome === "broken") failure?.(NoInternetConnectionException.create());
      else success?.(outcome && name);
    },
    upload: () => {},
    getStatusCodeFromException: () => null,
  };
});
afterAll(async () => {
  stopClock();
  await device.close();
});

const stamp = () => new Date(clock.time).toISOString().replace("T", " ");
/**
 * Changes the row alone: fileRecord keeps its old ModifiedOn until it is set by hand.
 */
const change = () => runSql(`UPDATE [Contact] SET [ModifiedOn] = '${stamp()}' WHERE [Id] = 'c1'`);

test("a file is fetched once, and anew when its record has changed", async () => {
  await runSql(`INSERT INTO [Contact] ([Id], [Name], [ModifiedOn]) VALUES ('c1', 'Ann', '${stamp()}')`);
  const fileRecord = models.Contact.create({ Id: "c1", ModifiedOn: new Date(clock.time) }) as BaseModel;
  const heard: number[] = [];
  const addIfNotExist = { fileColumnName: "Photo", fileName: "a/b.png", progress: (part: number) => heard.push(part) };
  /** The path and where it came from; else that there is none, or why. */
  const get = (config: Partial<GetFileConfig> = { addIfNotExist }) =>
    promised<unknown>(({ success, ...answers }) =>
      fileCache.get({
        ...{ fileRecord, proxyType: ProxyType.Offline, ...config, ...answers },
        // The arguments are gathered in a list, so that [path] can be told from the [path, true]
        // of optimizedMode.
        success: (...found) => success(found),
        notFound: () => success("none"),
      }),
    ).catch((exception) => exception.constructor.name);

  // Without addIfNotExist the cache is only looked up and nothing is fetched.
  expect(await get({})).toBe("none");
  isConnected = false;
  expect(await get()).toBe("NoInternetConnectionException");
  isConnected = true;
  outcome = "whole";
  // The folder is the record's Id, and the slash in a/b.png is gone from the file name.
  const path = "/c1/ab.png";
  expect([await get(), heard, asked.splice(0)]).toEqual([
    [path],
    [50],
    ["/ContactCollection(guid'c1')/Photo?ForceUseSession=true&X-Quovane-Mobile=true"],
  ]);
  expect([await get(), await get({ optimizedMode: true }), asked]).toEqual([[path], [path, true], []]);

  // An entry whose file is gone counts as no entry: the plain lookup finds nothing, and the other
  // one fetches the file once more.
  isRemoved = true;
  expect([await get({}), await get()]).toEqual(["none", [path]]);
  expect(asked.splice(0)).toHaveLength(1);
  isRemoved = false;

  // The replaced exists denies this path, yet with the two directories set the entry is still
  // taken as valid and its stored path returned.
  const former = "file:///former/Pellium700/ab.png";
  await runSql(`UPDATE [SysMobileFileCache] SET [Path] = '${former}'`);
  Object.assign(AppDirectoryStructure, {
    ApplicationFullRootPath: "files/",
    ApplicationDataDirectoryPath: "Pellium700",
  });
  expect(await get()).toEqual([former]);
  Object.assign(AppDirectoryStructure, { ApplicationFullRootPath: null, ApplicationDataDirectoryPath: null });
  await runSql(`UPDATE [SysMobileFileCache] SET [Path] = '${path}'`);

  // The device may keep the record, but not all of it.
  const { loadFileRecord } = fileCache;
  // The record can't be loaded now. That fails the lookup until ModelCache is enabled, and from
  // then on the cached file is given out all the same.
  fileCache.loadFileRecord = ({ failure }) => failure?.(NoInternetConnectionException.create());
  isConnected = false;
  expect(await get()).toBe("NoInternetConnectionException");
  define("Quovane.core.ModelCache", { singleton: true, isEnabled: () => true });
  expect(await get()).toEqual([path]);
  isConnected = true;
  fileCache.loadFileRecord = loadFileRecord;

  // The row is now a second newer than at the last download, so the strict lookup rejects the file
  // while optimizedMode still returns its path.
  clock.time += 1000;
  await change();
  expect([await get({}), await get({ optimizedMode: true })]).toEqual(["none", [path, true]]);
  fileRecord.set("ModifiedOn", new Date(clock.time));
  const missing = () =>
    promised<BaseModel[]>((answers) => fileCache.getNotCachedRecords({ records: [fileRecord], ...answers }));
  expect(await missing()).toEqual([fileRecord]);
  // A refresh that breaks off must leave the old file in place for optimizedMode.
  outcome = "broken";
  expect([await get(), await get({ optimizedMode: true })]).toEqual(["NoInternetConnectionException", [path, true]]);
  outcome = "whole";
  // The device's clock is ahead while the file comes.
  clock.time += 3_600_000;
  expect([await get(), await missing()]).toEqual([[path], []]);
  // The next change is stamped almost an hour before the device's time at the last download. It's
  // still noticed below, so the entry can't be dated by the device's clock: by that it would look
  // newer than the change.
  clock.time -= 3_600_000;

  clock.time += 1000;
  await change();
  // An empty file is answered with null and its entry is deleted, so that even optimizedMode finds
  // nothing.
  outcome = null;
  expect([await get(), await get({ optimizedMode: true })]).toEqual([[null], "none"]);
  expect(await runSql("SELECT * FROM [SysMobileFileCache]")).toEqual([[]]);

  const old = { fileRecord: null, id: "c1", modelName: "Contact" };
  outcome = "whole";
  asked.length = 0;
  // With a file address given, that one is used and none is built from model and Id, hence /Photo
  // alone.
  const binaryColumnValue = "https://old.example.com/ServiceModel/EntityDataService.svc/Photo";
  expect(await get({ ...old, addIfNotExist: { fileName: "c.png", binaryColumnValue } })).toEqual(["/c1/c.png"]);
  expect(asked).toEqual(["/Photo"]);
});

test("a record's file is fetched under the busy mask, unless the record knows where it is", async () => {
  const seen: string[] = [];
  // Calls are noted in order, since hide has to come last after a failure too.
  define("Quovane.Mask", {
    singleton: true,
    show: () => seen.push("show"),
    setMessage: (message: string) => seen.push(message),
    hide: () => seen.push("hide"),
  });
  const get = (record: BaseModel) =>
    promised<unknown>((answers) =>
      downloadRecordFile({ record, dataColumnName: "Photo", fileName: "x.png", ...answers }),
    ).catch((exception) => exception.constructor.name);
  const record = models.Contact.create({ Id: "c2" }) as BaseModel;
  outcome = "whole";
  expect([await get(record), seen.splice(0)]).toEqual(["/c2/x.png", ["show", "Loaded 50%", "hide"]]);
  outcome = "broken";
  const other = models.Contact.create({ Id: "c3" }) as BaseModel;
  expect([await get(other), seen.splice(0)]).toEqual(["NoInternetConnectionException", ["show", "Loaded 50%", "hide"]]);
  // outcome is still "broken", so getting the path shows that no download was tried.
  other.set("Photo", "file:///a.png");
  expect([await get(other), seen]).toEqual(["file:///a.png", []]);
});
