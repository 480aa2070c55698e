/** What is known of a request that may be sent several times: whether the server did it without our hearing of it. */
export class Delivery {
  private isUnanswered = false;

  /** `isRepeated`: an earlier sending had no answer. */
  constructor(public isRepeated = false) {}

  /** The request goes on its way, maybe once more. */
  send(): void {
    this.isRepeated ||= this.isUnanswered;
    this.isUnanswered = true;
  }

  /** The server says that it did or didn't do it. */
  answer(): void {
    this.isUnanswered = false;
  }

  get mayHaveArrived(): boolean {
    return this.isRepeated || this.isUnanswered;
  }
}
