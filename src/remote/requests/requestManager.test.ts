import { beforeEach, expect, test } from "vitest";
import { enter } from "#toolkit/classes/registry";
import { settled } from "../../../tests/clock";
import { requestManager } from "./requestManager";

/** What the server answers to the next sends: a status each, 200 for a success. */
let statuses: number[];
const heard: string[] = [];

enter(
  {
    AuthType: "Internal",
    logout: ({ success }: { success: () => void }) => {
      heard.push("sign-out");
      success();
    },
    login: ({ success }: { success: () => void }) => {
      heard.push("sign-in");
      success();
    },
  },
  ["Quovane.core.LoginManager"],
);

function issue(name: string): void {
  requestManager.issueRequest({
    requestFn(config) {
      const status = statuses.shift() ?? 200;
      heard.push(`${name} ${status}`);
      if (status === 200) config.success?.(name);
      else config.failure?.({ status });
    },
    requestFnConfig: {
      success: (answer: string) => heard.push(`${answer} answered`),
      failure: ({ status }: { status: number }) => heard.push(`${name} failed with ${status}`),
    },
    responseToStatusCodeFn: ({ status }: { status: number }) => status,
  });
}

beforeEach(() => {
  heard.length = 0;
});

test("requests whose session has ended are sent again after one sign-in", async () => {
  statuses = [401];
  issue("a");
  issue("b");
  await settled();
  expect(heard).toEqual(["a 401", "sign-out", "sign-in", "a 200", "a answered", "b 200", "b answered"]);
});
