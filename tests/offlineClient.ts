import type { Device } from "../dev/host/device";
import { declare, descriptions } from "./offlineStory";
import { ScriptContext, type ScriptOptions } from "./scriptContext";

/** Starts the client on a device, as a page does. */
export async function startClient(device: Device, options?: ScriptOptions): Promise<ScriptContext> {
  const client = await ScriptContext.start(device, options);
  await client.run(`new Promise((ready) => {
    Quovane.PlatformInitializer.initialize("hybrid");
    Quovane.core.ApplicationLauncherFn(ready);
  })`);
  return client;
}

/** Runs a function that uses nothing but its arguments in the client's script context; answers plain data. */
export async function callClient(client: ScriptContext, use: unknown, ...args: unknown[]): Promise<unknown> {
  const given = args.map((arg) => `, ${JSON.stringify(arg)}`).join("");
  const answer = await client.run(`(${use})(Quovane${given})`);
  return answer === undefined ? undefined : JSON.parse(JSON.stringify(answer));
}

/** Starts it with the models of the story, whose tables the device has already. */
export async function startWithModels(device: Device): Promise<ScriptContext> {
  const client = await startClient(device);
  await callClient(client, declare, descriptions);
  return client;
}
