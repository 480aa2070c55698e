/*
 * Checks how entities from the server become records: conversion of values, records within
 * lookups, addresses of files, and dates in several time zones. `read` makes a reader for the
 * named contact columns and applies it to one entity, and `valuesOf` flattens the resulting record
 * into plain objects for comparison. The models must be defined and the server's address set
 * before the tests run, since both are looked up by the code under test.
 */
import { afterEach, expect, test, vi } from "vitest";
import { currentUserInfo } from "#core/user/currentUserInfo";
import { GUID_EMPTY } from "#core/values/guid";
import { applicationUtils } from "#data/application/applicationUtils";
import type { BaseModel } from "#data/models/baseModel";
import { QueryConfig } from "#data/queries/queryConfig";
import { defineBusinessModels } from "../../../tests/businessModels";
import { type Entity, entityReader } from "./entities";

defineBusinessModels();
currentUserInfo.serverUrl = "https://crm.example.com/";
const ownZone = process.env.TZ;
afterEach(() => {
  vi.restoreAllMocks();
  if (ownZone === undefined) delete process.env.TZ;
  else process.env.TZ = ownZone;
});

const read = (entity: Entity, columns: string[]) =>
  entityReader(QueryConfig.create({ modelName: "Contact", columns }))(entity);

/** The values of a record and of those in its lookups. */
const valuesOf = (record: BaseModel): object =>
  Object.fromEntries(
    Object.entries(record.data).map(([name, value]) => {
      // Null has no `isModel` to ask for, hence the `?.`. Dates and plain values lack it and are
      // kept as they are.
      const isRecord = (value as BaseModel | null)?.isModel;
      return [name, isRecord ? valuesOf(value as BaseModel) : value];
    }),
  );

test("an entity becomes a record without changes, its lookups records with what came of them", () => {
  const meta = { __metadata: { uri: "AccountCollection(guid'a1')" } };
  const record = read(
    {
      ...{ ...meta, Id: "C1", Name: "Ann", Rate: "12.50", Age: null, Active: true, Birth: "/Date(-52704000000)/" },
      Account: { ...meta, Id: "a1", Name: "Alpha", Code: "A", CreatedOn: "/Date(0)/", PrimaryContact: { Id: "c9" } },
      Owner: { Id: GUID_EMPTY, Name: null },
      CreatedById: "c2",
      ModifiedBy: { __deferred: {} },
      ModifiedById: GUID_EMPTY,
    },
    [
      ...["Id", "Name", "Rate", "Age", "Active", "Photo", "Account.PrimaryContact.Name", "Account", "Owner"],
      ...["CreatedBy", "ModifiedBy", "Owner.Photo"],
    ],
  );
  // A record just read must count as neither new nor changed, or a later save would send it back.
  expect([record.phantom, record.dirty]).toEqual([false, false]);
  // Photo never came with the entity; its address is made from the identifier as the server wrote
  // it, C1, though the record's own Id is in lower case.
  const address = "https://crm.example.com/ServiceModel/EntityDataService.svc/ContactCollection(guid'C1')/Photo";
  // Birth came but wasn't asked for, so it is absent, while the Account keeps Code and CreatedOn,
  // which no column named. CreatedBy is made from CreatedById alone. An empty identifier makes
  // Owner and ModifiedBy null.
  expect(valuesOf(record)).toEqual({
    ...{ Id: "c1", Name: "Ann", Rate: 12.5, Age: null, Active: true },
    Photo: `${address}?ForceUseSession=true&X-Quovane-Mobile=true`,
    Account: { Id: "a1", Name: "Alpha", Code: "A", CreatedOn: new Date(0), PrimaryContact: { Id: "c9" } },
    Owner: null,
    CreatedBy: { Id: "c2" },
    ModifiedBy: null,
  });
  expect(read({ Id: "c1", Rate: 12.5 }, ["Rate"]).get("Rate")).toBe(12.5);
  // Here only a column below Owner is asked for, not Owner itself: the lookup then stays a record
  // with the empty identifier, and its file has no address.
  const nobody = read({ Id: "c1", Owner: { Id: GUID_EMPTY, Name: null } }, ["Owner.Photo"]);
  expect(valuesOf(nobody)).toMatchObject({ Owner: { Id: GUID_EMPTY, Name: null, Photo: null } });
});

test.each(["Asia/Dubai", "America/New_York", "Europe/Berlin"])("dates show what the server means, in %s", (zone) => {
  process.env.TZ = zone;
  const shown = (isUtc: boolean, Met: string) => {
    // Must come before the read, which converts the dates.
    vi.spyOn(applicationUtils, "useUTC").mockReturnValue(isUtc);
    const entity = { Birth: "/Date(-52704000000)/", Wakes: "/Date(23400000)/", Met };
    const record = read(entity, ["Birth", "Wakes", "Met"]);
    return ["Birth", "Wakes", "Met"].map((name) => record.get(name) as Date);
  };
  const summer = Date.UTC(2013, 6, 1, 10);
  for (const isUtc of [true, false]) {
    for (const text of [`/Date(${summer})/`, "2013-07-01T10:00:00Z"]) {
      const [birth, wakes, met] = shown(isUtc, text) as [Date, Date, Date];
      // The number is midnight UTC of 1 May 1968. It has to show as local midnight of that day;
      // taken as a moment, it would be the evening of 30 April in New York.
      expect(birth).toEqual(new Date(1968, 4, 1));
      expect([wakes.getHours(), wakes.getMinutes()]).toEqual([6, 30]);
      // Without UTC all of them come with the offset that clocks here have now.
      const offset = isUtc ? 0 : new Date().getTimezoneOffset();
      // In Dubai the offset is -240 minutes: without UTC, 10:00 from the server becomes 06:00 UTC,
      // which a clock there shows as 10:00 again.
      expect(met).toEqual(new Date(summer + offset * 60_000));
    }
  }
});
