import type { Device, Page } from "../device";
import type { Service } from "./service";

interface Progress {
  message?: string;
}

/** What the main page and the page that synchronizes share. */
interface SharedRecord {
  isStarted: boolean;
  progressInfo: Progress;
  [field: string]: unknown;
}

export interface RunOptions {
  hideNotifications?: boolean;
  notificationCaption?: string;
  [field: string]: unknown;
}

/** The page that synchronizes in the background: the shell page has it in a frame beside the main page's. */
class Background {
  record: SharedRecord = { isStarted: false, progressInfo: { message: "" } };
  /** The script context, once it has begun. */
  private page: Page | undefined;
  private shell: Page | undefined;
  private caption: string | undefined;
  private waiting: (() => void)[] = [];

  constructor(private readonly device: Device) {
    device.arrivals.add((page) => {
      if (page.name !== "SyncServicePage" || this.page || !this.shell) return;
      this.page = page;
      page.own(() => this.page === page && this.end());
    });
  }

  run(progressInfo: Progress | null, { hideNotifications, notificationCaption, ...shared }: RunOptions): void {
    this.end();
    // Browsers slow down the windows behind the newest.
    const shell = this.shells.at(-1);
    if (!shell) throw `To synchronize in the background, open the application at /${this.device.name}/`;
    this.shell = shell;
    shell.own(() => this.shell === shell && this.end());
    this.caption = hideNotifications ? undefined : notificationCaption;
    this.record = { ...shared, isStarted: true, progressInfo: progressInfo ?? {} };
    this.show();
  }

  setProgress(progressInfo: Progress): void {
    this.record.progressInfo = progressInfo;
    this.show();
  }

  /** The windows in which the phone is seen. */
  private get shells(): Page[] {
    return [...this.device.pages].filter(({ name }) => name === "Shell");
  }

  private show(): void {
    const { message = "" } = this.record.progressInfo;
    for (const shell of this.shells) {
      shell.send({ background: { caption: this.caption, message, isHere: shell === this.shell } });
    }
  }

  /** Asks the run to stop; answers when its page is gone. */
  requestStop(): Promise<void> | undefined {
    this.record.isStarted = false;
    return this.shell ? new Promise((resolve) => this.waiting.push(resolve)) : undefined;
  }

  /** Removes the page, whatever it is doing. */
  end(): void {
    const { page } = this;
    [this.page, this.shell] = [undefined, undefined];
    this.record.isStarted = false;
    for (const shell of this.shells) shell.send({ background: null });
    page?.close();
    for (const resolve of this.waiting.splice(0)) resolve();
  }
}

export const backgroundOf = (device: Device) => device.shared("QVSyncService", () => new Background(device));

export const syncService: Service = {
  run: ({ device }, progressInfo, options) => backgroundOf(device).run(progressInfo, options),
  getSyncData: ({ device }) => ({ ...backgroundOf(device).record }),
  setProgressInfo: ({ device }, progressInfo) => backgroundOf(device).setProgress(progressInfo),
  setExceptionData({ device }, data) {
    backgroundOf(device).record.exceptionData = data;
  },
  stopSync: ({ device }) => backgroundOf(device).requestStop(),
  stop: ({ device }) => backgroundOf(device).end(),
  runInMainQueue: () => undefined,
  runInBackground: () => undefined,
};
