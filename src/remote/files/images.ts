import { encodeAddress } from "#core/addresses/addresses";
import { encodeServiceUrl, isLocalUrl } from "#core/addresses/serverAddress";
import { servicePaths } from "#core/addresses/servicePaths";
import { featureUtils } from "#core/application/featureUtils";
import { applicationConfigService } from "#core/services/applicationConfig";
import { featuresService } from "#core/services/features";
import { isEmptyGuid } from "#core/values/guid";
import { ImageCachingMode } from "#core/vocabulary/enums";
import { applicationUtils } from "#data/application/applicationUtils";
import type { BaseModel } from "#data/models/baseModel";
import { modelUtils } from "#data/models/modelUtils";
import { toAbsoluteUrl } from "#device/files/filePaths";
import { Base } from "#toolkit/classes/base";
import { singleton } from "#toolkit/classes/publish";
import { root } from "#toolkit/classes/registry";
import { functionsOf, replaceable } from "#toolkit/classes/replaceable";
import type { KeyedCollection } from "#toolkit/collections/keyedCollection";
import type { RecordModel } from "#toolkit/records/record";
import { formatText } from "#toolkit/text/format";
import { encodeText } from "#toolkit/text/html";
import { fileCache } from "./fileCache";

/** With these an address could leave its place in a style. */
const breaking = /["'<>\\\n\r\f]/g;
const hidden = "display: none;";

/** Where images come from: the application's icons, and those of records, at the server or on the device. */
class Images extends Base {
  getBase64ImageUrl(content: string): string {
    return `data:image/png;base64,${content}`;
  }

  /** None for an icon that the configuration doesn't have. */
  getBase64ImageUrlByImageId(id: string): string | null {
    const content = (root.IconsConfiguration as KeyedCollection<string>).get(id);
    return content ? this.getBase64ImageUrl(content) : null;
  }

  getImageStyleByUrl(url: string): string {
    return `background-image: url(${url});`;
  }

  getImageStyleByImageId(id: string): string {
    const url = this.getBase64ImageUrlByImageId(id);
    return url ? this.getImageStyleByUrl(url) : hidden;
  }

  /** The icon of a module, else that of all modules without one. */
  getModuleImageUrl(moduleName: string): string | null {
    const { manifest } = applicationConfigService();
    const id =
      applicationConfigService().getModuleConfig(moduleName)?.IconV2?.ImageId || manifest?.DefaultModuleImageIdV2;
    return id ? this.getBase64ImageUrlByImageId(id) : null;
  }

  getModuleImageStyle(moduleName: string): string {
    const url = this.getModuleImageUrl(moduleName);
    return url ? this.getImageStyleByUrl(url) : hidden;
  }

  /** The address in quotes, as a style has it; `encodeQuotes` where the style stands in markup. */
  formatUrlForBackgroundImage(url: string, encodeQuotes?: boolean): string {
    if (!url) return url;
    const quoted = `"${encodeAddress(url).replace(breaking, (sign) => `%${codeOf(sign)}`)}"`;
    return encodeQuotes ? encodeText(quoted) : quoted;
  }

  isImageRecordEmpty(record: BaseModel): boolean {
    const id = record.getPrimaryColumnValue();
    return !id || isEmptyGuid(id) || record.getIsVirtual();
  }

  /** The address of the image that a record holds. */
  getImageUrl(record: RecordModel | null | undefined, column: string): unknown {
    if (!record) return null;
    if (!featureUtils.useDataService() || !applicationUtils.isOnlineMode()) return record.get(column);
    const image = record as BaseModel;
    if (this.isImageRecordEmpty(image)) return null;
    // One that was made without a connection isn't at the server yet.
    if (featureUtils.isHybridMode() && isLocalUrl(String(record.get(column)))) return record.get(column);
    const path = formatText(servicePaths.DataServiceImageUrlTpl, image.modelName, column);
    return encodeServiceUrl(path + image.getPrimaryColumnValue());
  }

  getCachingMode(): number {
    const isOn = featuresService().getIsEnabled("UseMobileImageFileSystemCache") && applicationUtils.isOnlineMode();
    return isOn ? ImageCachingMode.FileSystem : ImageCachingMode.Default;
  }

  /**
   * Puts an image of the server on the device, and its place there into the record that holds it. `isAsync`: whoever shows the
   * image has shown something else meanwhile.
   */
  async requireFileSystemImage(record: RecordModel, path: string): Promise<{ isChanged: boolean; isAsync?: boolean }> {
    const unchanged = { isChanged: false };
    const image = record.get(modelUtils.getRecordColumnFromLookupPath(path)) as BaseModel | null | undefined;
    const column = modelUtils.getColumnNameFromLookupPath(path);
    if (!image?.isModel || this.isImageRecordEmpty(image) || isLocalUrl(String(image.get(column)))) return unchanged;
    return new Promise((resolve) => {
      const none = () => resolve(unchanged);
      fileCache.get({
        fileRecord: image,
        optimizedMode: true,
        addIfNotExist: { fileColumnName: column, fileName: String(image.getPrimaryColumnValue()) },
        success: (found, fromMemory = false) => {
          if (!found) return none();
          image.set(column, toAbsoluteUrl(found));
          resolve({ isChanged: true, isAsync: !fromMemory });
        },
        failure: none,
        cancelled: none,
      });
    });
  }
}

const codeOf = (sign: string) => sign.charCodeAt(0).toString(16).toUpperCase().padStart(2, "0");

export const images = singleton(Images, "Quovane.util.Image", { also: ["Quovane.ImageUtils"] });

replaceable(
  "Quovane.util",
  functionsOf(
    images,
    "getBase64ImageUrl",
    "getImageStyleByUrl",
    "getImageStyleByImageId",
    "formatUrlForBackgroundImage",
  ),
);
