import { encodeServiceUrl } from "#core/addresses/serverAddress";
import { enumeration, type OneOf } from "#core/vocabulary/enumeration";
import type { AjaxConfig } from "#remote/requests/ajax";
import { requestManager } from "#remote/requests/requestManager";

/** What the server's data service is called by. */
export const DataServiceMethods = enumeration(["Quovane.DataServiceMethods"], {
  Select: "SelectQuery",
  Insert: "InsertQuery",
  Update: "UpdateQuery",
  Delete: "DeleteQuery",
  Batch: "BatchQuery",
});
export type DataServiceMethod = OneOf<typeof DataServiceMethods>;

export const dataServiceUrl = "DataService/json/SyncReply";

export const dataServiceHeaders = () => ({
  ForceUseSession: true,
  "X-Request-Source": "ajax-provider",
  ...requestManager.getDefaultHeaders(),
});

/** A call of the data service, which belongs to a request of the queue. */
export function serviceRequest(method: DataServiceMethod, jsonData: unknown): AjaxConfig {
  const url = encodeServiceUrl(`${dataServiceUrl}/${method}`);
  return { url, method: "POST", headers: dataServiceHeaders(), jsonData, isQueued: true };
}
