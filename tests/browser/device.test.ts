import type { Client, Variant } from "../contracts/client";
import { deviceContract } from "../contracts/device";
import { Phone } from "./phone";

/** The client in Chromium, which reaches its device over loopback. */
async function pageClient(variant: Variant): Promise<Client> {
  const phone = new Phone({ query: variant === "browser" ? "platform=webkit" : "" });
  // The main page itself leads a device without a user to the sign-in.
  const page = await phone.open("gallery.html");
  return {
    run: (work, argument) => page.evaluate(work as never, argument as never),
    control: (name, ...args) => phone.control(name, ...args),
    reload: async () => void (await page.reload()),
    close: () => phone.close(),
  };
}

deviceContract("in the native shell", "native", () => pageClient("native"));
deviceContract("in a browser", "browser", () => pageClient("browser"));
