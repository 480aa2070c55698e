/*
 * Checks whom `fileLoader` hands a transfer to: the provider in the config, else the one that was
 * set, else the OData one.
 */
import { expect, test } from "vitest";
import { define } from "#toolkit/classes/define";
import { find } from "#toolkit/classes/registry";
import { fileLoader } from "./fileLoader";
import type { FileLoadProviderClass } from "./fileLoadProvider";
import { ODataFileLoadProvider } from "./odataFileLoadProvider";

test("scripts bring providers of their own, for one transfer or for all", () => {
  const asked: string[] = [];
  const provide = (name: string) => {
    define(`Test.${name}`, { extend: "Quovane.BaseFileLoadProvider", upload: () => void asked.push(name) });
    return find<FileLoadProviderClass>(`Test.${name}`) as FileLoadProviderClass;
  };
  const [One, Other] = [provide("One"), provide("Other")];
  fileLoader.setProvider(One);
  fileLoader.upload({ provider: Other });
  fileLoader.upload({});
  expect(asked).toEqual(["Other", "One"]);
  // A string is no provider, so it clears One. `getProvider` then puts the OData provider into the
  // field, which is why the field is read second.
  fileLoader.setProvider("none");
  expect([fileLoader.getProvider(), fileLoader.provider]).toEqual([ODataFileLoadProvider, ODataFileLoadProvider]);
});
