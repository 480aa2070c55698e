import type { Cookies } from "../../dev/host/cookies";
import type { Answer, Incoming } from "../../dev/server/frame";
import { BusinessServer } from "../../dev/server/server";
import type { StartedServer } from "../../dev/server/servers";
import type { Turns } from "./turns";
import type { PageName } from "./world";

/**
 * What can happen to a request. All but "lost", "broken" and "empty" are written before the answer goes astray. The last two are
 * answered with success and without a word, but for files, which may be empty.
 */
export const troubles = ["lost", "unheard", "twice", "late", "torn", "broken", "empty", "emptied"] as const;
export type Trouble = (typeof troubles)[number];

/** What becomes of a request: trouble, an answer in the server's place, or something that happens while the server's is on its way. */
export type Fate = Trouble | Answer | (() => Promise<unknown>) | undefined;

/** Between the client and its server: each request comes by here, and may fare badly. */
export class Network {
  /** Requests without an end so far, but for those whose answers don't come. */
  underWay = 0;
  /** Decides about each request on its way, and may do something meanwhile. Files come without a page. */
  watch: (incoming: Incoming, page?: PageName) => Promise<Fate> = async () => undefined;

  constructor(
    private readonly started: StartedServer,
    private readonly cookies: Cookies,
    turns: Turns,
  ) {
    // Files come and go outside the page, whose clock they don't know.
    started.server.answer = async (incoming) => {
      await turns.wait(`${incoming.method} ${incoming.address}`);
      const answer = await turns.hold(() => this.pass(incoming));
      return answer === "late" ? "cut" : answer;
    };
  }

  private async pass(
    incoming: Incoming,
    page?: PageName,
    signal?: AbortSignal | null,
  ): Promise<Answer | "cut" | "late"> {
    const serve = () => BusinessServer.prototype.answer.call(this.started.server, incoming);
    this.underWay++;
    try {
      const trouble = await this.watch(incoming, page);
      // What the page has given up meanwhile it sends again.
      if (signal?.aborted) return "cut";
      if (typeof trouble === "object") return trouble;
      if (trouble === "lost") return "cut";
      if (trouble === "broken") return { status: 500, headers: { "content-type": "text/plain" }, body: "Out of order" };
      if (trouble === "empty" && page) return { status: 200 };
      if (trouble === "twice") await serve();
      const answer = await serve();
      if (typeof trouble === "function") await trouble();
      if (trouble === "late") return "late";
      if (trouble === "emptied" && page && answer !== "cut" && answer.status < 300) return { status: 200 };
      if (trouble === "unheard" || answer === "cut") return "cut";
      return trouble === "torn" ? { ...answer, headers: { ...answer.headers, "x-torn": "yes" } } : answer;
    } finally {
      this.underWay--;
    }
  }

  /** Keeps a request, or its answer, until something has happened. Meanwhile time may go on. */
  async halt(until: Promise<unknown>): Promise<void> {
    this.underWay--;
    await until;
    this.underWay++;
  }

  /** Sends a page's request to the server, which is in the same process. */
  async fetch(page: PageName, address: string, request: RequestInit = {}): Promise<Response> {
    const { signal } = request;
    signal?.throwIfAborted();
    const ended = new Promise<never>((_, reject) =>
      signal?.addEventListener("abort", () => reject(signal.reason), { once: true }),
    );
    ended.catch(() => {});
    const headers = Object.fromEntries(new Headers(request.headers));
    const cookie = this.cookies.headerFor(address);
    const incoming = {
      method: request.method ?? "GET",
      address: address.slice(this.started.address.length).replace(/^0\//, ""),
      headers: { ...headers, ...(cookie && { cookie }) },
      body: Buffer.from((request.body ?? "") as string),
    };
    const answer = await Promise.race([this.pass(incoming, page, signal), ended]);
    // The client has to lose patience.
    if (answer === "late") return ended;
    if (answer === "cut") throw new TypeError("The connection was lost");
    return this.receive(address, answer);
  }

  private receive(address: string, { status, headers = {}, body = "" }: Answer): Response {
    const { "set-cookie": cookies = [], "x-torn": isTorn, ...others } = headers;
    this.cookies.take(
      address,
      [cookies].flat().map((cookie) => `${cookie}; Path=/`),
    );
    const content = Buffer.from(body);
    const torn = new ReadableStream({
      start(stream) {
        stream.enqueue(content.subarray(0, content.length / 2));
        stream.error(new TypeError("The connection was lost"));
      },
    });
    const isEmpty = status === 204 || status === 304;
    return new Response(isEmpty ? null : isTorn ? torn : content, {
      status,
      headers: others as Record<string, string>,
    });
  }
}
