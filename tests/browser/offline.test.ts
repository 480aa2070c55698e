/*
 * Plays shared stories of offline work in a browser page, once without a query and once for the
 * webkit platform. `start` opens a device for each test and offers `call`, which runs a story's
 * function in the page, and `restart`, which reloads it. The steps run strictly in order, and the
 * errors collected by the phone are compared before it is closed.
 */
import { describe, expect, inject, test } from "vitest";
import { declare, descriptions, install, story } from "../offlineStory";
import { bind } from "../onlineClient";
import { tellStructureStory } from "../structureStory";
import { Phone, readyQuiet } from "./phone";

/** Opens a page on a device of its own. */
async function start(query: string) {
  const phone = new Phone();
  const page = await phone.openQuiet(query);
  return {
    phone,
    // The function travels as source text and its arguments as JSON, so it can use its parameters
    // and the page's globals, but nothing from its own module.
    call: (use: unknown, ...args: unknown[]) =>
      page.evaluate(`(${use})(Quovane${args.map((arg) => `, ${JSON.stringify(arg)}`).join("")})`),
    async restart() {
      await page.reload();
      await readyQuiet(page);
    },
  };
}

describe.each(["", "platform=webkit"])("in a browser with the query '%s'", (query) => {
  test("an offline user's work", async () => {
    const { phone, call, restart } = await start(query);
    await call(install, descriptions);
    await call(declare, descriptions);
    for (const step of story) {
      if (step === "restart") {
        await restart();
        // A reload discards the classes declared in the page, so they are declared again.
        // `install` is not repeated: the story goes on with what was stored before.
        await call(declare, descriptions);
      } else expect(await call(step.use), step.name).toEqual(step.expected);
    }
    expect(phone.errors).toEqual([]);
    await phone.close();
  });

  test("an application whose structure changes and is given up", async () => {
    const { phone, call, restart } = await start(query);
    const serverUrl = phone.address("server/");
    await call(bind, { serverUrl, workspaceId: "0;Default", login: "ann", password: inject("password") });
    const control = (name: string, body: object) =>
      fetch(`${serverUrl}__dev/${name}`, { method: "POST", body: JSON.stringify(body) });
    await tellStructureStory({ call, restart, control });
    expect(phone.errors).toEqual([]);
    await phone.close();
  });
});
