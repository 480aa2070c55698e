/*
 * Gets a picture from the native `QVCamera` service and answers with the address of a copy in a
 * download folder of its own. Both capture methods go through `getPicture`, which passes the
 * picture's address to a handler for its source; the gallery's handler then branches by platform.
 * The handlers work out a file name and a way to copy, and `keep` does the copying and answers.
 * `success` gets the file name and address, or no arguments when the user cancelled; `failure`
 * gets the error.
 */
import { UnsupportedFileSourceException } from "#core/failures/exceptions";
import { platform } from "#core/platform/platform";
import { application } from "#core/startup/application";
import type { CaptureConfig } from "#device/facades/camera";
import { File } from "#device/files/file";
import { fileNames } from "#device/files/fileNames";
import { createUniqueDownloadFolder } from "#device/files/filePaths";
import { FileErrorCode, FileSystemTypes } from "#device/files/vocabulary";
import { callWebView } from "#device/native/webView";
import { leftFilesService } from "#device/services/leftFiles";
import { promised, run } from "#toolkit/answer";
import { Base } from "#toolkit/classes/base";
import { singleton } from "#toolkit/classes/publish";
import { environment } from "#toolkit/environment";

type Source = "camera" | "library";
/** A local address, or the one by which the system knows the picture. */
type Form = "file" | "native";
/**
 * Called with the provider as `this`, so methods are passed without binding them.
 */
type Capture = (uri: string, config: CaptureConfig) => void;

/** Android's folders, as addresses: pictures of other applications lie below them. */
interface Folders {
  readonly externalStorage: string;
  readonly externalCache: string;
}

/** Takes pictures with the system's own camera and from its photo library, and copies them among the downloads. */
class CameraProvider extends Base {
  /** What the device says when the user has cancelled. */
  fileSelectionCancelMessages = [
    "Selection cancelled.",
    "Camera cancelled.",
    "no image selected",
    "no camera available",
    "User didn't capture a photo.",
    "No Image Selected",
  ];

  captureFromCamera(config: CaptureConfig): void {
    // A quality of 0 counts as not given too, and the default is written into the caller's own
    // object.
    config.quality ||= 75;
    this.getPicture("camera", "file", this.onCaptureFromCamera, config);
  }

  captureFromGallery(config: CaptureConfig): void {
    this.getPicture("library", "native", this.onCaptureFromGallery, config);
  }

  getPicture(sourceType: Source, destinationType: Form, captureFn: Capture, config: CaptureConfig): void {
    const { quality, size, saveToPhotoAlbum, isImageSource, options } = config;
    // `options` is spread last, so it wins over all the values worked out here, even the source.
    // An explicit `saveToPhotoAlbum: false` holds on iOS as well; only when it isn't a boolean
    // does the platform decide.
    const settings = {
      sourceType,
      destinationType,
      quality,
      saveToPhotoAlbum: typeof saveToPhotoAlbum === "boolean" ? saveToPhotoAlbum : platform.isIOS,
      targetWidth: size,
      targetHeight: size,
      mediaType: isImageSource ? "picture" : "all",
      correctOrientation: platform.isIOS,
      ...options,
    };
    // The camera covers the application, which hasn't paused for that.
    application.suspendNextPauseEvent();
    callWebView<string>("QVCamera", "getPicture", settings).then(
      (uri) => captureFn.call(this, uri, config),
      (error) => {
        // Messages are compared whole and by case, hence two spellings of "no image selected". A
        // match runs `success` without arguments, so callers must take an absent file name for a
        // cancellation.
        if (this.fileSelectionCancelMessages.includes(error)) run(config.success, config.scope, []);
        else run(config.failure, config.scope, [error]);
      },
    );
  }

  onCaptureFromCamera(uri: string, config: CaptureConfig): void {
    const fileName = uri.slice(uri.lastIndexOf("/") + 1);
    const source = { source: fileName, sourceFileSystemType: FileSystemTypes.Temporary };
    const copy = (destination: string) =>
      promised<File>((answers) => File.copy<File>({ ...source, destination, ...answers }));
    this.keep(fileName, config, copy, (url) => url);
  }

  onCaptureFromGallery(uri: string, config: CaptureConfig): void {
    if (platform.isIOS) this.onCaptureFromGalleryIOS(uri, config);
    else this.onCaptureFromGalleryAndroid(uri, config);
  }

  onCaptureFromGalleryIOS(uri: string, config: CaptureConfig): void {
    this.copyFileToDownloadDirectory(this.getFileNameFromIOSNativeURI(uri), uri, config);
  }

  copyFileToDownloadDirectory(fileName: string, uri: string, config: CaptureConfig): void {
    const copy = async (destination: string) => {
      try {
        const file = await promised<File>((answers) => File.resolveLocalFileSystemURI<File>({ uri, ...answers }));
        return await promised<File>((answers) => file.copyTo({ destination, ...answers }));
      } catch (error) {
        // Covers both steps, finding the picture and copying it. Only "not found" is turned into
        // an unsupported source; other errors reach `failure` as they are.
        throw codeOf(error) === FileErrorCode.NotFoundError ? UnsupportedFileSourceException.create() : error;
      }
    };
    // `decodeURI` leaves escaped reserved characters alone: "my%20cat%231.jpg" becomes "my
    // cat%231.jpg", where the `decodeURIComponent` used for Android would give "my cat#1.jpg".
    this.keep(fileName, config, copy, decodeURI);
  }

  onCaptureFromGalleryAndroid(filePath: string, config: CaptureConfig): void {
    if (!filePath) {
      run(config.failure, config.scope, [UnsupportedFileSourceException.create()]);
      return;
    }
    const isModified = this.isModifiedImage(filePath);
    const fileName = isModified ? this.generateFileName("jpg") : fileNames.getNameFromPath(filePath);
    this.copyFileToDownloadDirectoryAndroid(fileName, filePath, config);
  }

  copyFileToDownloadDirectoryAndroid(fileName: string, path: string, config: CaptureConfig): void {
    const copy = async (destination: string) => {
      const folders = await callWebView<Folders>("QVCamera", "getFolders");
      const isCached = this.isFileInCacheDirectory(path, folders);
      const from = isCached
        ? { source: `/${fileNames.getNameFromPath(path)}`, sourceFileSystemType: FileSystemTypes.Temporary }
        : { source: this.getAndroidRelativePath(path, folders), sourceFileSystemType: FileSystemTypes.Persistent };
      return promised<File>((answers) => File.copy<File>({ ...from, destination, ...answers }));
    };
    this.keep(fileName, config, copy, decodeURIComponent);
  }

  /** Has a picture copied into a folder of its own: another one of the same name stays what it is. */
  private async keep(
    fileName: string,
    { success, failure, scope }: CaptureConfig,
    copy: (destination: string) => Promise<File>,
    read: (url: string) => string,
  ): Promise<void> {
    let url: string;
    try {
      // The folder is noted before the copy begins, so the service knows of it even if the copy
      // fails halfway. A failure to note it is swallowed and doesn't stop the copy.
      const folder = await promised<string>((answers) => createUniqueDownloadFolder(answers));
      // Nobody may save the picture.
      await promised<void>((answers) => leftFilesService().notePhoto({ folder, ...answers })).catch(() => {});
      // `read` runs inside the `try` because decoding throws on a malformed escape; that, too,
      // then ends in `failure`.
      url = read((await copy(`${folder}/${fileName}`)).toURL());
    } catch (error) {
      run(failure, scope, [error]);
      return;
    }
    // Stands outside the `try`, so an error thrown by the success callback can't run `failure` as
    // well.
    run(success, scope, [fileName, url]);
  }

  /** An address may say in its query what kind of picture it is. */
  getFileNameFromIOSNativeURI(uri: string): string {
    // With the clock at 1234, "asset.JPG?id=7&ext=JPG" is named "1234.JPG". Without a query, or
    // without `ext` in it, the name comes from the path.
    const query = uri.includes("?") ? new URLSearchParams(uri.slice(uri.indexOf("?") + 1)) : null;
    const extension = query?.get("ext");
    return extension ? this.generateFileName(extension) : fileNames.getNameFromPath(uri);
  }

  /**
   * Two pictures of the same moment may share a name; neither replaces the other, since `keep`
   * gives each its own folder.
   */
  generateFileName(extension: string): string {
    return `${environment.now()}.${extension}`;
  }

  /** Android's editor gives all its pictures one name, with a number behind it. */
  isModifiedImage(uri: string): boolean {
    // The number is required: "modified.jpg?17" gets a generated name, a plain "modified.jpg"
    // keeps its own.
    return /modified.jpg\?\d+/.test(uri);
  }

  isFileInCacheDirectory(path: string, { externalCache }: Folders): boolean {
    return path.includes(this.clearPathPrefix(externalCache));
  }

  getAndroidRelativePath(fullPath: string, { externalStorage }: Folders): string {
    return this.clearPathPrefix(fullPath).replace(this.clearPathPrefix(externalStorage), "");
  }

  clearPathPrefix(path: string): string {
    return path.replace("file:///", "");
  }
}

/**
 * Takes any thrown value, null included. The error's own code comes before that of the exception
 * inside it, and a code of 0 counts.
 */
function codeOf(error: unknown): unknown {
  const { code, innerException } = (error ?? {}) as { code?: unknown; innerException?: { code?: unknown } };
  return code ?? innerException?.code;
}

export const cameraProvider = singleton(CameraProvider, "Quovane.nativeApi.CameraProvider", {
  also: ["Quovane.CameraProvider"],
});
