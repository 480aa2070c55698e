/*
 * Runs one FieldMarks through two runs against a fake field that logs each verdict, true or the
 * message, so their order can be compared as one list.
 */
import { expect, test } from "vitest";
import type { RecordField } from "#controls/record/fields";
import { FieldMarks } from "./fieldMarks";

test("a field stays marked while any rule of a run refuses it, and each run begins anew", () => {
  const shown: unknown[] = [];
  const field = {
    getIsValid: () => shown.at(-1) === true,
    setIsValid: (isValid: boolean, message?: string) => shown.push(isValid || message),
  } as unknown as RecordField;
  const marks = new FieldMarks();
  const judge = (run: string, rule: string, message?: string) =>
    marks.mark(field, { value: !message, ...(message && { message }) }, run, rule);
  judge("first", "required", "Missing");
  judge("first", "format", "No address");
  // Only "format" is withdrawn; "required" still refuses, so "Missing" comes back instead of true.
  judge("first", "format");
  judge("first", "required");
  judge("first", "format", "No address");
  // A new run drops the "No address" left from the first.
  judge("second", "required");
  judge("second", "format", "No address");
  marks.clear([field]);
  expect(shown).toEqual(["Missing", "No address", "Missing", true, "No address", true, "No address", true]);
});
