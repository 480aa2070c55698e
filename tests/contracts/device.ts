/*
 * Sets up a server and a client once for a whole contract and hands both to the groups of tests
 * through one shared object. That object is filled while the tests run, so the groups may read
 * client and server inside a test, but not while they register their tests.
 */
import { afterAll, beforeAll, describe } from "vitest";
import type { Client, Script, Variant } from "./client";
import { fileContract } from "./files";
import { contractServer } from "./server";
import { serviceContract } from "./services";
import { transferContract } from "./transfers";

/** Where a contract is tried. */
export interface Place {
  readonly isNative: boolean;
  client: Client;
  server: Awaited<ReturnType<typeof contractServer>>;
  /** Readies a script context: the services bound, the folders made, operations as promises. */
  prepare(): Promise<void>;
}

/** What every implementation of the device's services must do, wherever the client runs. */
export function deviceContract(name: string, variant: Variant, open: () => Promise<Client>): void {
  describe(name, () => {
    // The cast covers that client and server are still missing here. The variant has to be known
    // already, as the file tests use it on registration to decide whether one of them runs.
    const at = { isNative: variant === "native", prepare: () => prepare(at.client) } as Place;
    beforeAll(async () => {
      at.server = await contractServer();
      at.client = await open();
      await at.prepare();
    });
    afterAll(async () => {
      // If the setup failed halfway, whatever was not made is skipped.
      await at.client?.close();
      at.server?.close();
    });
    serviceContract(at);
    transferContract(at);
    fileContract(at);
  });
}

const prepare = (client: Client) =>
  client.run(async () => {
    // This function reaches the client as source text, so it can use globals and its argument, but
    // nothing from this module.
    const { Quovane } = globalThis as Script;
    Quovane.PlatformInitializer.initialize(Quovane.Platform.Name);
    await new Promise<void>((ready) => Quovane.core.ApplicationLauncherFn(ready));
    const call = (object: Script, operation: string, config: object = {}) =>
      new Promise((success, failure) => {
        // Exceptions are flattened to plain data, since objects with methods would not get across
        // to the test.
        const fail = (exception: Script) =>
          failure({
            message: exception.getMessage(),
            type: exception.constructor.name,
            code: exception.innerException?.code ?? exception.code ?? null,
            status: exception.response?.statusCode ?? null,
          });
        // Results come as a list, however many there are, which is why callers take the first with
        // [0] or by destructuring.
        object[operation]({ ...config, success: (...results: unknown[]) => success(results), failure: fail });
      });
    /** What an operation answers, or the exception that it fails with. */
    const outcome = (object: Script, operation: string, config: object) =>
      call(object, operation, config).then(
        () => "success",
        (failure) => failure,
      );
    // As globals they serve every later run in this context; after a reload prepare has to be
    // called again.
    Object.assign(globalThis, { call, outcome });
    await call(Quovane.ApplicationInfo, "initialize");
    await call(Quovane.AppDirectoryStructure, "createAppDirectoryStructure");
  });
