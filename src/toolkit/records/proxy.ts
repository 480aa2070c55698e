import { options } from "../classes/options";
import { published } from "../classes/publish";
import { createByType } from "../classes/registry";
import { Evented } from "../events";
import type { Operation } from "./operation";
import type { ModelClass } from "./record";

export type OperationCallback = (operation: Operation) => void;

/**
 * Does operations on one source of data. This one does nothing and never calls back: a class serves the actions that it
 * implements, and calls back or tells the operation that it was cancelled. Events: "beforerequest" and "afterrequest" (operation), "exception" (exception).
 */
@published("Quovane.Proxy.DataProxy")
export class DataProxy extends options(Evented, { model: null as ModelClass | null }) {
  read(_operation: Operation, _callback?: OperationCallback | null, _scope?: unknown): void {}

  create(_operation: Operation, _callback?: OperationCallback | null, _scope?: unknown): void {}

  update(_operation: Operation, _callback?: OperationCallback | null, _scope?: unknown): void {}

  /** Erases the records of an operation; without one it ends the proxy itself, as for every object. */
  override destroy(operation?: Operation, _callback?: OperationCallback | null, _scope?: unknown): void {
    if (!operation) super.destroy();
  }
}

/** Makes the proxy of a type name, for a model. */
export function createProxy(type: string, model: ModelClass | null): DataProxy {
  return createByType<DataProxy>(type, { model });
}
