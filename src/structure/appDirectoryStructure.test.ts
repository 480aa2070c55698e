/*
 * Runs the folder and configuration classes inside a client started as "native" and compares what
 * they leave in its file system. The functions given to `client.run` reach the classes through the
 * global `Quovane` and return plain results, which are checked outside. Both tests share one
 * client, so files and settings made by the first are still there in the second. That is why they
 * use different revisions: 7 in the first, 4 and 5 in the second.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { type Client, type Script, scriptClient } from "../../tests/contracts/client";

let client: Client;
beforeAll(async () => {
  client = await scriptClient("native");
});
afterAll(() => client.close());

test("the folders are made once, and a revision's scripts come from its checksums or else from its list", async () => {
  const found = await client.run(async () => {
    const { Quovane } = globalThis as Script;
    const { AppDirectoryStructure: folders, File, Directory } = Quovane;
    // Turns an operation that answers through `success` and `failure` into a promise, so the steps
    // can be awaited in order.
    const call = (object: Script, operation: string, config: object = {}) =>
      new Promise<Script>((success, failure) => object[operation]({ ...config, success, failure }));
    Quovane.PlatformInitializer.initialize("hybrid");
    // `ApplicationInfo` isn't initialized yet, so there is no root folder to be had, and the
    // exception names the parameter that is missing.
    const withoutRoot = await call(folders, "createAppDirectoryStructure").catch(({ parameter }) => parameter);
    await call(Quovane.ApplicationInfo, "initialize");
    await call(folders, "createAppDirectoryStructure");
    const write = async (name: string, value: unknown) =>
      (await File.create({ name })).write({ text: typeof value === "string" ? value : JSON.stringify(value) });
    // Puts a text into the file that the second run would create again; finding "kept" at the end
    // shows that the run left it alone.
    await write("Pellium700/Downloads/.nomedia", "kept");
    await call(folders, "createAppDirectoryStructure");

    await call(Directory, "create", { name: folders.getAppStructurePathConfigForRevision(7).root });
    const answers: unknown[] = [];
    const ask = async () => answers.push(await call(folders, "getSchemasPaths", { revision: 7 }).catch(() => "failed"));
    // The folder is there but has neither checksums nor a list, so the first answer is a failure.
    await ask();
    // A text that isn't JSON is read as null, which fails just as a missing list does.
    await write(folders.getStructureItemsPathsFilePathForRevision(7), "no list");
    await ask();
    await write(folders.getStructureItemsPathsFilePathForRevision(7), { sys: {}, schemas: { Page: "path" } });
    await ask();
    // "Page" stands in both lists and must come out as one script.
    const checksums = { SourceCodes: [{ Key: "Page" }], Models: [{ Key: "Contact" }, { Key: "Page" }] };
    await write(folders.getChecksumInfoFilePath(7), checksums);
    await ask();
    // Checksums that can't be parsed fail, although a good list still lies beside them: the list
    // counts only where no checksum file exists.
    await write(folders.getChecksumInfoFilePath(7), "no list");
    await ask();
    return {
      withoutRoot,
      answers,
      root: folders.ApplicationFullRootPath,
      kept: await call(File, "readToEnd", { name: "Pellium700/Downloads/.nomedia" }),
      folders: (await call(Directory, "getEntries", { name: "Pellium700" }))
        .map((entry: Script) => entry.getName())
        .sort(),
    };
  });
  const revision = "Pellium700/AppStructure/rev_7";
  expect(found).toEqual({
    withoutRoot: "RootAppDirectory",
    answers: [
      "failed",
      "failed",
      { sys: {}, schemas: { Page: "path" } },
      {
        sys: { appmanifest: `${revision}/appmanifest.js` },
        schemas: { Page: `${revision}/src/Page.js`, Contact: `${revision}/src/Contact.js` },
      },
      "failed",
    ],
    root: "files/persistent/",
    kept: "kept",
    folders: ["AppStructure", "Downloads", "Logs"],
  });
});

test("the configuration is written into the folder of the newest revision, once", async () => {
  const written = await client.run(async () => {
    const { Quovane } = globalThis as Script;
    const { ApplicationConfig: config, AppDirectoryStructure: folders, CurrentUserInfo } = Quovane;
    Quovane.LS.Section = "People";
    const texts: unknown[] = [];
    // Adds two entries to `texts` per call: the content of the written file, and whether the
    // loaded manifest is still the same object.
    const update = async (revision: number, ...packages: object[]) => {
      Object.assign(CurrentUserInfo, { applicationRevision: 3, newApplicationRevision: revision });
      await Quovane.Directory.create({ name: folders.getAppStructurePathConfigForRevision(revision).root });
      config.load([{ Modules: { Contact: { Title: "Section" } } }, ...packages]);
      const { manifest } = config;
      await config.updateManifestFile();
      const name = folders.getAppManifestFilePathForRevision(revision);
      const read = (success: unknown, failure: unknown) => Quovane.File.readToEnd({ name, success, failure });
      texts.push(JSON.parse(await new Promise<string>(read)), manifest === config.manifest);
    };
    await update(4, { Models: { Contact: { Autoclear: true } } });
    // The packages now lack `Models`, yet the first content is expected again, because the file of
    // revision 4 exists and isn't rewritten.
    await update(4);
    // The native side merges the packages itself.
    Quovane.FeatureUtils.useNativeMetadataSync = () => true;
    // Only the first package is loaded here and it is itself the manifest, so its title is already
    // translated and mustn't be looked up again.
    await update(5);
    return texts;
  });
  const pages = { Grid: "MobileContactGridPage", Preview: "MobileContactPreviewPage", Edit: "MobileContactEditPage" };
  const Models = { Contact: { Autoclear: true, ...pages } };
  const Modules = { Contact: { Title: "People" } };
  const content = { Modules, Models };
  expect(written).toEqual([content, true, content, true, { Modules }, true]);
});
