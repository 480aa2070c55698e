/*
 * Checks what survives a trip through the serializers: objects with nested parts and dates,
 * copies, exceptions, and the exact text of a select request. The exception tests send the record
 * through real JSON, so that nothing but plain data can reach the other side. Their texts are
 * applied globally, and the first of these tests replaces one of them on the way.
 */
import { describe, expect, test } from "vitest";
import { createException, type Exception } from "#core/failures/exceptions";
import { applyTexts } from "#core/texts/texts";
import { Base } from "#toolkit/classes/base";
import { mix } from "#toolkit/classes/mixin";
import { options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import { KeyedCollection } from "#toolkit/collections/keyedCollection";
import { Cloneable } from "./cloneable";
import { Serializable } from "./serializable";
import { serializer } from "./serializer";
import { EntitySchemaQuerySerializer, ExceptionSerializer } from "./serializers";

/**
 * Needs a registered name because restoring finds the class through the registry. The first name
 * is the one written as className.
 */
@published("Test.core.Part", { also: ["Test.Part"] })
class Part extends options(mix(Base, Cloneable, Serializable), {
  name: "",
  parts: [] as unknown[],
  at: null as Date | null,
}) {}

describe("objects", () => {
  test("come back from their text as what they were, at any depth", () => {
    // The last three digits are milliseconds: the date is written as 2009-02-13T23:31:30.123Z and
    // must come back with them.
    const at = new Date(1234567890123);
    const part = Part.create({ name: "a", parts: [Part.create({ name: "b", at }), { n: 1 }] });
    const text = part.serialize();
    expect(JSON.parse(text).className).toBe("Test.core.Part");
    // The text is wrapped in an array to show that an object is also restored when it isn't the
    // outermost value.
    const [restored] = serializer.deserialize(`[${text}]`) as [Part];
    expect(restored).toBeInstanceOf(Part);
    expect(restored.parts).toEqual([expect.any(Part), { n: 1 }]);
    expect((restored.parts[0] as Part).at).toEqual(at);
    // Asking twice must give the same result, so describing an object may not change it.
    expect(part.getSerializableObject()).toEqual(part.getSerializableObject());
  });

  test("have a plain form without any class names", () => {
    // The nested part matters here: the flag has to reach it as well.
    const part = Part.create({ parts: [Part.create()] });
    expect(JSON.stringify(serializer.getSerializableProperty(part, true))).not.toContain("className");
  });

  test.each([
    ["true", true],
    ["null", null],
    ['{"a":"2024-01-02T03:04:05Z","b":"2024-01-02"}', { a: new Date("2024-01-02T03:04:05Z"), b: "2024-01-02" }],
  ])("the text %s is restored", (text, value) => {
    expect(serializer.deserialize(text)).toEqual(value);
  });

  test("what can't be restored is an error", () => {
    // The first text isn't JSON. The second is, but "constructor" is a name that plain objects
    // inherit, so a careless lookup would find something where no class is registered.
    for (const text of ["{", '{"className":"constructor"}']) expect(() => serializer.deserialize(text)).toThrow();
  });

  test("a copy has the class and the values, which it shares", () => {
    const part = Part.create({ name: "a", parts: [1] });
    const copy = part.clone();
    // The last check compares identity: adding to the parts of the copy would change the original
    // too.
    expect([copy instanceof Part, copy !== part, copy.name, copy.parts === part.parts]).toEqual([
      true,
      true,
      "a",
      true,
    ]);
  });
});

describe("exceptions carried to another context", () => {
  applyTexts({ "Sys.PluginException.Execution": "{0} of {1}", "Sys.Exception.SyncException": "Synchronizing failed" });
  const carry = (exception: Exception) =>
    ExceptionSerializer.deserialize(JSON.parse(JSON.stringify(ExceptionSerializer.serialize(exception)))) as any;

  test("show the text that was shown there", () => {
    const innerException = createException("Quovane.PluginException", { method: "m", className: "P", message: "no" });
    const carried = carry(createException("Quovane.SyncException", { type: 0, innerException, stackTrace: ["a"] }));
    // Changed after the exception was carried, so the message below has to come from the carried
    // values and not from a new lookup.
    applyTexts({ "Sys.Exception.SyncException": "Other" });
    expect([carried.getMessage(), carried.type, carried.stackTrace, carried.data]).toEqual([
      "Synchronizing failed",
      0,
      ["a"],
      null,
    ]);
    // The method and className fill {0} and {1}, giving "m of P", and the message follows. This
    // works only if the inner exception got its own class back, despite having a className value
    // of "P".
    expect(carried.innerException.getMessage()).toBe("m of P: no");
  });

  test("lose data that hold themselves", () => {
    const data: Record<string, unknown> = {};
    data.self = data;
    // Only the value that has no JSON form is lost; the exception itself still arrives.
    expect(carry(createException("Quovane.Exception", { message: "m", data })).data).toBeNull();
    expect([ExceptionSerializer.serialize(null), ExceptionSerializer.deserialize(null)]).toEqual([null, null]);
  });
});

test("the body of a select request keeps the order of the columns", () => {
  const columns = KeyedCollection.create();
  // The dot in the second path must stay part of a single key and not open a nested level.
  for (const path of ["Name", "Account.Name"]) columns.add(path, { caption: path });
  const query = {
    columns,
    isDistinct: false,
    isHierarchical: false,
    requestAllColumns: true,
    rowCount: -1,
    serverESQCacheParameters: { cacheLevel: 0 },
    modelName: "Contact",
    operationType: 0,
  };
  // Compared as text because toEqual would ignore the order of the keys.
  expect(JSON.stringify(EntitySchemaQuerySerializer.serialize(query))).toBe(
    '{"columns":{"items":{"Name":{"caption":"Name"},"Account.Name":{"caption":"Account.Name"}}},"isDistinct":false,' +
      '"filters":null,"isHierarchical":false,"allColumns":true,"rowCount":-1,"serverESQCacheParameters":{"cacheLevel":0},' +
      '"rootSchemaName":"Contact","operationType":0}',
  );
});
