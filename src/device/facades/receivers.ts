import { logger } from "#core/log/logger";
import { application } from "#core/startup/application";
import { Base } from "#toolkit/classes/base";
import { abstractCall } from "#toolkit/classes/define";
import { published } from "#toolkit/classes/publish";
import { createByName } from "#toolkit/classes/registry";

// The server's configuration defines what a notification or a link does, in classes of its own.

type Data = Readonly<Record<string, unknown>>;

/** Base of what gets the notifications that the user has opened. */
@published("Quovane.nativeApi.BasePushNotificationReceiver", { also: ["Quovane.BasePushNotificationReceiver"] })
export class BasePushNotificationReceiver extends Base {
  onTap(_data: Data): void {}
}

/** Base of what gets the links that lead into the application. */
@published("Quovane.nativeApi.BaseDynamicLinkReceiver", { also: ["Quovane.BaseDynamicLinkReceiver"] })
export class BaseDynamicLinkReceiver extends Base {
  openLink(_data: Data): void {
    abstractCall(this, "openLink");
  }
}

/** A receiver that can't be made is missing, and the application starts all the same. */
export function makeReceiver<T extends Base>(className: unknown): T | null {
  if (typeof className !== "string") return null;
  try {
    return createByName<T>(className);
  } catch (error) {
    logger.error(error);
    return null;
  }
}

/** What has called the user into the application. */
export interface Summons {
  readonly kind: "notification" | "link";
  readonly data: Data;
}

/**
 * Has a receiver do its work, unless the application lets that wait. Data that it can't make sense of come from outside, and
 * are no fault after which the application would have to start anew.
 */
export function summon(summons: Summons, receive: (data: Data) => void): void {
  if (!application.fire("summoned", summons)) return;
  try {
    receive(summons.data);
  } catch (error) {
    logger.error(error);
  }
}
