/** The server's time: of all stamps, of "today", and of what it tells clients. Tests move it. */
export class Clock {
  /** Milliseconds by which the server is ahead of the machine it runs on. */
  offset = 0;

  now(): number {
    return Date.now() + this.offset;
  }
}
