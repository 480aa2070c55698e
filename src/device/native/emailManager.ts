import { application } from "#core/startup/application";
import type { WrittenEmail } from "#device/facades/emailManager";
import { plugin } from "#device/plugins/bridge";
import { run } from "#toolkit/answer";
import { define } from "#toolkit/classes/define";

function listOf<T>(given: T | readonly T[]): readonly T[] {
  return Array.isArray(given) ? given : [given as T];
}

define("Quovane.HybridEmailManager", {
  singleton: true,
  /** The composer covers the application a moment, which is no pause. Nobody hears what becomes of the e-mail. */
  sendEmail({ to, subject, body, attachments, callback, scope }: WrittenEmail): void {
    application.suspendNextPauseEvent();
    const files = attachments ? listOf(attachments) : undefined;
    plugin("QVEmailComposer").showEmailComposer?.(subject, body, listOf(to ?? []), [], [], undefined, files);
    run(callback, scope, []);
  },
});
