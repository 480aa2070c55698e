import { callByPhone } from "#core/addresses/leaving";
import { platform } from "#core/platform/platform";
import { application } from "#core/startup/application";
import { NativeSystemFeature } from "#core/vocabulary/enums";
import { published } from "#toolkit/classes/publish";
import { Evented } from "#toolkit/events";
import { ApplicationInfo } from "./applicationInfo";

/** One telephone call: raises "callstarted" and, when the user is back in the application, "callfinished". */
@published("Quovane.TelephonyManager")
export class TelephonyManager extends Evented {
  call(number: string): void {
    if (!ApplicationInfo.getIsSystemFeatureEnabled(NativeSystemFeature.Telephony)) return;
    application.on(platform.isAndroid ? "resume" : "pause", this.onAppChangeState, this, { single: true });
    callByPhone(number);
    this.fire("callstarted", this);
  }

  onAppChangeState(): void {
    this.fire("callfinished", this);
  }
}
