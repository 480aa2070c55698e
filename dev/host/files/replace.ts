import { randomUUID } from "node:crypto";
import { existsSync, lstatSync, mkdirSync, readdirSync, renameSync, rmSync } from "node:fs";
import { join } from "node:path";
import type { Readable } from "node:stream";
import { pipeline } from "node:stream/promises";
import { isRunning } from "../../../scripts/running.js";
import type { Device } from "../device";
import { releaseDatabase } from "../services/database";
import { writeTo } from "./streams";

/** Where files lie until they are complete. Each has the number of its host's process in its name. */
const incoming = (device: Device) => join(device.folder, "incoming");

/** Removes what hosts have left that run no more; another one may use the same devices. */
export function removeRemains(device: Device): void {
  const folder = incoming(device);
  for (const name of existsSync(folder) ? readdirSync(folder) : []) {
    if (!isRunning(name.split("-")[0])) rmSync(join(folder, name), { recursive: true, force: true });
  }
}

/** Moves a file or folder to a place, over what lies there. */
export function takePlace(device: Device, source: string, file: string): void {
  releaseDatabase(device, source);
  releaseDatabase(device, file);
  const isFolder = lstatSync(file, { throwIfNoEntry: false })?.isDirectory();
  const earlier = isFolder ? newPart(device) : undefined;
  if (earlier) renameSync(file, earlier);
  renameSync(source, file);
  if (earlier) rmSync(earlier, { recursive: true });
}

/**
 * Puts new content in a place: it is written beside the device's files and moved when it is complete, so that a failure
 * leaves what was there whole and no part of the new.
 */
export async function replace(device: Device, file: string, write: (part: string) => Promise<unknown>): Promise<void> {
  const part = newPart(device);
  try {
    await write(part);
    takePlace(device, part, file);
  } finally {
    rmSync(part, { recursive: true, force: true });
  }
}

export const streamInto = (device: Device, content: Readable, file: string) =>
  replace(device, file, (part) => pipeline(content, writeTo(part)));

function newPart(device: Device): string {
  mkdirSync(incoming(device), { recursive: true });
  return join(incoming(device), `${process.pid}-${randomUUID()}`);
}
