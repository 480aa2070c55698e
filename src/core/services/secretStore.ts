import { service } from "#toolkit/classes/service";

/** The two passwords of the installation, by the columns that stand for them in the settings row. */
export type SecretName = "Password" | "ClientCertificatePassword";

/** The device's protected storage, the only place where passwords outlive the script context. */
export interface SecretStoreService {
  /** Keeps a password; an empty one erases its entry. */
  write(name: SecretName, value: string | null): void;
}

declare module "#toolkit/classes/service" {
  interface Services {
    "Quovane.core.SecretStore": SecretStoreService;
  }
}

export const secretStoreService = service("Quovane.core.SecretStore", { write: () => {} });
