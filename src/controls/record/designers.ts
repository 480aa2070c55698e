/*
 * Each kind of value in a view field gets its own answer to a tap here. A tap on the value runs
 * `fieldComponentOnTap`, which, except in the preview of a record, has the base class fire
 * "viewfieldtap" on the field; a button runs the method that its description names as `listener`.
 * Calls, files and records are left to those who hear the events of the field or its page, while
 * e-mails, web pages and maps are opened from here with what `getValue` returns at that moment.
 */
import { busyMask } from "#controls/masks/busyMask";
import { checkConnection } from "#core/addresses/connectivity";
import { getMapPrefix, openUrl } from "#core/addresses/leaving";
import { logger } from "#core/log/logger";
import { text } from "#core/texts/texts";
import type { BaseModel } from "#data/models/baseModel";
import { isRecord } from "#data/models/converters";
import { emailManager } from "#device/facades/emailManager";
import { maps } from "#device/facades/maps";
import type { Button } from "#screen/button";
import type { Container } from "#screen/container";
import type { Gesture } from "#screen/gestures";
import { option, options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import { isEmpty } from "#toolkit/objects";
import { type ActionButton, Designer } from "./designer";
import { mainPanelOf } from "./fields";

/**
 * Descriptions go in, and the container that `applyButtons` makes of them is what is read back;
 * hence the two types.
 */
const buttons = (...list: ActionButton[]) => option<Container | null, readonly ActionButton[] | null>(list);

/** Nobody wants to call the same number again so soon: a second tap belongs to the first. */
const callPause = 1000;

/** The page that shows the field calls the number. */
@published("Quovane.controls.viewfield.PhoneDesigner", { also: ["Quovane.viewfield.PhoneDesigner"] })
export class PhoneDesigner extends options(Designer, {
  buttons: buttons({ cls: "x-action-call", listener: "callByPhone", textKey: "Sys.Action.Phone.Caption" }),
}) {
  /**
   * The last tap that was let through. A dropped one isn't kept, so the pause counts from the
   * call: of taps on one target at 0, 600 and 1100, the second is dropped and the third calls
   * again.
   */
  private lastTap: Gesture | null = null;

  /**
   * Takes the way of a tap on the value, so both share one pause and one event.
   */
  callByPhone(_button?: Button, tap?: Gesture): void {
    this.fieldComponentOnTap(tap);
  }

  override fieldComponentOnTap(tap?: Gesture): void {
    const { lastTap } = this;
    // A tap on another target is let through at once. So is a call without a gesture, which also
    // clears `lastTap`, and the next tap then has nothing to be compared with.
    if (tap && tap.target === lastTap?.target && tap.time - lastTap.time < callPause) return;
    this.lastTap = tap ?? null;
    super.fieldComponentOnTap(tap);
  }
}

@published("Quovane.controls.viewfield.EmailDesigner", { also: ["Quovane.viewfield.EmailDesigner"] })
export class EmailDesigner extends options(Designer, {
  buttons: buttons({ cls: "x-action-email", listener: "sendMail", textKey: "Sys.Action.Email.Caption" }),
}) {
  override fieldComponentOnTap(): void {
    super.fieldComponentOnTap();
    this.sendMail();
  }

  /**
   * The button comes straight here and raises no "viewfieldtap"; a tap on the value does both.
   */
  sendMail(): void {
    emailManager.sendEmail({ to: String(this.getValue() ?? "") });
  }
}

@published("Quovane.controls.viewfield.UrlDesigner", { also: ["Quovane.viewfield.UrlDesigner"] })
export class UrlDesigner extends Designer {
  /** A bare name of a host is a web address. */
  override getValue(): string {
    const address = String(super.getValue() ?? "");
    // Letters before "://" count as a scheme, in upper or lower case, and such a text stays as it
    // is. "intranet/news" gets the prefix, so its first part is read as a host and not as a path.
    return /^[a-z]+:\/\//i.test(address) ? address : `http://${address}`;
  }

  override fieldComponentOnTap(): void {
    super.fieldComponentOnTap();
    this.openUrl();
  }

  openUrl(): void {
    // This is the imported function; the method of the same name would need `this`.
    openUrl(this.getValue(), true);
  }
}

/** The page that shows the field opens the file. */
@published("Quovane.controls.viewfield.FileDesigner", { also: ["Quovane.viewfield.FileDesigner"] })
export class FileDesigner extends Designer {
  override fieldComponentOnTap(): void {
    super.fieldComponentOnTap();
    this.field?.fire("filepreview", this.field);
  }
}

/**
 * `getButton` recognises this very object, so a copy with the same content would not get the name
 * of the route.
 */
const route: ActionButton = { cls: "x-action-route", listener: "buildRoute" };

/** An address, made of columns of the record, or of some of them and the value. */
@published("Quovane.controls.viewfield.MapDesigner", { also: ["Quovane.viewfield.MapDesigner"] })
export class MapDesigner extends options(Designer, {
  allowBuildRoute: false,
  additionalMapColumns: null as readonly string[] | null,
  searchColumns: null as readonly string[] | null,
  buttons: buttons({ cls: "x-action-geo", listener: "openOnMap" }),
}) {
  override applyButtons(list: readonly ActionButton[] | null): Container | null {
    // `allowBuildRoute` counts when the buttons are made; a later change doesn't add the route.
    // The given list itself isn't altered, and null stays null.
    return super.applyButtons(list && this.allowBuildRoute ? [...list, route] : list);
  }

  override getButton(description: ActionButton) {
    const button = super.getButton(description);
    // The way leads from here to the address.
    if (description === route)
      button.accessibleName = `${text("Sys.Maps.CurrentLocation")} – ${this.field?.label ?? ""}`;
    return button;
  }

  override getValue(): string {
    const record = this.field?.getRecord() ?? null;
    const { searchColumns, additionalMapColumns } = this;
    // A list of search columns replaces everything else, even the field's own value. Otherwise the
    // additional columns stand before the value: "Leeds" and "Mill Lane 4" give "Leeds Mill Lane
    // 4".
    if (Array.isArray(searchColumns)) return this.getAddressColumnsValue(searchColumns, record);
    const more = Array.isArray(additionalMapColumns) ? this.getAddressColumnsValue(additionalMapColumns, record) : "";
    return [more, partOf(super.getValue())].filter(Boolean).join(" ");
  }

  /**
   * Empty columns are left out before joining, so no double spaces arise; without a record the
   * result is an empty text.
   */
  getAddressColumnsValue(columnNames: readonly string[], record: BaseModel | null): string {
    return columnNames
      .map((name) => partOf(record?.get(name)))
      .filter(Boolean)
      .join(" ");
  }

  override fieldComponentOnTap(): void {
    super.fieldComponentOnTap();
    this.openOnMap();
  }

  openOnMap(): void {
    // Encoding keeps characters such as "&" and "#" inside the address, where they would otherwise
    // end it.
    openUrl(getMapPrefix() + encodeURIComponent(this.getValue()), true);
  }

  buildRoute(): void {
    checkConnection((isConnected) => {
      if (!isConnected) return;
      busyMask.show();
      // The mask is taken off once for each request, so a late failure can't remove one that was
      // shown for something else in the meantime.
      let isMasked = true;
      const hide = () => {
        // The maps application may still report a failure after it has taken the request.
        if (isMasked) busyMask.hide();
        isMasked = false;
      };
      maps.buildRoute({
        address: this.getValue(),
        success: hide,
        failure: (exception) => {
          // Harmless after a success, when the mask is already gone; the failure is logged either
          // way.
          hide();
          logger.error(exception);
        },
      });
    });
  }
}

/**
 * An empty value becomes an empty text, which the callers filter out.
 */
function partOf(value: unknown): string {
  const shown = isRecord(value) ? value.getPrimaryDisplayColumnValue() : value;
  return isEmpty(shown) ? "" : String(shown);
}

/** Leads to the page of the record that the value is. */
@published("Quovane.controls.viewfield.PreviewDesigner", { also: ["Quovane.viewfield.PreviewDesigner"] })
export class PreviewDesigner extends Designer {
  override fieldComponentOnTap(): void {
    const { field } = this;
    const value = field?.value;
    // Leaves out the base class, so "viewfieldtap" isn't fired. A value that is no record, or one
    // for which `getIsNotSync` holds, makes the tap do nothing.
    if (!field || !isRecord(value) || (value as BaseModel).getIsNotSync()) return;
    mainPanelOf(field)?.fire("preview", value.getPrimaryColumnValue(), field);
  }
}
