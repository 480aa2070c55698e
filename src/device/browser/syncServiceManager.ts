import type { SyncProgress, SyncRecord, SyncRun, SyncServiceManager } from "#device/facades/syncService";
import { type Answers, run } from "#toolkit/answer";
import { Base } from "#toolkit/classes/base";
import { singleton } from "#toolkit/classes/publish";
import { environment } from "#toolkit/environment";

interface SharedRecord extends SyncRecord {
  /** Tells who asked for the stop that the run has ended. */
  onServiceStop?: (() => void) | null;
}

type SharingWindow = Window & { SyncServiceData?: SharedRecord };

const frameId = "syncservice";
const captionId = "notificationCaption";

const own = () => globalThis as unknown as SharingWindow;
/** The window of the main page: in that page itself, its own. */
const main = () => own().parent as SharingWindow;

/** Synchronizes in a frame of the main page, whose window keeps what both pages share. */
class WebKitSyncServiceManager extends Base implements SyncServiceManager {
  run({ progressInfo, hideNotifications, syncSteps, isCancelable, success, scope }: SyncRun): void {
    const window = own();
    this.removeFrame(window);
    const frame = window.document.createElement("iframe");
    frame.id = frameId;
    frame.src = `SyncServicePage.html${new URL(environment.address).search.toLowerCase()}`;
    Object.assign(frame.style, { position: "absolute", top: "0", left: "40px", width: "100%", height: "40px" });
    frame.style.backgroundColor = hideNotifications ? "lightgray" : "aqua";
    window.document.body.append(frame);
    window.SyncServiceData = {
      ...{ isStarted: true, progressInfo: progressInfo ?? ({} as SyncProgress), syncSteps, isCancelable },
    };
    run(success, scope, []);
  }

  /** Ends the page that calls it. */
  stop({ success, scope }: Answers = {}): void {
    const window = main();
    if (!window.SyncServiceData) return;
    window.SyncServiceData.isStarted = false;
    run(success, scope, []);
    this.removeFrame(window);
  }

  /** The run sees it before its next step. */
  stopSync({ success, scope }: Answers = {}): void {
    const record = own().SyncServiceData;
    if (!record?.isStarted) return;
    record.isStarted = false;
    record.onServiceStop = () => run(success, scope, []);
  }

  setProgressInfo({ progressInfo, success, scope }: { progressInfo: SyncProgress } & Answers): void {
    const info = progressInfo ?? {};
    const { document } = own();
    const caption = document.getElementById(captionId) ?? document.createElement("span");
    caption.id = captionId;
    caption.textContent = (info.message ?? "").replaceAll("<br>", " ");
    if (!caption.isConnected) document.body.append(caption);
    const record = main().SyncServiceData;
    if (record) record.progressInfo = info;
    run(success, scope, []);
  }

  setExceptionData({ data, success, scope }: { data: unknown } & Answers): void {
    const record = main().SyncServiceData;
    if (record) record.exceptionData = data;
    run(success, scope, []);
  }

  getSyncData({ success, scope }: Answers<[SyncRecord]>): void {
    const record = main().SyncServiceData ?? own().SyncServiceData;
    run(success, scope, [record ?? { isStarted: false, progressInfo: { message: "" } }]);
  }

  runInUIThread(): void {}

  runInBackground(): void {}

  /** Ends a run's script context, and tells who waits for that. */
  private removeFrame({ document, SyncServiceData: record }: SharingWindow): void {
    const tell = record?.onServiceStop;
    // The record stays until the next run, of which nobody waits to hear.
    if (record) record.onServiceStop = null;
    run(tell, null, []);
    document.getElementById(frameId)?.remove();
  }
}

singleton(WebKitSyncServiceManager, "Quovane.WebKitSyncServiceManager");
