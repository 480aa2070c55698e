/*
 * Turns the model name and additional data of an error log entry into the title and text that a
 * list shows. The methods that get a model name resolve it to a caption first, then hand it with
 * the data to the functions of entryTexts, which choose the wording. Nothing is kept between
 * calls, so their order doesn't matter.
 */
import type { BaseModelClass } from "#data/models/baseModel";
import { Base } from "#toolkit/classes/base";
import { published } from "#toolkit/classes/publish";
import { find } from "#toolkit/classes/registry";
import type { RefusalData } from "../refusals/judgement";
import {
  databaseText,
  databaseTitle,
  entryText,
  entryTitle,
  notFoundText,
  notFoundTitle,
  rightsTitle,
  titleTemplate,
} from "./entryTexts";

/**
 * The log stores this as JSON text, but here it has to be an object already; any field may be
 * missing.
 */
type Data = Partial<RefusalData> | null;

interface Entry {
  modelName: string | null;
  additionalData?: Data;
}

/** Writes the entries of the synchronization error log for the lists that show them. */
@published("Quovane.SysMobileLogFormatter", { also: ["Quovane.DataExportErrorViewFormatter"] })
export class SysMobileLogFormatter extends Base {
  /**
   * The data may carry a `primaryDisplayValue` of its own; both are passed on, and entryTitle
   * decides between them.
   */
  getPrimaryColumnText({ modelName, additionalData, primaryDisplayValue }: Entry & { primaryDisplayValue?: unknown }) {
    return entryTitle(this.getModelCaptionByModelName(modelName), additionalData, primaryDisplayValue);
  }

  getSecondaryColumnText({ modelName, additionalData, title }: Entry & { title?: string | null }) {
    return entryText(this.getModelCaptionByModelName(modelName), additionalData, title);
  }

  /**
   * With `||` an empty caption, like a model that isn't found, falls back to the model name;
   * without a name the result is empty, never null.
   */
  getModelCaptionByModelName(modelName: string | null | undefined): string {
    return modelName ? find<BaseModelClass>(modelName)?.Caption || modelName : "";
  }

  getFormattedTitleTemplate(exceptionKey: string, primaryDisplayValue: unknown): string {
    return titleTemplate(exceptionKey, primaryDisplayValue);
  }

  getODataDbOperationExceptionTitle(modelName: string, data: Data): string {
    return databaseTitle(this.getModelCaptionByModelName(modelName), data);
  }

  getODataSecurityExceptionTitle(modelName: string, data: Data): string {
    return rightsTitle(this.getModelCaptionByModelName(modelName), data);
  }

  getODataItemNotFoundExceptionTitle(modelName: string, data: Data): string {
    return notFoundTitle(this.getModelCaptionByModelName(modelName), data);
  }

  /**
   * Takes no model name, so unlike the not-found text this one gets no caption.
   */
  getODataDbOperationExceptionText(data: Data): string {
    return databaseText("", data);
  }

  getODataItemNotFoundExceptionText(modelName: string, data: Data): string {
    return notFoundText(this.getModelCaptionByModelName(modelName), data);
  }
}
