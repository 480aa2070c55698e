import type { Answers } from "#toolkit/answer";
import { published } from "#toolkit/classes/publish";
import { staticFacade } from "./facade";

export interface CertificateFile extends Answers {
  /** The full path of a file in the application's folders. */
  filePath: string;
  password: string;
}

export interface CertificateManager {
  install(config: CertificateFile): void;
  remove(config: CertificateFile): void;
  /** The path is empty when no certificate is installed. */
  getInstalledCertificatePath(config: Answers<[string]>): void;
}

/** The certificate with which the device presents itself to the server. */
@published("Quovane.nativeApi.ClientCertificateManager", { also: ["Quovane.ClientCertificateManager"] })
export class ClientCertificateManager extends staticFacade<CertificateManager>({
  calls: ["install", "remove", "getInstalledCertificatePath"],
}) {}
