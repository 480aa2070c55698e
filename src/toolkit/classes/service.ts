import { find } from "./registry";

/**
 * A service that a room further up publishes later. The calling room owns the interface and says what happens while the
 * service isn't there:
 *
 *     export const errorBox = service<ErrorBox>("Quovane.MessageBox", { showException: () => {} });
 *     errorBox().showException(exception);
 */
export function service<T extends object>(name: string, whileMissing: T): () => T {
  return () => find<T>(name) ?? whileMissing;
}
