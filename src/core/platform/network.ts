import { promised } from "#toolkit/answer";
import { environment } from "#toolkit/environment";

/** The kind of the connection as the phone last told it: a value of `Quovane.NetworkConnectionType`. */
let kind = "unknown";

export function networkKind(): string {
  return kind;
}

/** Asks the phone anew. */
export async function refreshNetwork(): Promise<string> {
  kind = await promised<string>(({ success, failure }) =>
    environment.callHost((value) => success(value as string), failure, "QVConnection", "getType", []),
  );
  return kind;
}

environment.deviceEvents.addEventListener("offline", () => {
  kind = "none";
});
environment.deviceEvents.addEventListener("online", () => {
  kind = "unknown";
  refreshNetwork().catch(() => {});
});
