/*
 * Starts an HTTP server whose fixed addresses each end a request in their own way: whole, empty,
 * refused, cut off in the middle or held open. Addresses below "/business/" are passed on to the
 * server that startServer made. The handler shares three things with the test: the list of
 * uploads, the count of held requests and the promise that lets those requests go.
 */
import { createServer, type IncomingHttpHeaders } from "node:http";
import { buffer } from "node:stream/consumers";
import { serve } from "../../dev/server/http";
import { listen } from "../../dev/server/listen";
import { startServer } from "../../dev/server/servers";

interface Upload {
  method?: string;
  headers: IncomingHttpHeaders;
  body: Buffer;
}

/** A server with one file of each fate, and the business server below "/business/". */
export async function contractServer() {
  const uploads: Upload[] = [];
  const business = await startServer();
  const seen = { held: 0 };
  let release = () => {};
  const released = new Promise<void>((resolve) => {
    release = resolve;
  });
  const server = createServer(async (request, response) => {
    const open = {
      "access-control-allow-origin": "*",
      "access-control-allow-headers": request.headers["access-control-request-headers"] ?? "*",
      "access-control-allow-methods": "*",
    };
    for (const [name, value] of Object.entries(open)) response.setHeader(name, value);
    const { method, headers, url = "" } = request;
    // For "/business/a/b" the split gives "" and "a/b", so address is "a/b". Without that part
    // address is undefined, while a bare "/business/" gives "", which is passed on too.
    const [, address] = url.split("/business/");
    if (address !== undefined && method !== "OPTIONS") {
      return serve(business.server, address, request, response);
    }
    const body = await buffer(request);
    if (method === "OPTIONS") response.end();
    else if (url === "/refused") response.writeHead(401).end("Sign in");
    else if (method === "PUT") {
      uploads.push({ method, headers, body });
      response.writeHead(204).end();
    } else if (url === "/empty") response.end();
    else if (url === "/cut") {
      // The header promises 1000 bytes, but 11 are written before the connection is destroyed, so
      // a client can tell that the body is incomplete.
      response.writeHead(200, { "content-length": 1000 });
      response.write("only a part", () => setTimeout(() => response.destroy(), 20));
    } else if (url === "/held") {
      seen.held++;
      response.writeHead(200, { "content-length": 1000 }).flushHeaders();
      // The promise resolves once and stays so: after the first "/release", a later "/held" is cut
      // off right after its headers.
      released.then(() => response.destroy());
    } else if (url === "/release") response.end(release());
    else response.end("from the server");
  });
  const address = await listen(server);
  return {
    address,
    uploads,
    /** How many downloads of a file that doesn't come have begun. */
    get held() {
      return seen.held;
    },
    close() {
      server.close();
      void business.close();
    },
  };
}
