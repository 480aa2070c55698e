/** What a script threw at its top. */
export interface Thrown {
  readonly error: unknown;
}

let isReporting = false;

/** Reports an error as uncaught; a script that runs meanwhile hasn't thrown it. */
export function reportError(report: (error: unknown) => void, error: unknown): void {
  const wasReporting = isReporting;
  isReporting = true;
  try {
    report(error);
  } finally {
    isReporting = wasReporting;
  }
}

/** Fetches a script and runs it in the page's global scope; ordered ones are fetched together and run one after the other. */
export function loadScript(address: string, unordered = false): Promise<Thrown | undefined> {
  return new Promise((resolve, reject) => {
    const script = Object.assign(document.createElement("script"), { src: address, async: unordered });
    const end = watch(script);
    script.onload = () => resolve(end());
    script.onerror = () => {
      end();
      reject(new Error(`There is no script at ${address}`));
    };
    document.head.append(script);
  });
}

/** Runs a text in the page's global scope, at once. */
export function runScript(text: string): Thrown | undefined {
  const script = Object.assign(document.createElement("script"), { text });
  const end = watch(script);
  document.head.append(script);
  return end();
}

/** The scripts that are to run or do so, with what they threw. */
const watched = new Map<unknown, Thrown | undefined>();

/** Keeps what a script throws from the page's own handlers; the function that it answers removes the script and tells. */
function watch(script: HTMLScriptElement): () => Thrown | undefined {
  watched.set(script, undefined);
  return () => {
    const thrown = watched.get(script);
    watched.delete(script);
    script.remove();
    return thrown;
  };
}

// A window calls its listeners in the order in which they came, so this one can't wait for the first script.
globalThis.addEventListener?.("error", (event) => {
  const { currentScript } = document;
  if (isReporting || !watched.has(currentScript)) return;
  watched.set(currentScript, { error: event.error ?? event.message });
  event.preventDefault();
  event.stopImmediatePropagation();
});
