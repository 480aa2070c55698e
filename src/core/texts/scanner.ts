/** Walks through a text token by token; white space between tokens counts for nothing. */
export class Scanner {
  private position = 0;

  constructor(private readonly text: string) {}

  /** Takes what the sticky pattern matches here, or nothing. */
  take(pattern: RegExp): string | undefined;
  take<T>(pattern: RegExp, convert: (token: string) => T): T | undefined;
  take<T>(pattern: RegExp, convert?: (token: string) => T): string | T | undefined {
    this.skipSpace();
    pattern.lastIndex = this.position;
    const token = pattern.exec(this.text)?.[0];
    if (token === undefined) return undefined;
    this.position += token.length;
    return convert ? convert(token) : token;
  }

  /** Passes over a token; answers whether it stood here. */
  skip(token: string): boolean {
    this.skipSpace();
    if (!this.text.startsWith(token, this.position)) return false;
    this.position += token.length;
    return true;
  }

  expect(token: string): void {
    if (!this.skip(token)) this.fail(`"${token}"`);
  }

  expectEnd(): void {
    this.skipSpace();
    if (this.position < this.text.length) this.fail("the end");
  }

  fail(expected: string): never {
    throw new SyntaxError(`Expected ${expected} at character ${this.position + 1}`);
  }

  private skipSpace(): void {
    while (this.position < this.text.length && " \t\r\n".includes(this.text.charAt(this.position))) this.position++;
  }
}
