/*
 * Drives the reader of the current models against a stubbed factory that fails once and then
 * succeeds, to show that a failure isn't kept.
 */
import { expect, test, vi } from "vitest";
import { Exception } from "#core/failures/exceptions";
import { currentUserInfo } from "#core/user/currentUserInfo";
import { readCurrentModels } from "./currentModels";
import { MetadataManagerFactory } from "./metadataFactory";
import { MetadataManager } from "./metadataManager";

test("the models of a revision are read once, and again only if that has failed", async () => {
  expect(await readCurrentModels()).toEqual(new Map());
  // Zero is falsy, yet counts as a revision: the reads below do reach the factory.
  currentUserInfo.applicationRevision = 0;
  const metadata = new Map();
  const read = vi
    .spyOn(MetadataManagerFactory, "createFromRevision")
    .mockImplementationOnce(({ failure }) => failure?.(Exception.create({ message: "Unreadable" })))
    .mockImplementation(({ success }) => success?.(MetadataManager.create({ metadata })));
  await expect(readCurrentModels()).rejects.toMatchObject({ message: "Unreadable" });
  expect(await Promise.all([readCurrentModels(), readCurrentModels()])).toEqual([metadata, metadata]);
  // One call failed and one served both parallel reads, hence two for three reads.
  expect(read).toHaveBeenCalledTimes(2);
});
