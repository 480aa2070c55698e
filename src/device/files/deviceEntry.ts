import { environment } from "#toolkit/environment";
import { callHost } from "../plugins/bridge";
import type { FileSystemType } from "./vocabulary";

/** How the host names an entry. */
interface EntryRecord {
  readonly type: FileSystemType;
  /** From the root of its file system, beginning with "/". */
  readonly path: string;
  readonly isFile: boolean;
}

export interface LookupOptions {
  /** Makes the entry when it is missing; one call makes one level. */
  readonly create?: boolean;
  /** With `create`: fails when the entry is there already. */
  readonly exclusive?: boolean;
}

const ask = (action: string, ...args: unknown[]) => callHost<EntryRecord>("QVFileSystem", action, args);

/** A file or folder of the device. Names and places go over the bridge, content as a stream to the entry's address. */
export class DeviceEntry {
  readonly isFile: boolean;
  readonly isDirectory: boolean;
  readonly fullPath: string;
  readonly name: string;
  readonly fileSystemType: FileSystemType;

  constructor({ type, path, isFile }: EntryRecord) {
    this.fileSystemType = type;
    this.fullPath = path;
    this.name = path.slice(path.lastIndexOf("/") + 1);
    this.isFile = isFile;
    this.isDirectory = !isFile;
  }

  static async lookup(type: FileSystemType, kind: string, path: string, options: LookupOptions): Promise<DeviceEntry> {
    return new DeviceEntry(await ask("lookup", type, path, kind, options));
  }

  /** The entry that a local address names. */
  static async resolve(address: string): Promise<DeviceEntry> {
    return new DeviceEntry(await ask("resolve", address));
  }

  /** The local address, relative to the page: the path as it is, so that it can be cut off and put back on. */
  toURL(): string {
    return `files/${this.fileSystemType}${this.fullPath}`;
  }

  async remove(): Promise<void> {
    await ask("remove", this.fileSystemType, this.fullPath);
  }

  /** Removes a folder with all that is in it. */
  async removeRecursively(): Promise<void> {
    await ask("removeRecursively", this.fileSystemType, this.fullPath);
  }

  moveTo(folder: DeviceEntry, name: string): Promise<DeviceEntry> {
    return this.place("move", folder, name);
  }

  copyTo(folder: DeviceEntry, name: string): Promise<DeviceEntry> {
    return this.place("copy", folder, name);
  }

  private async place(action: string, folder: DeviceEntry, name: string): Promise<DeviceEntry> {
    const { fileSystemType, fullPath } = folder;
    return new DeviceEntry(await ask(action, this.fileSystemType, this.fullPath, fileSystemType, fullPath, name));
  }

  /** All entries of a folder, however many there are. */
  async getEntries(): Promise<DeviceEntry[]> {
    const records = await callHost<EntryRecord[]>("QVFileSystem", "list", [this.fileSystemType, this.fullPath]);
    return records.map((record) => new DeviceEntry(record));
  }

  getMetadata(): Promise<{ size: number; modificationTime: number }> {
    return callHost("QVFileSystem", "getMetadata", [this.fileSystemType, this.fullPath]);
  }

  async setMetadata(metadata: Record<string, unknown>): Promise<void> {
    await ask("setMetadata", this.fileSystemType, this.fullPath, metadata);
  }

  /** The content as it comes. */
  read(): Promise<Response> {
    return this.transfer("");
  }

  /** Puts data in place of the content, or behind it. */
  async write(data: BodyInit, isAppended = false): Promise<void> {
    await this.transfer(isAppended ? "?append" : "", { method: "PUT", body: data });
  }

  private async transfer(query: string, request?: RequestInit): Promise<Response> {
    const path = this.fullPath.split("/").map(encodeURIComponent).join("/");
    const address = new URL(`files/${this.fileSystemType}${path}${query}`, environment.address);
    const response = await environment.fetch(address.href, request);
    if (!response.ok) throw await response.json().catch(() => ({ code: response.status === 404 ? 1 : 4 }));
    return response;
  }
}
