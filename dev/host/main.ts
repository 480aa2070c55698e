import { resolve } from "node:path";
import { Host } from "./server";

const host = new Host({
  client: resolve("build/client"),
  page: resolve("build/page"),
  devices: resolve(".devices"),
  port: Number(process.env.PORT ?? 0),
});

try {
  const address = await host.listen();
  // Whoever has started the host says where it is, and starts it there again after a change.
  process.send?.(Number(new URL(address).port));
} catch (error) {
  console.error((error as Error).message);
  process.exit(1);
}

const stop = () => host.close().then(() => process.exit(0));
process.on("SIGINT", stop);
process.on("SIGTERM", stop);
process.on("disconnect", stop);
process.on("message", (message) => message === "reload" && host.reloadPages());
