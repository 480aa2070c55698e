/*
 * Checks how rows of the synchronization log are worded: titles that leave out a bare identifier,
 * and the reason given for a refused deletion.
 */
import { expect, test } from "vitest";
import "../../belowScreen";
import { changeTitle, errorReason, errorTitle } from "./entries";

const id = "76ab60bd-0000-4000-8000-000000000000";

test("a record whose name is its identifier goes by its section", () => {
  const change = { ModelName: "Picture", RecordId: id };
  expect(changeTitle({ ...change, RecordPrimaryDisplayValue: id })).toBe("Picture");
  expect(changeTitle({ ...change, RecordPrimaryDisplayValue: "Roof" })).toBe("Picture: Roof");
  const error = { "SysMobileLog.ModelName": "Picture", "SysMobileLog.RecordId": id };
  // The title comes from a text template, so the test looks only for the part that matters.
  expect(errorTitle({ ...error, SysMobileLog: id }, null)).not.toContain(id);
  expect(errorTitle({ ...error, SysMobileLog: "Roof" }, null)).toContain("Roof");
});

test("a refused deletion is told in words of the user's", () => {
  // The exception type alone decides here; the database's own sentence in Title must not get
  // through.
  const data = { exceptionType: "Quovane.ODataDeleteConstraintException" };
  expect(errorReason({ Title: "The DELETE statement conflicted with the REFERENCE constraint" }, data)).toBe(
    "You cannot delete the record because it is referenced by other records",
  );
});
