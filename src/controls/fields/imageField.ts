import { text } from "#core/texts/texts";
import { ImageCachingMode } from "#core/vocabulary/enums";
import type { BaseModel } from "#data/models/baseModel";
import { isRecord } from "#data/models/converters";
import { modelUtils } from "#data/models/modelUtils";
import { CameraFacade, type CaptureConfig } from "#device/facades/camera";
import { images } from "#remote/files/images";
import { Button } from "#screen/button";
import type { Component } from "#screen/component";
import type { Item } from "#screen/containers/itemContainer";
import { Decorator } from "#screen/decorator";
import { controlUtils } from "#screen/helpers/controlUtils";
import { type Made, makeGiven, type Setting } from "#screen/make";
import { node } from "#screen/nodes";
import { option, options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import { isEmpty } from "#toolkit/objects";
import { Turns } from "#toolkit/turns";
import { busyMask } from "../masks/busyMask";
import type { RecordPanel } from "../record/recordPanel";
import type { Image } from "./image";

/** The picture of a record, or one whose address is given. Raises "change" (field, value). */
@published("Quovane.controls.ImageField", { also: ["Quovane.ImageField"], type: "qvimagefield" })
export class ImageField extends options(Decorator, {
  baseCls: "x-imagefield",
  component: option<Component | null, Item | null>({ xtype: "qvimage" }),
  /** The address of what is shown where there is no picture. */
  defaultValue: null as string | null,
  /** Of photos that are taken, in per cent. */
  quality: null as number | null,
  /** The side of the square into which they fit. */
  imageSize: 256,
  value: null as unknown,
}) {
  isField = true;

  override initialize(): void {
    super.initialize();
    if (isEmpty(this.value)) this.setComponentValue(null);
  }

  get image(): Image {
    return this.component as Image;
  }

  /** The picture is drawn anew for the same record, too: it may have got another one. */
  setValue(value: unknown): this {
    const old = this.value;
    this.keepOption("value", value);
    this.setComponentValue(value);
    if (!this.isConfiguring && value !== old) this.fire("change", this, value);
    return this;
  }

  updateDefaultValue(): void {
    this.setComponentValue(this.value);
  }

  setComponentValue(value: unknown): void {
    const address = this.getImageUrl(value);
    const isMissing = address === null;
    this.element.toggleCls("x-default-image", isMissing);
    this.image.setConfig({ value: isMissing ? this.defaultValue : address });
  }

  /** The address of a value's picture. An empty one is a picture that is still to come; there is none without any. */
  getImageUrl(value: unknown): string | null {
    if (!isRecord(value)) return isEmpty(value) ? null : String(value);
    const record = value as BaseModel;
    return this.useImageFileSystemCache()
      ? this.getFileSystemImageUrl(record)
      : this.getDefaultCachingModeImageUrl(record);
  }

  useImageFileSystemCache(): boolean {
    return images.getCachingMode() === ImageCachingMode.FileSystem;
  }

  /** The picture's copy on the device, which is fetched where there is none. */
  getFileSystemImageUrl(record: BaseModel): string | null {
    const path = this.name ?? "";
    const image = record.get(modelUtils.getRecordColumnFromLookupPath(path));
    if (!isRecord(image) || images.isImageRecordEmpty(image as BaseModel)) return null;
    void images.requireFileSystemImage(record, path).then(({ isAsync }) => {
      if (isAsync && !this.isDestroyed && this.value === record) this.setComponentValue(record);
    });
    return String(record.get(path) ?? "");
  }

  getDefaultCachingModeImageUrl(record: BaseModel): string | null {
    const path = this.name ?? "";
    const holder = modelUtils.isLookupSubColumn(path)
      ? (record.get(modelUtils.getRecordColumnFromLookupPath(path)) as BaseModel | null | undefined)
      : record;
    const address = images.getImageUrl(
      isRecord(holder) ? (holder as BaseModel) : null,
      modelUtils.getColumnNameFromLookupPath(path),
    );
    return isEmpty(address) ? null : String(address);
  }
}

/** A picture to take, to pick or to remove. A camera that fails raises "fielderror" (exception) on the record page's panel. */
@published("Quovane.controls.EditImageField", { also: ["Quovane.EditImageField"], type: "qveditimagefield" })
export class EditImageField extends options(ImageField, {
  galleryButton: option<Button | null, Setting<Button>>(false),
  cameraButton: option<Button | null, Setting<Button>>(false),
  clearButton: option<Button | null, Setting<Button>>(false),
}) {
  private buttonsElement: HTMLElement | null = null;

  /** The buttons stand beside the picture. */
  private getButtonsElement(): HTMLElement {
    if (!this.buttonsElement) {
      this.buttonsElement = node("div", "x-buttons-group");
      this.innerElement.dom.after(this.buttonsElement);
    }
    return this.buttonsElement;
  }

  applyGalleryButton(setting: Setting<Button>): Button | null {
    const accessibleName = text("Sys.ImageField.GalleryButton");
    const defaults = { iconCls: "x-gallery-icon", cls: "x-gallery-button", accessibleName };
    return this.makeButton(setting, defaults, () => this.pick());
  }

  updateGalleryButton(button: Button | null, old?: Button | null): void {
    old?.destroy();
    button?.renderTo(this.getButtonsElement());
  }

  applyCameraButton(setting: Setting<Button>): Button | null {
    const accessibleName = text("Sys.ImageField.CameraButton");
    const defaults = { iconCls: "x-camera-icon", cls: "x-camera-button", accessibleName };
    return this.makeButton(setting, defaults, () => this.takePhoto());
  }

  updateCameraButton(button: Button | null, old?: Button | null): void {
    old?.destroy();
    button?.renderTo(this.getButtonsElement());
  }

  applyClearButton(setting: Setting<Button>): Button | null {
    const accessibleName = text("Sys.ImageField.ClearButton");
    const defaults = { iconCls: "x-clear-icon", cls: "x-clear-button", accessibleName };
    return this.makeButton(setting, defaults, () => this.setValue(null));
  }

  updateClearButton(button: Button | null, old?: Button | null): void {
    old?.destroy();
    button?.renderTo(this.image.element);
    this.setComponentValue(this.value);
  }

  private makeButton(setting: Setting<Button>, defaults: Made<Button>, handler: () => void): Button | null {
    const button = makeGiven<Button>(setting, Button, (config) => ({ ...defaults, handler, ...config }));
    this.own(() => button?.destroy());
    return button;
  }

  /** There is nothing to remove while no picture is shown. */
  override setComponentValue(value: unknown): void {
    super.setComponentValue(value);
    this.clearButton?.setConfig({ hidden: this.element.hasCls("x-default-image") });
  }

  private pick(): void {
    this.capture("captureFromGallery", { isImageSource: true });
  }

  private takePhoto(): void {
    this.capture("captureFromCamera", this.quality === null ? {} : { quality: this.quality });
  }

  /** A picture is meant for the record that was shown when the user set about taking it. */
  getServed(): unknown {
    return (controlUtils.getPanelFromField(this) as Partial<RecordPanel> | null)?.record?.getId();
  }

  private capture(operation: "captureFromGallery" | "captureFromCamera", config: CaptureConfig): void {
    const setPicture = new Turns(this).begin().only((address: string) => void this.setValue(address));
    busyMask.show();
    CameraFacade[operation]({
      ...config,
      size: this.imageSize,
      success: (fileName, url) => {
        busyMask.hide();
        if (fileName && url) setPicture(url);
      },
      failure: (exception) => {
        busyMask.hide();
        if (exception) controlUtils.getPanelFromField(this, true)?.fire("fielderror", exception);
      },
    });
  }
}
