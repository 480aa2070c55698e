import { service } from "#toolkit/classes/service";

/** Covers the screen while something is under way. */
export interface BusyMaskService {
  show(config?: { message?: string }): void;
  /** Without the delay that spares the user a glimpse of it. */
  showImmediately(config?: { message?: string }): void;
  /** Takes back one `show`, or all of them with `force`. */
  hide(config?: { force?: boolean }): void;
  /** Takes all of them back, whatever scripts have made of `hide`. */
  uncover(): void;
  /** Puts a button on the mask while that is up, or until what this answers is called. */
  offer(caption: string, work: () => void): () => void;
  setMessage(message: string): void;
  isMasked(): boolean;
}

declare module "#toolkit/classes/service" {
  interface Services {
    "Quovane.Mask": BusyMaskService;
  }
}

export const busyMaskService = service("Quovane.Mask", {
  show: () => {},
  showImmediately: () => {},
  hide: () => {},
  uncover: () => {},
  offer: () => () => {},
  setMessage: () => {},
  isMasked: () => false,
});
