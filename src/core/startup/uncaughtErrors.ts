import { Exception } from "#core/failures/exception";
import { createExceptionByError, SourceCodeException } from "#core/failures/exceptions";
import { recordEnoughFrames } from "#core/failures/stackTrace";
import { platform } from "#core/platform/platform";
import { appDirectoryStructureService } from "#core/services/appDirectoryStructure";
import { environment } from "#toolkit/environment";

/** Gets what the web view reports of a script error that nobody caught; true says that it is dealt with. */
export type WindowErrorHandler = (
  message: string,
  uri: string,
  line: number,
  position: number,
  error?: unknown,
) => boolean | undefined;

let current: WindowErrorHandler | null = null;

/** Has uncaught errors told to one handler, with enough of the call stack. A browser keeps its own way of telling. */
export function catchUncaughtErrors(handler: WindowErrorHandler): void {
  recordEnoughFrames();
  if (platform.isWebKit) return;
  if (!current) {
    environment.windowEvents.addEventListener("error", onError);
    environment.windowEvents.addEventListener("unhandledrejection", onRejection);
    for (const name of ["pointerdown", "keydown"]) environment.windowEvents.addEventListener(name, noteTouch, true);
  }
  current = handler;
}

let isTouched = false;
const noteTouch = () => {
  isTouched = true;
};

/** Whether the user has done anything since the page was loaded: else no error is an answer to it. */
export const isPageTouched = () => isTouched;

/** How a browser tells that it reports a changed size only with the next frame: nothing has failed. */
const lateSizes = /^ResizeObserver loop/;

function onError(event: Event): void {
  const { message, filename, lineno, colno, error } = event as ErrorEvent;
  if (lateSizes.test(message)) return;
  if (current?.(message, filename, lineno, colno, error)) event.preventDefault();
}

/** What fails in an asynchronous function arrives as a promise that nobody looks at. */
function onRejection(event: Event): void {
  const { reason } = event as PromiseRejectionEvent;
  if (current?.(`Uncaught ${reason}`, "", 0, 0, reason)) event.preventDefault();
}

/** Whether an error comes from a script that isn't ours: the server has configured it, or it draws another company's maps. */
export function isOfOthers(uri: string, error: unknown): boolean {
  // Of what comes from elsewhere browsers may tell nothing, and a script may reject a promise with a text.
  if (!uri && !(error instanceof Error || error instanceof Exception)) return true;
  const places = `${uri} ${(error as Error | undefined)?.stack}`;
  const { ApplicationStructureDirectoryPath: folder } = appDirectoryStructureService();
  const { protocol, host } = new URL(environment.address);
  const isConfigured = folder !== null && places.includes(`${folder}/`);
  return isConfigured || (places.includes("https://") && !places.includes(`${protocol}//${host}/`));
}

const storageKey = "restartCause";

/** The page is about to be loaded anew, since nothing was certain after this error. */
export function noteRestart(message: string | null): void {
  environment.sessionStorage?.setItem(storageKey, String(message));
}

/** Whether the page was loaded anew for the same error, which came back before anybody has touched it. */
export const hasOutlivedRestart = (message: string | null): boolean =>
  !isTouched && environment.sessionStorage?.getItem(storageKey) === String(message);

const told = new Set<string>();

/** Whether an error is told for the first time on this page: a script's timer may throw the same each second. */
export function isNews(message: string | null, uri: string, line: number): boolean {
  const place = JSON.stringify([message, uri, line]);
  const isFirst = !told.has(place);
  told.add(place);
  return isFirst;
}

/** An error of the script engine is told as the cause; an exception that went astray speaks for itself. */
export function uncaughtException(message: string, uri: string, line: number, error?: unknown): Exception {
  const innerException = error instanceof Error ? createExceptionByError(error) : null;
  if (error instanceof Exception) {
    return SourceCodeException.create({ message: error.getMessage(), uri, line, innerException: error });
  }
  return SourceCodeException.create({ message, uri, line, innerException });
}
