/*
 * Takes one picture through the native `QVCameraPreview` service and hands back its name and
 * address without copying it. `startCamera` locks the router's back navigation and listens for the
 * back button, then starts the preview and takes the picture. Picture, error and back button all
 * end in the same place, which calls `stopCamera` before it answers.
 */
import { documentEventManager } from "#core/events/documentEvents";
import { logger } from "#core/log/logger";
import type { CaptureConfig } from "#device/facades/camera";
import { callWebView } from "#device/native/webView";
import { router } from "#device/router/router";
import { run } from "#toolkit/answer";
import { Base } from "#toolkit/classes/base";
import { singleton } from "#toolkit/classes/publish";

/** Takes pictures within the application, which shows what the camera sees. The back button cancels that. */
class InternalCameraProvider extends Base {
  private cancel: (() => void) | null = null;

  captureFromCamera(config: CaptureConfig): void {
    config.quality ||= 75;
    this.startCamera(config);
  }

  captureFromGallery(_config: CaptureConfig): void {
    logger.warn("Method 'captureFromGallery' is not implemented in this camera provider.");
  }

  startCamera(config: CaptureConfig): void {
    const { quality, size, success, failure, scope } = config;
    /** Whatever comes first ends it: a picture that is still on its way when the user goes back comes too late. */
    let isOver = false;
    // The flag belongs to one call of `startCamera`. The camera is stopped and the back button
    // released before the callback runs, so the callback may navigate or start another capture.
    const end = (answer: () => void) => {
      if (isOver) return;
      isOver = true;
      this.stopCamera();
      answer();
    };
    // Going back counts as a success without arguments, as a cancelled capture does in
    // `cameraProvider`. The function is kept in a field because unsubscribing needs the very one
    // that was subscribed.
    this.cancel = () => end(() => run(success, scope, []));
    documentEventManager.subscribe("backbutton", this.cancel);
    router.lockBack(true);
    const preview = { camera: "back", tapPhoto: true, tapFocus: true, storeToFile: true };
    callWebView("QVCameraPreview", "startCamera", preview)
      .then(() => callWebView<string>("QVCameraPreview", "takePicture", { width: size, height: size, quality }))
      .then(
        (uri) => end(() => this.onCaptureFromCamera(uri, config)),
        (error) => end(() => run(failure, scope, [error])),
      );
  }

  stopCamera(): void {
    router.lockBack(false);
    // A refusal is ignored: the camera may not have started at all.
    callWebView("QVCameraPreview", "stopCamera").catch(() => {});
    if (this.cancel) documentEventManager.unsubscribe("backbutton", this.cancel);
    this.cancel = null;
  }

  onCaptureFromCamera(uri: string, { success, scope }: CaptureConfig): void {
    run(success, scope, [uri.slice(uri.lastIndexOf("/") + 1), uri]);
  }
}

export const internalCameraProvider = singleton(InternalCameraProvider, "Quovane.nativeApi.InternalCameraProvider", {
  also: ["Quovane.InternalCameraProvider"],
});
