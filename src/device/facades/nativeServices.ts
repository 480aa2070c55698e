import type { Answers } from "#toolkit/answer";
import { published } from "#toolkit/classes/publish";
import { BasePlatformClass } from "./basePlatformClass";
import { groupFacade, staticFacade } from "./facade";

export interface RecoveryRequest {
  modelName: string;
  recordId: string;
  failure?: (exception: unknown) => void;
}

/** Brings a record back as the server has it. */
@published("Quovane.nativeApi.DataRecovery", { also: ["Quovane.DataRecovery"] })
export class DataRecovery extends staticFacade<{ restoreRecord(request: RecoveryRequest): Promise<unknown> }>({
  promises: ["restoreRecord"],
}) {}

interface Sharing {
  share(text: string): Promise<unknown>;
  /** The record goes to the share sheet as it is. */
  shareWithOptions(options: object): Promise<unknown>;
}

/** The device's share sheet. */
@published("Quovane.nativeApi.SocialSharing", { also: ["Quovane.SocialSharing"] })
export class SocialSharing extends staticFacade<Sharing>({ promises: ["share", "shareWithOptions"] }) {
  static override share(content: string | object): Promise<unknown> {
    return typeof content === "string" ? super.share(content) : this.shareWithOptions(content);
  }
}

/** What the native side does at the server for the signed-in user. */
export interface ServerServices {
  MainMenuService: { logout(config: Answers): void };
  FeatureService: { getFeatureState(code: string): Promise<unknown> };
  ApprovalService: {
    approve(schemaName: string, visaId: string): Promise<unknown>;
    reject(schemaName: string, visaId: string, comment: string): Promise<unknown>;
  };
}

@published("Quovane.nativeApi.Services", { also: ["Quovane.NativeServices"] })
export class NativeServices extends BasePlatformClass {
  declare static Manager: ServerServices | undefined;

  static MainMenuService = group("MainMenuService", { calls: ["logout"] });
  static FeatureService = group("FeatureService", { promises: ["getFeatureState"] });
  static ApprovalService = group("ApprovalService", { promises: ["approve", "reject"] });

  static logout(config: Answers): void {
    this.MainMenuService.logout(config);
  }
}

function group<K extends keyof ServerServices>(
  name: K,
  operations: { [style in "calls" | "promises"]?: (keyof ServerServices[K] & string)[] },
): ServerServices[K] {
  const className = `Quovane.nativeApi.Services.${name}`;
  return groupFacade<ServerServices[K]>(className, operations, () => NativeServices.Manager?.[name]);
}
