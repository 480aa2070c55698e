import { currentUserInfo } from "#core/user/currentUserInfo";
import { constants } from "#core/vocabulary/constants";
import { replaceable } from "#toolkit/classes/replaceable";

export interface WorkspaceInfo {
  number: string;
  name?: string;
}

const latin = /^[\w:./#%-]{2,256}\b[\w:./#%-]*$/;
const cyrillic = /^[\u0410-\u044fЁё\d:._/#%-]{2,}$/;
const fourGroups = /^\d{1,4}\.\d{1,4}\.\d{1,4}\.\d{1,4}/;

export const {
  encodeServiceUrl,
  getWorkspaceData,
  getDefaultWorkspaceData,
  getWorkspaceInfo,
  evaluateServerUrl,
  isValidWebUrl,
  isWebUrl,
  isLocalUrl,
  combinePath,
} = replaceable("Quovane.util", {
  /** The full address of a service. The server's address ends in "/", so the parts join as they are. */
  encodeServiceUrl(servicePath: string, notIncludeWorkspaceInUrl?: boolean, serverUrl?: string): string {
    const workspace = notIncludeWorkspaceInUrl ? "" : getWorkspaceInfo()?.number;
    return (serverUrl || currentUserInfo.serverUrl) + (workspace ? `${workspace}/` : "") + servicePath;
  },

  getWorkspaceData(workspaceId: unknown, workspaceName: unknown): string {
    return `${workspaceId};${workspaceName}`;
  },

  getDefaultWorkspaceData(): string {
    return getWorkspaceData(constants.DefaultWorkspaceId, constants.DefaultWorkspaceName);
  },

  /** The workspace of the current user; none while it isn't known. */
  getWorkspaceInfo(): WorkspaceInfo | null {
    if (!currentUserInfo.workspaceId) return null;
    const [number = "", name] = String(currentUserInfo.workspaceId).split(";");
    return name === undefined ? { number } : { number, name };
  },

  /** Turns what the user typed into a server's address: with a scheme, the host in lower case, and "/" at the end. */
  evaluateServerUrl(url: string): string {
    const address = /^https?:\/\//i.test(url) ? url : `https://${url}`;
    const ended = address.endsWith("/") ? address : `${address}/`;
    return ended.replace(/^https?:\/\/[^/?#]+/i, (start) => start.toLowerCase());
  },

  /** Whether a server's address, as `evaluateServerUrl` gives it, can be one. */
  isValidWebUrl(url: string): boolean {
    const rest = url.replace(/^https?:\/\//, "");
    if (!latin.test(rest) && !cyrillic.test(rest)) return false;
    const groups = fourGroups.exec(rest)?.[0].split(".") ?? [];
    return groups.every((group) => Number(group) <= 255 && String(Number(group)) === group);
  },

  isWebUrl(url: string): boolean {
    return /^http/i.test(url);
  },

  /** Whether an address names a file of the device rather than of the server. */
  isLocalUrl(url: string): boolean {
    return /^(?:file|content|ms-appdata|assets-library|\/?var\/mobile)/.test(url);
  },

  combinePath(...parts: string[]): string {
    return parts.join(constants.DirectorySeparator);
  },
});
