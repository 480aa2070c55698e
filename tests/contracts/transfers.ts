/*
 * Checks what downloads and uploads leave behind, on the device and at the contract server. The
 * scripts run in the client and return plain values, while the test reads the server's counters
 * and lists from outside. The addresses they ask for, such as "/cut" and "/held", decide how each
 * transfer ends.
 */
import { expect, test } from "vitest";
import type { Script } from "./client";
import type { Place } from "./device";

export function transferContract(at: Place): void {
  test("a download is there whole or not at all, and harms no earlier copy", async () => {
    const found = await at.client.run(async (address) => {
      const { Quovane, call, outcome } = globalThis as Script;
      const { File, FileTransfer, Directory } = Quovane;
      const folder = "Pellium700/Downloads/loaded";
      await call(Directory, "create", { name: folder });
      const download = (path: string, name: string) =>
        call(FileTransfer, "download", { url: address + path, name: `${folder}/${name}` });
      // The first name has signs that file names can't have everywhere: the path expected below
      // has single quotes for the double ones and no colon. The empty answer gives null for a path
      // and leaves no file, so "empty.txt" is missing from the expected names.
      const results = [await download("/file", 'a "long": name.txt'), await download("/empty", "empty.txt")];
      const kept = results[0][0];
      const failures = [];
      // The first failure aims at the file that is already there, whose text must survive. The
      // other two aim at a new name, which must not show up in the folder afterwards.
      for (const [path, name] of [
        ["/cut", kept],
        ["/cut", `${folder}/new.txt`],
        ["/refused", `${folder}/new.txt`],
      ]) {
        failures.push(await outcome(FileTransfer, "download", { url: address + path, name }));
      }
      const [entries] = await call(Directory, "getEntries", { name: folder });
      return {
        results,
        failures: failures.map(({ type, status }) => [type, status]),
        names: entries.map((entry: Script) => entry.getName()),
        text: (await call(File, "readToEnd", { name: kept }))[0],
      };
    }, at.server.address);
    const path = "/Pellium700/Downloads/loaded/a 'long' name.txt";
    expect(found).toEqual({
      results: [
        [path, path],
        [null, null],
      ],
      // In a browser the room that sends requests says what their failures are.
      failures: at.isNative
        ? [
            ["NoInternetConnectionException", null],
            ["NoInternetConnectionException", null],
            ["FileTransferException", 401],
          ]
        : Array(3).fill([expect.any(String), null]),
      names: ["a 'long' name.txt"],
      text: "from the server",
    });
  });

  test("a page that ends during a download leaves nothing under the file's name", async () => {
    const name = "Pellium700/Downloads/left.txt";
    await at.client.run(
      async ([url, name]) => {
        // The promise isn't returned or awaited, because the server holds this answer back and the
        // script would wait with it.
        (globalThis as Script).Quovane.FileTransfer.download({ url, name });
      },
      [`${at.server.address}/held`, name],
    );
    // Reloading before the request has reached the server would prove nothing. The count runs from
    // the server's start, so no earlier test on the same server may have asked for "/held".
    await expect.poll(() => at.server.held).toBe(1);
    await at.client.reload();
    await at.prepare();
    const exists = (name: string) => (globalThis as Script).Quovane.File.exists({ name });
    expect(await at.client.run(exists, name)).toBe(false);
  });

  test("a failed download leaves what another one brought meanwhile", async () => {
    const text = await at.client.run(async (address) => {
      const { Quovane, call, outcome } = globalThis as Script;
      const name = "Pellium700/Downloads/twice.txt";
      const download = (path: string) => outcome(Quovane.FileTransfer, "download", { url: address + path, name });
      // Not awaited, so that this download is still under way while the next one brings the same
      // file.
      const held = download("/held");
      await download("/file");
      // The server cuts off the held download when it gets this request. Its own answer is empty.
      await call(Quovane.FileTransfer, "download", { url: `${address}/release`, name: "none" });
      // The file is read only after the held download has failed, since it's the cleaning up after
      // the failure that could harm the file.
      await held;
      return (await call(Quovane.File, "readToEnd", { name }))[0];
    }, at.server.address);
    expect(text).toBe("from the server");
  });

  test("an upload sends the file's bytes with its headers", async () => {
    const outcomes = await at.client.run(async (address) => {
      const { Quovane, outcome } = globalThis as Script;
      const name = "Pellium700/Downloads/picture one.png";
      // Bytes 255 and 128 aren't valid UTF-8 here, so they would arrive changed if the file were
      // treated as text on its way.
      await (await Quovane.File.create({ name })).write({ text: new Uint8Array([0, 255, 128]).buffer });
      const send = (path: string) =>
        outcome(Quovane.FileTransfer, "upload", {
          url: `${address}/upload`,
          path,
          headers: { "x-more": "yes" },
          httpMethod: "PUT",
          mimeType: "application/octet-stream",
        });
      return [await send(Quovane.util.toAbsoluteUrl(name)), (await send("missing.png")).code];
    }, at.server.address);
    expect(outcomes).toEqual(["success", 1]);
    // Emptying the list keeps these uploads out of later tests. The default lets a missing upload
    // fail in the comparisons below and not in the destructuring, and more would show a request
    // sent for the missing file.
    const [{ headers, body } = {}, ...more] = at.server.uploads.splice(0);
    expect([headers?.["x-more"], headers?.["content-type"], headers?.["content-length"]]).toEqual([
      "yes",
      "application/octet-stream",
      "3",
    ]);
    expect([[...(body ?? [])], more.length]).toEqual([[0, 255, 128], 0]);
    // On a native client both uploads reach the plugin, even the one of the missing file. In a
    // browser none does.
    const calls = await at.client.control<unknown[]>("calls", "QVFileTransfer", "upload");
    expect(calls).toHaveLength(at.isNative ? 2 : 0);
  });
}
