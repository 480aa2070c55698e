/*
 * Compares the client's file operations on 10 MB, namely write, read, download and upload, with
 * plain counterparts. The client's steps run in the browser page and are timed there. The
 * counterparts add the time of the bare file or network call in Node.js to that of a transfer or a
 * small call between page and host. A local server supplies and swallows the bytes for both sides.
 */
import { createReadStream, createWriteStream, mkdtempSync, rmSync } from "node:fs";
import { readFile, writeFile } from "node:fs/promises";
import { createServer } from "node:http";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { pipeline } from "node:stream/promises";
import { test } from "vitest";
import { listen } from "../dev/server/listen";
import { Phone } from "../tests/browser/phone";
import { median } from "./quantiles";

const content = Buffer.alloc(10 * 1024 * 1024, "0123456789abcdef");
const rounds = 9;

// biome-ignore lint/suspicious/noExplicitAny: the client as scripts see it
type Script = any;

test("moving 10 MB through a file", async () => {
  const folder = mkdtempSync(join(tmpdir(), "quovane-bench-"));
  const file = join(folder, "file");
  /** Gives and takes bytes and does nothing else: what the way between page and host costs by itself. */
  const server = createServer((request, response) => {
    // The page has another origin than this server, so the browser demands these headers. Before
    // the PUT it also asks with an OPTIONS request, which the branch for other methods answers.
    response.setHeader("access-control-allow-origin", "*").setHeader("access-control-allow-methods", "*");
    if (request.method === "GET") response.end(content);
    else request.resume().on("end", () => response.end());
  });
  const address = `${await listen(server)}/`;
  const phone = new Phone();
  const page = await phone.openQuiet();

  await page.evaluate(
    async ([address, size]) => {
      const { Quovane } = globalThis as Script;
      Quovane.PlatformInitializer.initialize("hybrid");
      const bytes = new Uint8Array(size).fill(65);
      const file = await Quovane.File.create({ name: "file" });
      const call = (object: Script, operation: string, config: object) =>
        new Promise((success, failure) => object[operation]({ ...config, success, failure }));
      const steps: Record<string, () => Promise<unknown>> = {
        write: () => file.write({ text: bytes, shouldTruncate: true }),
        read: () => call(Quovane.File, "readToEnd", { name: "file", isBinary: true }),
        download: () => call(Quovane.FileTransfer, "download", { url: address, name: "loaded" }),
        upload: () => call(Quovane.FileTransfer, "upload", { url: address, path: "file" }),
        send: () => fetch(address, { method: "PUT", body: bytes }),
        receive: async () => (await fetch(address)).arrayBuffer(),
        call: () => Quovane.File.exists({ name: "file" }),
      };
      // The steps are closures that can't leave the page, so a global function runs them by name.
      // The clock is read in the page too, which keeps the round trip of evaluate out of the
      // result.
      Object.assign(globalThis, {
        measure: async (name: string) => {
          const started = performance.now();
          await steps[name]?.();
          return performance.now() - started;
        },
      });
    },
    [address, content.length] as const,
  );
  const inPage = (name: string) => page.evaluate((name) => (globalThis as Script).measure(name) as number, name);
  const inNode = async (work: () => Promise<unknown>) => {
    const started = performance.now();
    await work();
    return performance.now() - started;
  };
  const load = async () => {
    const { body } = await fetch(address);
    // The body is streamed to disk as it arrives, never held as a whole.
    await pipeline(body as never, createWriteStream(`${file}-loaded`));
  };
  // Node.js accepts a stream as the body of a request only with half duplex.
  const send = () =>
    fetch(address, { method: "PUT", body: createReadStream(file) as never, duplex: "half" } as RequestInit);

  // The client's way, and the plain calls with the transport between page and host.
  const compared: [name: string, ours: string, plain: () => Promise<number>][] = [
    ["write", "write", async () => (await inNode(() => writeFile(file, content))) + (await inPage("send"))],
    ["read", "read", async () => (await inNode(() => readFile(file))) + (await inPage("receive"))],
    ["download", "download", async () => (await inNode(load)) + (await inPage("call"))],
    ["upload", "upload", async () => (await inNode(send)) + (await inPage("call"))],
  ];
  // The order matters: the write case comes first and fills both the client's file and the one in
  // the folder, which reading and uploading then use. Moved ahead of it, the plain read would find
  // no file.
  for (const [name, ours, plain] of compared) {
    const times: [number, number][] = [];
    // The first rounds don't count: code is compiled in them, on both sides.
    for (let round = -3; round < rounds; round++) {
      // One after the other, so that the two don't compete for processor and disk.
      const measured: [number, number] = [await inPage(ours), await plain()];
      if (round >= 0) times.push(measured);
    }
    // Each pair holds the client's time first and the plain one second.
    const [client, bare] = [median(times.map(([a]) => a)), median(times.map(([, b]) => b))];
    const ratio = (client / bare).toFixed(2);
    console.log(`${name.padEnd(8)} 10 MB: ${client.toFixed(1)} ms, plain calls ${bare.toFixed(1)} ms, ${ratio} times`);
  }
  await phone.close();
  server.close();
  rmSync(folder, { recursive: true });
});
