/*
 * Checks the styles and addresses that `images` builds, and how it brings an image of the server
 * to the device. Modes, features and the answers of `fileCache.get` come from spies, so a test
 * picks its branch without a server. The restoring after each test undoes the spies alone, not the
 * icon, the configuration or the server address that a test has set.
 */
import { afterEach, expect, test, vi } from "vitest";
import { featureUtils } from "#core/application/featureUtils";
import { platform } from "#core/platform/platform";
import { currentUserInfo } from "#core/user/currentUserInfo";
import { GUID_EMPTY } from "#core/values/guid";
import { applicationUtils } from "#data/application/applicationUtils";
import type { BaseModel } from "#data/models/baseModel";
import { define } from "#toolkit/classes/define";
import { root } from "#toolkit/classes/registry";
import type { KeyedCollection } from "#toolkit/collections/keyedCollection";
import { defineBusinessModels } from "../../../tests/businessModels";
import { fileCache } from "./fileCache";
import { images } from "./images";

const { Contact } = defineBusinessModels();
afterEach(() => vi.restoreAllMocks());

test("an address can't leave its place in a style", () => {
  const address = 'a b"\\\n);<b>.png?x=1&quot;';
  expect(images.formatUrlForBackgroundImage(address)).toBe('"a%20b%22%5C%0A);%3Cb%3E.png?x=1&quot;"');
  expect(images.formatUrlForBackgroundImage("a b.png?x&y", true)).toBe("&quot;a%20b.png?x&amp;y&quot;");
  // On WebKit the space stays as it is, but the signs that could end the quoted text still become
  // codes. A line feed has the code 10, hence %0A with its leading zero.
  vi.spyOn(platform, "isWebKit", "get").mockReturnValue(true);
  expect(images.formatUrlForBackgroundImage(address)).toBe('"a b%22%5C%0A);%3Cb%3E.png?x=1&quot;"');
  expect(images.getImageStyleByUrl('"a"')).toBe('background-image: url("a");');
});

test("a module has its own icon, that of all modules, or none", () => {
  (root.IconsConfiguration as KeyedCollection<string>).add("i1", "AAAA");
  const manifest: { DefaultModuleImageIdV2?: string } = {};
  const modules: Record<string, object> = {
    Contact: { IconV2: { ImageId: "i1" } },
    Deal: { IconV2: { ImageId: "i2" } },
  };
  define("Quovane.ApplicationConfig", { singleton: true, manifest, getModuleConfig: (name: string) => modules[name] });
  const icon = "background-image: url(data:image/png;base64,AAAA);";
  const styles = () => ["Contact", "Account", "Deal"].map((name) => images.getModuleImageStyle(name));
  // Account names no icon, and there is no default yet. Deal names i2, which the collection lacks;
  // the default set below doesn't help it, as that one serves only modules that name none.
  expect(styles()).toEqual([icon, "display: none;", "display: none;"]);
  manifest.DefaultModuleImageIdV2 = "i1";
  expect(styles()).toEqual([icon, icon, "display: none;"]);
});

test("a record's image is where its value says, or at the server's own address", () => {
  currentUserInfo.serverUrl = "https://crm.example.com/";
  const record = Contact.create({ Id: "c1", Photo: "files/photo.png" });
  expect([images.getImageUrl(null, "Photo"), images.getImageUrl(record, "Photo")]).toEqual([null, "files/photo.png"]);
  vi.spyOn(featureUtils, "useDataService").mockReturnValue(true);
  vi.spyOn(applicationUtils, "isOnlineMode").mockReturnValue(true);
  const isHybridMode = vi.spyOn(featureUtils, "isHybridMode").mockReturnValue(false);
  // Outside hybrid mode the column's value isn't looked at, so even a local path gives way to the
  // server's address. In hybrid mode, below, the local path wins.
  expect(images.getImageUrl(record, "Photo")).toBe("https://crm.example.com/img/entity/hash/Contact/Photo/c1");
  expect(images.getImageUrl(Contact.create({ Id: GUID_EMPTY }), "Photo")).toBeNull();
  isHybridMode.mockReturnValue(true);
  expect(images.getImageUrl(record, "Photo")).toBe("files/photo.png");
});

test("an image of the server comes to the device, and its record then knows it there", async () => {
  const owner = Contact.create({ Id: "c1", Photo: "https://crm.example.com/photo" }) as BaseModel;
  const record = Contact.create({ Id: "c2", Owner: owner });
  const get = vi.spyOn(fileCache, "get");
  const requireImage = () => images.requireFileSystemImage(record, "Owner.Photo");
  get.mockImplementationOnce(({ failure }) => failure?.(new Error("no connection")));
  expect(await requireImage()).toEqual({ isChanged: false });
  // The file is named by the identifier of the record that holds the image, here the owner's c1.
  // No `fromMemory` is passed, so `isAsync` comes out true.
  get.mockImplementationOnce(({ success, addIfNotExist }) => success?.(`/files/${addIfNotExist?.fileName}`));
  expect([await requireImage(), owner.get("Photo")]).toEqual([{ isChanged: true, isAsync: true }, "files/c1"]);
  // The column holds a local path by now, so the cache isn't asked again and the count stays at 2.
  // An owner with an empty identifier, below, doesn't reach it either.
  expect([await requireImage(), get.mock.calls.length]).toEqual([{ isChanged: false }, 2]);
  record.set("Owner", Contact.create({ Id: GUID_EMPTY }));
  expect([await requireImage(), get.mock.calls.length]).toEqual([{ isChanged: false }, 2]);
});
