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
  /** A local file that the user may keep. */
  | { download: string }
  /** The server's sign-in page is to be shown, or no longer. */
  | { signIn: SignInPage | null }
  /** To the shell page: what goes on in the background, or that nothing does any more. */
  | { background: BackgroundPage | null }
  /** To the shell page: where the user is. */
  | { application: ApplicationState }
  /** To the shell page: what another application of the phone would do now. */
  | { errand: Errand }
  | { reload: true }
  /** The script context is to end at once. */
  | { kill: true };

/** The user has it before them, has left it for the phone's home screen, or has closed it. */
export type ApplicationState = "open" | "left" | "closed";

/** The page that synchronizes in the background, with what a notification says of it; none without a caption. */
export interface BackgroundPage {
  caption?: string;
  message: string;
  /** Of several windows that show the phone, one has the page. */
  isHere: boolean;
}

export interface Errand {
  text: string;
  /** Can be opened in the browser, too. */
  address?: string;
}

/** Where users sign in, and what the path of the page contains that they reach then. */
export interface SignInPage {
  url: string;
  authorizedUrl: string;
  backButton?: boolean;
}

/** A file to be moved between the device and a server; asked by a request to `transfer`. */
export interface TransferOrder {
  kind: "download" | "upload";
  address: string;
  /** The local file, which exists. */
  path: string;
  headers?: Record<string, string>;
  method?: string;
}

/** One line of its answer. A total below 0 is unknown. */
export type TransferMessage = { loaded: number; total: number } | { done: true } | { failure: unknown };
