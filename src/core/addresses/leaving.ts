import { platform } from "#core/platform/platform";
import { system } from "#core/platform/system";
import { application } from "#core/startup/application";
import { replaceable } from "#toolkit/classes/replaceable";
import { environment } from "#toolkit/environment";
import { wasJustHandedOver } from "./handingOver";

const reloadDelay = 500;

/** Addresses that would run as scripts with the application's own rights. */
const scriptSchemes = new Set(["javascript:", "data:", "vbscript:"]);

function runsScript(address: string): boolean {
  return URL.canParse(address) && scriptSchemes.has(new URL(address).protocol);
}

/** Settings: where each system searches a map; the text searched for follows. */
const mapPrefixes: Record<string, string> = {
  Android: "geo:0,0?q=",
  iOS: "https://maps.apple.com/?q=",
};
const mapPrefix = mapPrefixes[system.name] ?? "https://maps.google.com/maps?q=";

/** The "(0)" that is dialled only within the country whose code stands before it. */
const trunkZero = /^([^\d+]*(?:\+|00)(?:\D*\d){1,3}\D*)\(\s*0\s*\)/;

/** In Italy the zero belongs to the number. */
function dropTrunkZero(_found: string, code: string): string {
  return /(?:\+|00)\D*3\D*9\D*$/.test(code) ? `${code}0` : code;
}

function leave(go: () => void): void {
  application.close(() => {
    application.fire("restart");
    go();
  });
}

export const { redirectToPage, reloadPage, reloadPageWithDelay, openUrl, getMapPrefix, parsePhoneNumber, callByPhone } =
  replaceable("Quovane.util", {
    /** Goes to another entry page. The query goes along, so that the platform stays the same. */
    redirectToPage(to: string, hash?: string): void {
      leave(() => {
        const { search } = new URL(environment.address);
        environment.leaveFor(to + search + (hash ? `#${hash}` : ""));
      });
    },

    reloadPage(): void {
      leave(() => environment.reload());
    },

    reloadPageWithDelay(): void {
      environment.setTimeout(reloadPage, reloadDelay);
    },

    /** Hands an address to the device: a web page, a map, a telephone number. */
    openUrl(url: string, inNewWindow?: boolean): void {
      const isExternal = Boolean(inNewWindow);
      if (runsScript(url) || (isExternal && wasJustHandedOver(url))) return;
      if (platform.isAndroid || (isExternal && !platform.isWebKit)) {
        environment.callHost(null, null, "QVApplication", "openAddress", [url, isExternal]);
      } else if (isExternal) environment.openWindow(url);
      else environment.leaveFor(url);
    },

    getMapPrefix(): string {
      return mapPrefix;
    },

    /** Keeps what a telephone can dial. */
    parsePhoneNumber(phoneNumber: string): string {
      return phoneNumber.replace(trunkZero, dropTrunkZero).replace(/[^+\d,;*#]/g, "");
    },

    callByPhone(phoneNumber: string): void {
      if (platform.isWebKit) return;
      // In an address "#" would begin a fragment, which is never dialled.
      openUrl(`tel:${parsePhoneNumber(phoneNumber).replaceAll("#", "%23")}`, true);
    },
  });
