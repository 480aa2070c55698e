/*
 * Checks the helpers that look up column definitions, key records and describe a write to other
 * pages. The tests share three records linked in a chain, ann to acme to bob, and only read them.
 */
import { expect, test, vi } from "vitest";
import { logger } from "#core/log/logger";
import { ColumnTypes } from "#core/vocabulary/enums";
import type { BaseModel } from "#data/models/baseModel";
import { DataOperation } from "#data/proxies/dataOperation";
import { defineBusinessModels } from "../../../tests/businessModels";
import { createRecordCollection, getOperationConfigByOperation, getRecordColumnConfigByPath } from "./recordUtils";

const { Account, Contact } = defineBusinessModels();
const bob = Contact.create({ Id: "bob", Name: "Bob" }) as BaseModel;
const acme = Account.create({ Id: "acme", PrimaryContact: bob }) as BaseModel;
const ann = Contact.create({ Id: "ann", Account: acme }) as BaseModel;

test("a path through lookups leads to what the last model says of its column", () => {
  const { lookup, date } = ColumnTypes;
  // The second path crosses two lookups, from ann over acme to bob's model. Account has no Size
  // column, and ann was given no Owner to go on from, so the last two give undefined.
  const types = ["Account", "Account.PrimaryContact.Birth", "Account.Size", "Owner.Birth"].map(
    (path) => getRecordColumnConfigByPath(ann, path)?.columnType,
  );
  expect(types).toEqual([lookup, date, undefined, undefined]);
});

test("records are found by their identifiers, or by those of a lookup", () => {
  expect(createRecordCollection([ann, bob]).get("bob")).toBe(bob);
  // The key column holds the record acme, so its identifier becomes the key under which ann is
  // found.
  expect(createRecordCollection([ann], "Account").get("acme")).toBe(ann);
});

test("pages further back hear of a write with a copy of its record", () => {
  const warn = vi.spyOn(logger, "warn").mockReturnValue(undefined);
  const write = (records: BaseModel[]) => DataOperation.create({ action: "update", model: Contact, records });
  const told = getOperationConfigByOperation(write([bob]), ["Name"], "Edit");
  expect(told).toMatchObject({ action: "update", modifiedColumns: ["Name"], pageType: "Edit", useSourceRecord: true });
  expect([told?.record === bob, told?.record.get("Name"), told?.record.dirty]).toEqual([false, "Bob", false]);
  expect(getOperationConfigByOperation(write([bob]), [], "Grid")?.useSourceRecord).toBe(false);
  // No operation at all is answered with null silently; only an operation without records is worth
  // a warning.
  expect([getOperationConfigByOperation(null), warn.mock.calls.length]).toEqual([null, 0]);
  expect([getOperationConfigByOperation(write([])), warn.mock.lastCall]).toEqual([
    null,
    ["Operation does not have record"],
  ]);
  warn.mockRestore();
});
