import { environment } from "./environment";

/** A one-shot timer around a function: starting it again replaces the pending run. */
export class Delay {
  private timer: unknown = null;

  constructor(private readonly work: () => void) {}

  get isPending(): boolean {
    return this.timer !== null;
  }

  start(milliseconds: number): void {
    this.cancel();
    this.timer = environment.setTimeout(() => {
      this.timer = null;
      this.work();
    }, milliseconds);
  }

  cancel(): void {
    if (this.timer !== null) environment.clearTimeout(this.timer);
    this.timer = null;
  }
}
