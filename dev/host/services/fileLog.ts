/*
 * Appends messages to a log file on the device, each with its time and severity.
 */
import { appendFileSync, mkdirSync } from "node:fs";
import { dirname } from "node:path";
import { locate } from "../files/paths";
import { rootFolder } from "./applicationInfo";
import type { Service } from "./service";

export const fileLog: Service = {
  log({ device }, severity: number, message: string, fileName: string) {
    const { file } = locate(device, "persistent", `${rootFolder}/Logs/${fileName || "log.txt"}`);
    // Appending creates a missing file, but not the folder it lies in.
    mkdirSync(dirname(file), { recursive: true });
    appendFileSync(file, `${new Date().toISOString()} [${severity}] ${message}\n\r`);
  },
};
