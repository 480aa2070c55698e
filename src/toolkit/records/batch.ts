import { options } from "../classes/options";
import { published } from "../classes/publish";
import { Evented } from "../events";
import type { Operation } from "./operation";
import type { DataProxy } from "./proxy";

/** Has a proxy do one operation. Events: "complete" (batch, operation), or "exception" (batch, operation). */
@published("Quovane.Batch")
export class Batch extends options(Evented, { proxy: null as DataProxy | null, operation: null as Operation | null }) {
  start(): void {
    const { proxy, operation } = this;
    if (!proxy || !operation) return;
    proxy[operation.action](operation, () => {
      this.fire(operation.successful ? "complete" : "exception", this, operation);
    });
  }
}
