import { expect, test } from "vitest";
import { Base } from "./base";
import { published, singleton } from "./publish";
import { service } from "./service";

interface BellService {
  ring(times: number): string;
}
declare module "./service" {
  interface Services {
    "Quovane.test.Bell": BellService;
  }
}

test("callers reach a service as soon as it is published, and the compiler holds its provider to the contract", () => {
  const bell = service("Quovane.test.Bell", { ring: () => "silence" });
  expect(bell().ring(2)).toBe("silence");
  class Bell extends Base {
    ring(times: number) {
      return "ding".repeat(times);
    }
  }
  class Gong extends Base {
    static ring(sound: string) {
      return sound;
    }
    ring(sound: string) {
      return sound;
    }
  }
  // @ts-expect-error: callers give a number
  singleton(Gong, "Quovane.test.Bell");
  // @ts-expect-error: by a further name, and with statics, it is the same
  published("Quovane.test.Gong", { also: ["Quovane.test.Bell"] })(Gong);
  singleton(Bell, "Quovane.test.Bell");
  expect(bell().ring(2)).toBe("dingding");
});
