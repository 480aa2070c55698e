/*
 * Builds the plugin objects that the page puts on its global scope, and lets late subscribers hear
 * that the device is ready. File transfers post an order to the host and read its answer line by
 * line while the work goes on. The other plugin methods pass their arguments to the given call
 * function. The readiness wrapper has to be in place before a script subscribes, since it replaces
 * the target's own way to add listeners.
 */
import type { TransferMessage, TransferOrder } from "../protocol";

type Callback = ((value?: unknown) => void) | null | undefined;
type Call = (success: Callback, failure: Callback, service: string, action: string, args: unknown[]) => void;
type Fetch = (address: string, request: RequestInit) => Promise<Response>;

interface TransferOptions {
  headers?: Record<string, string>;
  httpMethod?: string;
  mimeType?: string;
  /** Hears of a download how many bytes have come, and of how many; below 0 when nobody knows. */
  onProgress?: (loaded: number, total: number) => void;
}

/** The global objects of native services that the shell itself makes: the client has no face for them. */
export function hostObjects(call: Call, fetch: Fetch): Record<string, object> {
  async function transfer(order: TransferOrder, onProgress?: TransferOptions["onProgress"]): Promise<void> {
    const answer = await fetch("transfer", { method: "POST", body: JSON.stringify(order) });
    for await (const message of messages(answer)) {
      if ("loaded" in message) onProgress?.(message.loaded, message.total);
      else if ("failure" in message) throw message.failure;
      else return;
    }
    throw lost;
  }
  // Both handlers go into one then, so an exception thrown by success doesn't also run failure. An
  // Error, such as a failed fetch or a broken line, becomes the lost code; a plain object from the
  // host passes as it came.
  const settle = (work: Promise<void>, success: Callback, failure: Callback) =>
    work.then(
      () => success?.(),
      (error) => failure?.(error instanceof Error ? lost : error),
    );

  return {
    QVFileTransfer: {
      /** Puts what an address answers in the place of a local file, once it has all come. */
      download(address: string, path: string, success: Callback, failure: Callback, options: TransferOptions = {}) {
        const { headers, onProgress } = options;
        settle(transfer({ kind: "download", address, path, headers }, onProgress), success, failure);
      },
      upload(path: string, address: string, success: Callback, failure: Callback, options: TransferOptions = {}) {
        // Without httpMethod, JSON leaves the undefined method out of the order, and the host
        // falls back to PUT.
        const { headers, httpMethod: method, mimeType } = options;
        // Headers come last, so a caller's own "content-type" in this spelling wins over mimeType.
        const all = { ...(mimeType && { "content-type": mimeType }), ...headers };
        settle(transfer({ kind: "upload", address, path, method, headers: all }), success, failure);
      },
    },
    QVClientCertificatePlugin: {
      registerAuthenticationCertificate: (path: string, password: string, success: Callback, failure: Callback) =>
        call(success, failure, "QVClientCertificatePlugin", "registerAuthenticationCertificate", [path, password]),
      deleteAuthenticationCertificate: (path: string, password: string, success: Callback, failure: Callback) =>
        call(success, failure, "QVClientCertificatePlugin", "deleteAuthenticationCertificate", [path, password]),
      getInstalledCertificatePath: (success: Callback, failure: Callback) =>
        call(success, failure, "QVClientCertificatePlugin", "getInstalledCertificatePath", []),
    },
    QVCallerId: {
      updateAddressBook: (data: unknown, success: Callback, failure: Callback) =>
        call(success, failure, "QVCallerId", "updateAddressBook", [data]),
      isCallerIdEnabled: (success: Callback, failure: Callback) =>
        call(success, failure, "QVCallerId", "isCallerIdEnabled", []),
    },
    QVBackgroundMode: {
      start: () => call(null, null, "QVBackgroundMode", "start", []),
      stop: () => call(null, null, "QVBackgroundMode", "stop", []),
    },
  };
}

/** What a transfer fails with when the host itself can't be reached. */
const lost = { code: 3 };

async function* messages(answer: Response): AsyncGenerator<TransferMessage> {
  const reader = answer.body?.pipeThrough(new TextDecoderStream()).getReader();
  let rest = "";
  for (let part = await reader?.read(); part && !part.done; part = await reader?.read()) {
    // A part may end inside a line: after '{"loaded":5,"to' nothing is yielded and the text waits
    // in rest; 'tal":9}\n' then completes one message and leaves rest empty. Text with no newline
    // after it is never yielded.
    const lines = (rest + part.value).split("\n");
    rest = lines.pop() ?? "";
    for (const line of lines) yield JSON.parse(line) as TransferMessage;
  }
}

/** Makes who subscribes to "deviceready" after the device was ready hear it too; answers what raises the event. */
export function readiness(events: EventTarget): () => void {
  let isReady = false;
  // Bound before the replacement below, which would otherwise call itself without end.
  const subscribe = events.addEventListener.bind(events);
  events.addEventListener = (name, listener, options) => {
    subscribe(name, listener, options);
    if (name !== "deviceready" || !isReady || !listener) return;
    // The listener runs after addEventListener has returned, as it would for an event still to
    // come.
    setTimeout(() => {
      if (typeof listener === "function") listener.call(events, new Event(name));
      else listener.handleEvent(new Event(name));
    });
  };
  return () => {
    // Set before the event goes out: a dispatch skips listeners added to its target while it runs,
    // so those need the timer above.
    isReady = true;
    events.dispatchEvent(new Event("deviceready"));
  };
}
