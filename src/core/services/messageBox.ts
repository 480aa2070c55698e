import type { Exception } from "#core/failures/exception";
import { service } from "#toolkit/classes/service";

/** Shows messages that the user has to close. */
export interface MessageBoxService {
  /** With `htmlEncode` false the message is markup: only for texts of our own. */
  showMessage(message: string, callback?: null, hideCallback?: null, htmlEncode?: boolean): void;
  /** `ok` adds options to the button that closes the box, such as its handler. */
  showException(exception: Exception, callback?: (() => void) | null, ok?: object | null): void;
  /** Asks a question that is answered by yes or no. */
  showConfirmation(question: Question): void;
}

export interface Question {
  message: string;
  /** False: the message is markup, of our own. */
  htmlEncode?: boolean;
  yesText?: string;
  noText?: string;
  yesCallback?: () => void;
  noCallback?: () => void;
  /** Runs when the question has gone, answered or not. */
  hideCallback?: () => void;
}

declare module "#toolkit/classes/service" {
  interface Services {
    "Quovane.MessageBox": MessageBoxService;
  }
}

export const messageBoxService = service("Quovane.MessageBox", {
  showMessage: () => {},
  showException: () => {},
  showConfirmation: () => {},
});
