/** What is known of a request that may be sent several times: whether the server did it without our hearing of it. */
export class Delivery {
  private isUnanswered = false;
  private wasUnanswered = false;

  /** `isLater`: an earlier request for the same had no answer. */
  constructor(private readonly isLater = false) {}

  /** The request goes on its way, maybe once more. */
  send(): void {
    this.wasUnanswered ||= this.isUnanswered;
    this.isUnanswered = true;
  }

  /** The server says that it did or didn't do it. */
  answer(): void {
    this.isUnanswered = false;
  }

  /** What came as an answer doesn't say it. */
  miss(): void {
    this.isUnanswered = true;
  }

  get isAnswered(): boolean {
    return !this.isUnanswered;
  }

  /** The server has what it was sent, though we didn't hear of it. */
  arrive(): void {
    this.wasUnanswered = true;
  }

  get mayHaveArrived(): boolean {
    return this.wasUnanswered || this.isUnanswered;
  }

  /** Whether the server may have been asked for the same before the latest sending. */
  get isRepeated(): boolean {
    return this.isLater || this.wasUnanswered;
  }
}
