import type { Device } from "../dev/host/device";
import type { StartedServer } from "../dev/server/servers";
import { callClient, startClient } from "./offlineClient";
import type { ScriptContext, ScriptOptions } from "./scriptContext";

/** Starts the client on a device, with a server and a user as the sign-in page leaves them; nobody is signed in yet. */
export async function startOnline(
  device: Device,
  started: StartedServer,
  login = "ann",
  options?: ScriptOptions,
): Promise<ScriptContext> {
  const client = await startClient(device, options);
  const known = {
    serverUrl: started.address,
    workspaceId: "0;Default",
    login,
    password: started.server.passwords.get(login),
  };
  await callClient(client, bind, known);
  return client;
}

// biome-ignore lint/suspicious/noExplicitAny: the client as scripts see it
export async function bind(Quovane: any, known: object): Promise<void> {
  await Quovane.ApplicationStructureInitializer.initSystemTables(Quovane.SystemModels);
  Object.assign(Quovane.CurrentUserInfo, known);
  const data = Quovane.CurrentUserInfo.getData();
  await new Promise((success, failure) => Quovane.MobileSettingsManager.save({ data, success, failure }));
  Quovane.LoginManager.initialize({});
}
