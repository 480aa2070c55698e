/** What page and host tell each other, as JSON. */
export type ToHost = { id: number; service: string; action: string; args: unknown[] };

export type ToPage =
  /** An answer; with `more` set, further answers to the same call follow. */
  | { id: number; value?: unknown; more?: boolean }
  | { id: number; failure: unknown }
  /** An event of the device, raised on the document. */
  | { event: string }
  /** A call of an operation of the service's global object. */
  | { slot: string; service: string; values: unknown[] }
  | { reload: true };
