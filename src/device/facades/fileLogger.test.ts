import { expect, test } from "vitest";
import { type Script, scriptClient } from "../../../tests/contracts/client";

test("clearing the log empties its folder alone, also before there is one", async () => {
  const client = await scriptClient("native");
  const names = await client.run(async () => {
    const { Quovane } = globalThis as Script;
    const { ApplicationInfo, AppDirectoryStructure, Directory, File, FileLogger, FileSystemLogger } = Quovane;
    Quovane.PlatformInitializer.initialize("hybrid");
    const call = (object: Script, operation: string, config: object = {}) =>
      new Promise<Script>((success, failure) => object[operation]({ ...config, success, failure }));
    const clear = () => new Promise<void>((callback) => FileLogger.clearLog({ callback }));

    await File.create({ name: "kept.txt" });
    const seen = [await call(FileLogger, "getLogFilesUrl")];
    await clear();
    FileLogger.clearLog(null);
    await call(ApplicationInfo, "initialize");
    await call(AppDirectoryStructure, "createAppDirectoryStructure");
    for (const name of ["log.txt", "older.txt"]) await File.create({ name: `Pellium700/Logs/${name}` });
    seen.push(await call(FileLogger, "getLogFilesUrl"));
    await clear();
    seen.push(await call(FileLogger, "getLogFilesUrl"));
    FileSystemLogger.FileName = "today.txt";
    seen.push(await call(FileLogger, "getDefaultFileLogPath"));
    const left = await call(Directory, "getEntries", { name: "" });
    return [...seen, left.map((entry: Script) => entry.name)];
  });
  const folder = "files/persistent/Pellium700/Logs";
  const files = [`${folder}/log.txt`, `${folder}/older.txt`];
  expect(names).toEqual([[], files, [], "Pellium700/Logs/today.txt", ["Pellium700", "kept.txt"]]);
  await client.close();
});
