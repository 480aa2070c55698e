import { featureUtils } from "#core/application/featureUtils";
import { createDefaultException, Exception, PluginException } from "#core/failures/exceptions";
import { platform } from "#core/platform/platform";
import { text } from "#core/texts/texts";
import type { CaptureConfig } from "#device/facades/camera";
import { run } from "#toolkit/answer";
import { Base } from "#toolkit/classes/base";
import { singleton } from "#toolkit/classes/publish";
import { classNameOf } from "#toolkit/classes/registry";
import { cameraProvider } from "./cameraProvider";
import { internalCameraProvider } from "./internalCameraProvider";

type Method = "captureFromCamera" | "captureFromGallery";

/** Chooses the system's camera or the application's own, and tells every failure in the same way. */
class HybridCameraManager extends Base {
  useInternalCamera(): boolean {
    return Boolean(platform.isAndroid) && featureUtils.useInternalCamera();
  }

  getCameraProvider(useCamera: boolean): typeof cameraProvider | typeof internalCameraProvider {
    return useCamera && this.useInternalCamera() ? internalCameraProvider : cameraProvider;
  }

  getFailureCallback(
    className: string,
    methodName: string,
    callback: CaptureConfig["failure"],
    scope?: unknown,
  ): (error?: unknown) => void {
    return (error) => {
      const innerException =
        typeof error === "string"
          ? PluginException.create({ className, method: methodName, message: error })
          : error instanceof Exception
            ? error
            : null;
      const message = text("Sys.Exception.Camera.CapturingError");
      run(callback, scope, [createDefaultException({ message, data: { methodName }, innerException })]);
    };
  }

  captureFromCamera(config: CaptureConfig): void {
    this.capture("captureFromCamera", config);
  }

  captureFromGallery(config: CaptureConfig): void {
    this.capture("captureFromGallery", config);
  }

  private capture(method: Method, config: CaptureConfig): void {
    const provider = this.getCameraProvider(method === "captureFromCamera");
    config.failure = this.getFailureCallback(classNameOf(provider), method, config.failure, config.scope);
    provider[method](config);
  }
}

singleton(HybridCameraManager, "Quovane.nativeApi.HybridCameraManager", { also: ["Quovane.HybridCameraManager"] });
