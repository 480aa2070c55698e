import type { Device } from "../device";
import { fileError, isFileSystem, locate, type Place } from "./paths";

/** Parts a local address, "files/persistent/…" with or without what stands before it, into file system and path. */
export function partAddress(address: string): { type: string; path: string } {
  const [, type, path = "/"] = /^(?:[a-z]+:\/\/[^/]*\/(?:[^/]+\/)?)?files\/([^/]+)(\/.*)?$/.exec(address) ?? [];
  return isFileSystem(type) ? { type, path } : { type: "persistent", path: address };
}

/**
 * The file of an address that a browser asks for. The client writes stored paths into addresses as they are, so a "%" may
 * stand for itself: the decoded name counts first, then the name as it came.
 */
export function findFile(device: Device, address: string): Place {
  const { type, path } = partAddress(address);
  return firstFile(device, type, [decoded(path), path]);
}

/** The file of an address that the client hands over without a browser in between. */
export function findFileAsWritten(device: Device, address: string): Place {
  const { type, path } = partAddress(address);
  return firstFile(device, type, [path, decoded(path)]);
}

function firstFile(device: Device, type: string, paths: string[]): Place {
  for (const path of paths) {
    const place = locate(device, type, path);
    if (place.stats?.isFile()) return place;
  }
  throw fileError("not found");
}

/** Decodes what is encoded; a "%" that begins no character stays. */
export function decoded(path: string): string {
  return path.replace(/(?:%[\da-f]{2})+/gi, (bytes) => {
    try {
      return decodeURIComponent(bytes);
    } catch {
      return bytes;
    }
  });
}
