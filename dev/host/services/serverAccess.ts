import { fetchWith } from "../cookies";
import type { Device } from "../device";
import { openDatabase } from "./database";

/** The kinds of failures that the client tells apart. */
export const errorTypes = { refused: 2, timeout: 3, aborted: 4, noConnection: 5, unauthorized: 6, wrongLogin: 7 };

interface Order {
  readonly body?: unknown;
  readonly signal?: AbortSignal;
  /** False for the services that sign in: they are the same for all workspaces. */
  readonly inWorkspace?: boolean;
}

interface Settings {
  readonly ServerUrl: string | null;
  readonly WorkspaceId: string | null;
  readonly Login: string | null;
  readonly UserId: string | null;
}

/** What the client has written down of its server and user. */
export function settingsOf(device: Device): Settings {
  const connection = openDatabase(device.files);
  try {
    const [row] = connection.prepare("SELECT * FROM [SysMobileApplicationSettings]").all() as Settings[];
    if (row?.ServerUrl) return row;
  } catch {
    // The client hasn't made its tables yet.
  } finally {
    connection.close();
  }
  throw { errorType: 0, message: "The device knows no server" };
}

/**
 * Posts to the client's server as the client itself would, and answers the text that comes. Fails in the words that the client
 * expects of native services.
 */
export async function post(device: Device, path: string, order: Order = {}): Promise<string> {
  const { body, signal = new AbortController().signal, inWorkspace = true } = order;
  const { ServerUrl, WorkspaceId } = settingsOf(device);
  const workspace = inWorkspace && WorkspaceId ? `${WorkspaceId.split(";")[0]}/` : "";
  const address = ServerUrl + workspace + path;
  const headers = {
    "content-type": "application/json",
    authorization: "Cookie",
    "x-quovane-mobile": "true",
    orvcsrf: device.cookies.for(address).get("ORVCSRF") ?? "",
  };
  const limit = AbortSignal.timeout(120_000);
  const request = { method: "POST", headers, body: JSON.stringify(body), signal: AbortSignal.any([signal, limit]) };
  const send = async () => {
    device.checkConnection();
    const answer = await fetchWith(device.cookies, address, request);
    return { answer, responseText: await answer.text() };
  };
  const { answer, responseText } = await send().catch(() => {
    // The client has words of its own for each of them.
    throw {
      errorType: signal.aborted ? errorTypes.aborted : limit.aborted ? errorTypes.timeout : errorTypes.noConnection,
    };
  });
  if (answer.ok) return responseText;
  const errorType = answer.status === 401 ? errorTypes.unauthorized : errorTypes.refused;
  throw { errorType, message: answer.statusText, data: { statusCode: answer.status, responseText } };
}
