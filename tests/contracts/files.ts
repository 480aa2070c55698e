/*
 * Holds the file services to their contract: contents and names, folders, failures, archives,
 * repeated attempts and what remains after a reload. Each test sends functions into the client,
 * where they use the globals call and outcome that prepare has left there, and compares the plain
 * data that comes back. All tests share one client and its device, so files, folders and switches
 * of one test are still there for the next.
 */
import { strToU8, zipSync } from "fflate";
import { expect, test } from "vitest";
import type { Script } from "./client";
import type { Place } from "./device";

export function fileContract(at: Place): void {
  test("a file keeps what was written, appended and copied, and is found under its names", async () => {
    const found = await at.client.run(async () => {
      const { Quovane, call } = globalThis as Script;
      const { File, Directory } = Quovane;
      await call(Directory, "create", { name: "Pellium700/Downloads/notes" });
      // The second call has to succeed as well: creating a folder that exists is no failure.
      await call(Directory, "create", { name: "Pellium700/Downloads/notes" });
      // Spaces, a percent sign, a hash and Cyrillic letters would all change if the name were
      // encoded or decoded on the way.
      const name = "Pellium700/Downloads/notes/Плани 50% #1.txt";
      const file = await File.create({ name });
      await file.write({ text: "first, long" });
      // A plain write replaces everything, so no tail of the longer text may remain. Appending
      // then gives "one, two", and the empty write after it must leave that as it is.
      await file.write({ text: "one" });
      await file.write({ text: ", two", shouldAppend: true });
      await file.write({ text: "" });
      const kept = await File.create({ name });
      const [entry] = await call(File, "requestFileSystem", { name, getEntryFn: "getFile", options: null });
      const read = async (path: string, isBinary = false) =>
        (await call(File, "readToEnd", { name: path, isBinary }))[0];
      const destination = "/Pellium700/Downloads/a copy.txt";
      const [copy] = await call(File, "copy", { source: name, destination });
      const bytes = new Uint8Array(await read(destination, true));
      await call(File, "rename", { sourceFilePath: destination, destinationFileName: "renamed.txt" });
      // The original is emptied after the copy was made and renamed; the renamed file must still
      // read "one, two", which shows that the two share no content.
      await kept.write({ shouldTruncate: true });
      return {
        path: [kept, Quovane.create("Quovane.File", { fileSystemEntry: entry })].map((found) => found.getFullPath()),
        address: kept.toURL(),
        copy: copy.getName(),
        bytes: [...bytes],
        renamed: await read("Pellium700/Downloads/renamed.txt"),
        emptied: await read(name),
        exists: [await File.exists({ name }), await File.exists({ name: destination })],
        temporary: await File.exists({ name, fileSystemType: "temporary" }),
      };
    });
    // Path and address keep the name as written, but getName answers it encoded, as in
    // "a%20copy.txt". Of the two existence checks, the emptied file is still there, while the
    // copy's old name is gone.
    expect(found).toEqual({
      path: Array(2).fill("/Pellium700/Downloads/notes/Плани 50% #1.txt"),
      address: "files/persistent/Pellium700/Downloads/notes/Плани 50% #1.txt",
      copy: "a%20copy.txt",
      bytes: [...Buffer.from("one, two")],
      renamed: "one, two",
      emptied: "",
      exists: [true, false],
      temporary: false,
    });
  });

  test("a folder lists all that is in it, and goes with it", async () => {
    const found = await at.client.run(async () => {
      const { Quovane, call } = globalThis as Script;
      const { File, Directory } = Quovane;
      const name = "Pellium700/Downloads/many";
      await call(Directory, "create", { name });
      const before = await call(Directory, "getEntries", { name });
      // So many entries show whether a listing that is read in portions is put together
      // completely.
      await Promise.all(Array.from({ length: 250 }, (_, i) => File.create({ name: `${name}/${i}` })));
      await call(Directory, "create", { name: `${name}/folder` });
      const [entries] = await call(Directory, "getEntries", { name });
      // Here the failure is what resolves the promise. A copy that succeeded would leave it
      // waiting, and the test would end by its time limit.
      const refusal = (type: Script, config: object) =>
        new Promise<Script>((failure) => type.copy({ ...config, failure }));
      // A folder can't be copied into itself, nor, below, a file onto a folder. Both must be
      // refused without harm to the source, which is copied as a whole right after.
      const copy = await refusal(Directory, { source: name, destination: `${name}/folder/within` });
      const file = { source: `${name}/1`, destination: `${name}/folder` };
      const { data } = await refusal(File, { ...file, exceptionData: undefined });
      await call(Directory, "copy", { source: name, destination: "Pellium700/Downloads/more" });
      await call(Directory, "remove", { name });
      return {
        before,
        files: entries.filter((entry: object) => entry instanceof File).length,
        folders: entries.filter((entry: object) => entry instanceof Directory).map((entry: Script) => entry.getName()),
        copy: [copy instanceof Quovane.DirectoryException, copy.name, data],
        exists: [await Directory.exists({ name }), await File.exists({ name: "Pellium700/Downloads/more/249" })],
      };
    });
    // The list within a list is one result, an empty one: call wraps what an operation answers.
    expect(found).toEqual({
      before: [[]],
      files: 250,
      folders: ["folder"],
      copy: [
        true,
        "Pellium700/Downloads/many",
        { sourceFile: "Pellium700/Downloads/many/1", destinationFile: "Pellium700/Downloads/many/folder" },
      ],
      exists: [false, true],
    });
  });

  test("failures tell what is missing, and no name leads out of the device's folder", async () => {
    const found = await at.client.run(async () => {
      const { Quovane, outcome } = globalThis as Script;
      const { File, Directory } = Quovane;
      // Something missing gives 1, a folder opened as a file 11, and names that climb out with
      // ".." or hold a null character give 5. The copy has such a name only as its destination,
      // and is refused all the same.
      const tries: [object, string, object][] = [
        [File, "open", { name: "missing.txt" }],
        [File, "create", { name: "missing/file.txt" }],
        [File, "open", { name: "Pellium700" }],
        [Directory, "open", { name: "missing" }],
        [Directory, "remove", { name: "missing" }],
        [Directory, "create", { name: "missing/below" }],
        [File, "create", { name: "Pellium700/../../outside.txt" }],
        [File, "open", { name: "bad\u0000name" }],
        [File, "copy", { source: "Pellium700/Downloads/.nomedia", destination: "Pellium700/.." }],
        [File, "resolveLocalFileSystemURI", { uri: "files/persistent/../../outside.txt" }],
      ];
      const outcomes = [];
      // One after the other, so that the outcomes keep the order of the tries.
      for (const [type, operation, config] of tries) outcomes.push(await outcome(type, operation, config));
      return outcomes.map(({ type, code }) => `${type} ${code}`);
    });
    expect(found).toEqual([
      "FileException 1",
      "FileException 1",
      "FileException 11",
      "DirectoryException 1",
      "DirectoryNotFoundException 1",
      "DirectoryException 1",
      "FileException 5",
      "FileException 5",
      "FileException 5",
      "FileSystemException 5",
    ]);
  });

  test.runIf(at.isNative)(
    "an archive holds its text, and one that leads out of its folder is refused whole",
    async () => {
      // The archive has a harmless entry before the one that climbs out, so unpacking entry by
      // entry would already have written something. It travels as a list of numbers, because only
      // plain data reaches the client, and becomes a buffer again there.
      const evil = Buffer.from(zipSync({ "good.txt": strToU8("good"), "../evil.txt": strToU8("evil") }));
      const found = await at.client.run(
        async (evil) => {
          const { Quovane, call, outcome } = globalThis as Script;
          const folder = "Pellium700/Logs";
          const file = await Quovane.File.create({ name: `${folder}/report.zip` });
          await call(Quovane.Zip, "createZip", { path: file.toURL(), data: "The report", name: "report.txt" });
          const [unpacked] = await call(Quovane.Zip, "unpackZip", { fileDirPath: folder, fileName: "report.zip" });
          const other = await Quovane.File.create({ name: `${folder}/evil.zip` });
          await other.write({ text: new Uint8Array(evil).buffer });
          const refused = await outcome(Quovane.Zip, "unpackZip", { fileDirPath: folder, fileName: "evil.zip" });
          // The first archive proves the way there and back. For the second, neither the file
          // outside nor the folder for its contents may exist.
          return [
            (await call(Quovane.File, "readToEnd", { name: `${unpacked}/report.txt` }))[0],
            refused.message,
            await Quovane.File.exists({ name: `${folder}/evil.txt` }),
            await Quovane.Directory.exists({ name: `${folder}/evil` }),
          ];
        },
        [...evil],
      );
      expect(found).toEqual(["The report", "Archive extraction error", false, false]);
    },
  );

  test("a failing step is tried five times more, where that is switched on", async () => {
    const attempt = () =>
      at.client.run(async () => {
        const { Quovane, outcome } = globalThis as Script;
        return (await outcome(Quovane.File, "open", { name: "Pellium700/Logs" })).code;
      });
    const lookups = async () => {
      const calls = await at.client.control<{ args: unknown[] }[]>("calls", "QVFileSystem", "lookup");
      // Other lookups, such as those of folders, are left out of the count.
      return calls.filter(({ args }) => args[1] === "Pellium700/Logs" && args[2] === "file").length;
    };
    const counts = [await lookups()];
    await attempt();
    counts.push(await lookups());
    await at.client.run(() => {
      const { Quovane } = globalThis as Script;
      Quovane.define("Quovane.Features", { singleton: true, isInitialized: () => true, getIsEnabled: () => true });
    });
    await attempt();
    counts.push(await lookups());
    // Turns totals into steps: totals of 4, 5 and 11 give 0, 1 and 6. The first has none before it
    // and is compared with itself. Six is the first try and the five repeats.
    expect(counts.map((count, index) => count - (counts[index - 1] ?? count))).toEqual([0, 1, 6]);
  });

  test("files outlive the page", async () => {
    await at.client.run(async () => {
      const { Quovane } = globalThis as Script;
      await (await Quovane.File.create({ name: "Pellium700/kept.txt" })).write({ text: "kept" });
    });
    await at.client.reload();
    // The new page has neither the bound services nor call, so both are set up again before
    // reading.
    await at.prepare();
    const text = await at.client.run(async () => {
      const { Quovane, call } = globalThis as Script;
      return (await call(Quovane.File, "readToEnd", { name: "Pellium700/kept.txt" }))[0];
    });
    expect(text).toBe("kept");
  });
}
