import { wasJustHandedOver } from "#core/addresses/handingOver";
import { type Answers, run } from "#toolkit/answer";
import { singleton } from "#toolkit/classes/publish";
import { objectFacade } from "./facade";

export interface Email extends Answers {
  to?: string | readonly string[] | null;
  subject?: string | null;
  /** A text, or its lines. */
  body?: string | readonly string[] | null;
  /** Addresses of files on the device. */
  attachments?: string | readonly string[] | null;
}

export type WrittenEmail = Omit<Email, "body"> & { body?: string | null };

/** Opens an e-mail for the user to complete and send; `callback` runs as soon as the device was asked to. */
class EmailManager extends objectFacade<{ sendEmail(email: WrittenEmail): void }>({ calls: ["sendEmail"] }) {
  formatBody(body: Email["body"]): string | null | undefined {
    return typeof body === "object" ? body?.join("\r\n") : body;
  }

  override sendEmail(email: Email): void {
    const { to, subject, attachments, callback, scope } = email;
    const body = this.formatBody(email.body);
    // Files of the same name may hold something else by now.
    const isRepeated = !attachments?.length && wasJustHandedOver(JSON.stringify([to, subject, body]));
    if (isRepeated) run(callback, scope, []);
    else super.sendEmail({ ...email, body });
  }
}

export const emailManager = singleton(EmailManager, "Quovane.EmailManager");
