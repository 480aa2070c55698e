/*
 * Runs the putting aside of a damaged database against real files of a local device, then removes
 * what was put aside.
 */
import { readdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { promised } from "#toolkit/answer";
import { connectDevice, runSql } from "../../tests/localDevice";
import { damagedDatabase } from "./damagedDatabase";
import { DBEngine } from "./engine/dbEngine";

test("a damaged database goes aside with its log, in which the newest work may stand alone, and takes no other's place", async () => {
  const { device, close } = connectDevice();
  const path = (name: string) => join(device.files, name);
  // Names are listed with their contents, which shows that each log stayed with its own database.
  const files = () =>
    readdirSync(device.files)
      .filter((name) => name.startsWith("damaged"))
      .map((name) => `${name}: ${readFileSync(path(name), "utf8")}`);
  // The second round finds number 1 taken, so its files get 2, the highest number plus one.
  for (const work of ["first", "second"]) {
    await runSql("CREATE TABLE [New] ([Id] TEXT)");
    // The engine has to let go of the files before they are overwritten.
    await promised<void>((closed) => DBEngine.closeDatabase(closed));
    writeFileSync(path("client.db"), "damaged");
    writeFileSync(path("client.db-wal"), work);
    await promised<void>((answers) => damagedDatabase.putAside(answers));
  }
  const [first, second] = ["damaged-1-client.db", "damaged-2-client.db"];
  expect(files()).toEqual([`${first}: damaged`, `${first}-wal: first`, `${second}: damaged`, `${second}-wal: second`]);
  await promised<void>((answers) => damagedDatabase.remove(answers));
  expect(files()).toEqual([]);
  await close();
});
