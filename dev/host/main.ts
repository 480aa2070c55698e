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
  console.log(`The server to sign in to is ${address}/phone/server/, user ann, password ${password}`);
  console.log(`The client's controls are shown at ${address}/phone/gallery.html`);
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
