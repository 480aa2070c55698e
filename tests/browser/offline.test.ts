import { expect, test } from "vitest";
import { declare, descriptions, install, story } from "../offlineStory";
import { Phone } from "./phone";

test.each(["", "platform=webkit"])("an offline user's work, in a browser with the query '%s'", async (query) => {
  const phone = new Phone();
  const page = await phone.open("MobileMainPage.html", query);
  const call = (use: unknown, ...args: unknown[]) =>
    page.evaluate(`(${use})(Quovane${args.map((arg) => `, ${JSON.stringify(arg)}`).join("")})`);
  const hasStarted = () => page.getByText("The app has started.").waitFor();

  await hasStarted();
  await call(install, descriptions);
  await call(declare, descriptions);
  for (const step of story) {
    if (step === "restart") {
      await page.reload();
      await hasStarted();
      await call(declare, descriptions);
    } else expect(await call(step.use), step.name).toEqual(step.expected);
  }
  expect(phone.errors).toEqual([]);
  await phone.close();
});
