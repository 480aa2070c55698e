import { fetchWith } from "../cookies";
import type { SignInPage } from "../protocol";
import type { Service } from "./service";

const service = "QVExternalLoginPage";

/** The window itself is drawn by the page: over everything, as the phone's own would lie. */
export const externalLoginPage: Service = {
  open: (page, signIn: SignInPage) => page.send({ signIn }),
  close: (page) => page.send({ signIn: null }),

  logout(page, { logoutUrl }: { logoutUrl: string }) {
    const end = () => page.send({ slot: "onUnauthorized", service, values: [] });
    fetchWith(page.device.cookies, logoutUrl, { method: "POST" }).then(end, end);
  },
};
