import { Base } from "#toolkit/classes/base";
import { published } from "#toolkit/classes/publish";

/** A place that was shown, or a popup over it. */
export interface State {
  readonly name: string;
  /** Given to every handler of this state. */
  readonly args: readonly unknown[];
  /** The object whose handlers run. */
  readonly scope: object;
  /** A transient state: it goes as soon as another comes over it, and going back from it reloads nothing. */
  readonly ignoreBack: boolean;
}

/** The states on the way to the present one, newest last. */
@published("Quovane.HistoryState")
export class HistoryState extends Base {
  private states: State[] = [];

  clear(): void {
    this.states = [];
  }

  hasStates(): boolean {
    return this.states.length > 0;
  }

  getLength(): number {
    return this.states.length;
  }

  popState(): State | undefined {
    return this.states.pop();
  }

  pushState(state: State): void {
    this.states.push(state);
  }

  /** Takes an object off the way, wherever it stands there. */
  removeStatesOf(scope: object): void {
    this.states = this.states.filter((state) => state.scope !== scope);
  }

  /** The way as it is now, for `restore`. */
  copy(): readonly State[] {
    return [...this.states];
  }

  restore(states: readonly State[]): void {
    this.states = [...states];
  }

  /** The state so many places below the top. */
  getState(offsetIndex: number): State | undefined {
    return this.states[this.states.length - 1 - offsetIndex];
  }

  getCurrentState(): State | undefined {
    return this.getState(0);
  }
}
