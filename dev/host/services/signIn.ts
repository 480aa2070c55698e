import type { Page } from "../device";
import { keysOf } from "./keyStore";
import { errorTypes, post, settingsOf } from "./serverAccess";
import type { Service } from "./service";

const forgery = "ORVCSRF";
const read = ({ device }: Page, address: string, name: string) => device.cookies.for(address).get(name) ?? "";

export const cookie: Service = {
  get: read,
  getCSRF: (page, address: string) => read(page, address, forgery),
  clearAll: ({ device }) => device.cookies.clear(),
};

async function signOut({ device }: Page): Promise<void> {
  await post(device, "rest/MainMenuService/Logout");
}

/** Signs in with the name that the client has written down and the password that the phone keeps for it. */
export const authEngine: Service = {
  async login(page) {
    const body = {
      UserName: settingsOf(page.device).Login,
      UserPassword: keysOf(page.device).get("Password"),
      TimeZoneOffset: new Date().getTimezoneOffset(),
    };
    const answer = await post(page.device, "ServiceModel/AuthService.svc/Login", { body, inWorkspace: false });
    const { Code } = JSON.parse(answer) as { Code: number };
    if (Code !== 0) throw { errorType: errorTypes.wrongLogin, message: "The server refused the name or the password" };
  },
  logout: signOut,
};

/** What native services do at the server in the user's name. */
export const serverServices: Service = {
  MainMenuService_logout: signOut,
  FeatureService_getFeatureState: () => false,
  ApprovalService_approve: () => undefined,
  ApprovalService_reject: () => undefined,
};
