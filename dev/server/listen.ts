import type { Server } from "node:http";
import type { AddressInfo } from "node:net";

/** Starts a server on a port of this machine, a free one unless it is named, and answers its address. */
export async function listen(server: Server, port = 0): Promise<string> {
  // Who asks ends idle connections. After a halt of the machine both would do so at once, and a request would meet that end.
  server.keepAliveTimeout = 0;
  await new Promise<void>((resolve, reject) => {
    server.once("error", reject);
    server.listen(port, "127.0.0.1", resolve);
  });
  return `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
}
