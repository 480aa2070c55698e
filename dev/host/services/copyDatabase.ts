import { copyFile } from "node:fs/promises";
import { findFileAsWritten } from "../files/addresses";
import { replace } from "../files/replace";
import { databaseFile } from "./database";
import type { Service } from "./service";

export const copyDatabase: Service = {
  /** The path of a database that came with the application; there is none unless a test says so. */
  checkPredefinedDatabaseExists: () => "",

  async copy({ device }, path: string) {
    try {
      const { file } = findFileAsWritten(device, path);
      await replace(device, databaseFile(device), (part) => copyFile(file, part));
    } catch (error) {
      throw typeof error === "string" ? error : (error as Error).message;
    }
  },
};
