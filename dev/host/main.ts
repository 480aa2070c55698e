import { resolve } from "node:path";
import { password } from "../server/servers";
import { Host } from "./server";

const host = new Host({
  client: resolve("build/client"),
  page: resolve("build/page"),
  devices: resolve(".devices"),
  port: Number(process.env.PORT ?? 0),
});

try {
  const address = await host.listen();
  // Whoever restarts the host after a change keeps its port.
  process.send?.(Number(new URL(address).port));
  console.log(`\nQuovane Mobile runs at ${address}/phone/`);
  console.log(`Sign in as ann with the password ${password}.`);
  console.log("What you change is there the next time; npm start -- --fresh begins anew.");
} catch (error) {
  console.error((error as Error).message);
  process.exit(1);
}

const stop = () => host.close().then(() => process.exit(0));
process.on("SIGINT", stop);
process.on("SIGTERM", stop);
process.on("disconnect", stop);
process.on("message", (message) => message === "reload" && host.reloadPages());
