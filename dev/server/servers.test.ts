/*
 * Opens servers one after another over the same folder, to see when the database is made, kept and
 * made anew.
 */
import { mkdtempSync, readdirSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test } from "vitest";
import { BusinessServer } from "./server";
import { ann, id, smallCompany } from "./tests/smallCompany";

test("a server is made when its records are needed, and keeps their changes over restarts until the models are others", () => {
  const folder = mkdtempSync(join(tmpdir(), "quovane-restart-"));
  const open = (company = smallCompany) =>
    new BusinessServer({ company, folder: join(folder, "server"), password: "" });
  const asker = { userId: id(901), contactId: ann, timeZoneOffset: 0 };
  const count = ({ store }: BusinessServer) => store.count({ model: "Account" }, asker);
  const first = open();
  // Constructing a server touches no disk; the first use of `store` below does.
  expect(readdirSync(folder)).toEqual([]);
  first.store.insert("Account", { Id: id(9), Name: "New" }, asker);
  first.close();
  const second = open();
  // The company's two accounts and the one inserted before the restart.
  expect(count(second)).toBe(3);
  second.close();
  const other = open({
    ...smallCompany,
    models: smallCompany.models.map((model) => ({ ...model, useRecordDeactivation: true })),
  });
  // The changed models make the store begin anew, so the inserted account is gone.
  expect(count(other)).toBe(2);
  other.close();
  rmSync(folder, { recursive: true });
});
