import { Cancellable } from "#core/operations/cancellable";
import { run } from "#toolkit/answer";
import { Base } from "#toolkit/classes/base";
import { mix } from "#toolkit/classes/mixin";
import type { DataOperationConfig } from "./dataOperation";
import type { DeviceRead } from "./deviceOrServer";

/** A look at what the device keeps, before a read. Whoever cancels the read meanwhile ends both. */
class FirstLook extends mix(Base, Cancellable) {
  private request: DataOperationConfig = {};

  override getCancellationId() {
    return this.request.cancellationId;
  }

  override getAsyncQueueId() {
    return this.request.asyncQueueId;
  }

  override isCancellable() {
    return this.request.isCancelable;
  }

  wait(
    look: Promise<DeviceRead | null>,
    request: DataOperationConfig,
    read: (device: DeviceRead | null) => void,
  ): void {
    this.request = request;
    const cancelled = () => run(request.cancelled, request.scope, []);
    const operation = this.startCancellableOperation({
      started: () => {
        const finish = (finished: () => void) =>
          this.finishCancellableOperation({ finished, cancelled, ...(operation && { operation }) });
        look.then(
          (found) => finish(() => read(found)),
          () => finish(cancelled),
        );
      },
      notStarted: cancelled,
    });
  }
}

/** Reads as soon as it is known where: within the call, unless somebody has to look first. */
export function readFrom(
  device: DeviceRead | null | Promise<DeviceRead | null>,
  request: DataOperationConfig,
  read: (device: DeviceRead | null) => void,
): void {
  if (device instanceof Promise) FirstLook.create().wait(device, request, read);
  else read(device);
}
