import type { Service } from "./service";

/** The folder of the file system in which all of the application's own lie. */
export const rootFolder = "Pellium700";

const probe = "0/Mobile/Services/MobileCodeService.ashx";

export const applicationInfo: Service = {
  getIsActive: ({ device }) => device.settings.isActive,
  getVersion: () => "7.14.2",
  getSystemFeatures: () => ({ telephony: true }),
  getApplicationProperties: () => ({ RootAppDirectory: rootFolder }),
  getCarrierCountryCode: () => "gb",
  checkAppStoreVersion: () => undefined,
  openAppStore: () => undefined,

  /** Asks whether a server of ours answers there; gives the address that did. */
  async validateUrl({ device }, address: string, milliseconds: number) {
    const base = address.endsWith("/") ? address : `${address}/`;
    let answer: Response;
    try {
      device.checkConnection();
      answer = await fetch(base + probe, { signal: AbortSignal.timeout(milliseconds || 30_000) });
    } catch (error) {
      const { code } = ((error as Error).cause ?? {}) as { code?: string };
      throw { code: code === "ERR_TLS_CERT_ALTNAME_INVALID" ? 2 : 1 };
    }
    if (answer.status !== 200 || (await answer.text()) !== "") throw { code: 1 };
    return answer.url.endsWith(probe) ? answer.url.slice(0, -probe.length) : address;
  },
};
