import { Base } from "#toolkit/classes/base";
import { published } from "#toolkit/classes/publish";
import type { Evented } from "#toolkit/events";

/** Waits until each of several objects has raised its event once. */
@published("Quovane.utils.EventHandler", { also: ["Quovane.EventHandler"] })
export class EventHandler extends Base {
  /** Those still awaited; one stands here for each event that it owes. */
  private awaited: Evented[] = [];
  private completion: ((this: unknown) => void) | null = null;
  private scope: unknown = null;
  private isStarted = false;

  addEvent(name: string, publisher: Evented): void {
    this.awaited.push(publisher);
    publisher.on(name, () => this.onEvent(publisher), null, { single: true });
  }

  private onEvent(publisher: Evented): void {
    this.awaited.splice(this.awaited.indexOf(publisher), 1);
    this.checkCompletion();
  }

  /** Calls back when all have answered, at once when they have. */
  handle(completion: (this: unknown) => void, scope?: unknown): void {
    this.completion = completion;
    this.scope = scope;
    this.isStarted = true;
    this.checkCompletion();
  }

  checkCompletion(): void {
    if (this.isStarted && this.awaited.length === 0) this.completion?.call(this.scope);
  }
}
