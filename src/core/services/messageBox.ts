import type { Exception } from "#core/failures/exception";
import { service } from "#toolkit/classes/service";

/**
 * Shows messages that the user has to close. A later one takes the place of the one before, whose buttons go with it: what
 * has to follow a message is its `hideCallback`.
 */
export interface MessageBoxService {
  /** With `htmlEncode` false the message is markup: only for texts of our own. */
  showMessage(message: string, callback?: null, hideCallback?: null, htmlEncode?: boolean): void;
  /** `ok` adds options to the button that closes the box, such as its handler; `wayOut` is one button more. */
  showException(
    exception: Exception,
    callback?: (() => void) | null,
    ok?: object | null,
    hideCallback?: (() => void) | null,
    htmlEncode?: boolean,
    wayOut?: WayOut | null,
  ): void;
  /** Asks a question that is answered by yes or no. */
  showConfirmation(question: Question): void;
}

/** Closes the box and does something about what it tells. */
export interface WayOut {
  text: string;
  work: () => void;
}

export interface Question {
  message: string;
  /** False: the message is markup, of our own. */
  htmlEncode?: boolean;
  yesText?: string;
  noText?: string;
  /** Whether a yes takes something away for good: its button warns. */
  isLoss?: boolean;
  yesCallback?: () => void;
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

/** Asks a question and tells whether the answer was yes, once, also where the question goes without any. */
export function askUser(question: Omit<Question, `${string}Callback`>, answer: (isAgreed: boolean) => void): void {
  let isAgreed = false;
  const yesCallback = () => {
    isAgreed = true;
  };
  messageBoxService().showConfirmation({ ...question, yesCallback, hideCallback: () => answer(isAgreed) });
}
