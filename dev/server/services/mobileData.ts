/*
 * Answers two functions picked by name in the query, the system data and the current time, and
 * passes on other names by returning undefined.
 */
import { json, type Route } from "../frame";
import { productInfo, settings, workplaces } from "./systemData";

/** The records by which clients work themselves, and the server's time. */
export const mobileData: readonly Route[] = [
  {
    method: "GET",
    path: /^Mobile\/Services\/MobileDataService\.ashx$/,
    answer({ server, query, records, asker }) {
      switch (query.get("functionName")) {
        case "loadSysData":
          // Names are split at commas: "A,B" asks for two settings, and a missing parameter for
          // none.
          return json({
            ProductInfo: productInfo(server.switches.version),
            SysMobileSettings: settings(records, asker, query.get("settingsNames")?.split(",") ?? []),
            SysMobileWorkplace: workplaces(records, asker),
          });
        case "getCurrentTimeInUTC":
          // Taken from the server's own clock and sent as bare ISO text, not JSON.
          return { status: 200, headers: { "content-type": "text/plain" }, body: new Date(server.now()).toISOString() };
        default:
          return undefined;
      }
    },
  },
];
