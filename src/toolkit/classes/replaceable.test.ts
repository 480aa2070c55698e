import { expect, test } from "vitest";
import { override } from "./define";
import { enter, namespace } from "./registry";
import { functionsOf, replaceable } from "./replaceable";

const Quovane = namespace("Quovane") as any;

test("modules call what scripts put in the place of a function, whichever of its names they use", () => {
  const { greet, shout } = replaceable("Quovane.util.String", {
    greet: (name: string) => `hello ${name}`,
    shout: (name: string) => `${greet(name)}!`,
  });
  const doors = {
    state: "open",
    tell() {
      return `is ${this.state}`;
    },
  };
  const { tell } = replaceable("Quovane.util", { sayHello: greet, ...functionsOf(doors, "tell") });
  expect([shout("you"), Quovane.util.sayHello("you"), tell()]).toEqual(["hello you!", "hello you", "is open"]);

  const { sayHello, tell: earlier } = Quovane.util;
  Quovane.util.sayHello = (name: string) => `${sayHello(name)} there`;
  Quovane.util.tell = () => `it ${earlier()}`;
  expect([shout("you"), doors.tell()]).toEqual(["hello you there!", "it is open"]);

  enter(Quovane.util.String, ["Quovane.util.String"]);
  override("Quovane.util.String", {
    greet(name: string) {
      return this.callBase(name).toUpperCase();
    },
  });
  expect([shout("you"), Quovane.util.sayHello("you")]).toEqual(["HELLO YOU THERE!", "HELLO YOU THERE"]);
  const statics = {
    greet(this: { callBase(name: string): string }, name: string) {
      return `${this.callBase(name)}?`;
    },
  };
  override("Quovane.util.String", { statics });
  expect(shout("you")).toBe("HELLO YOU THERE?!");
});

test("a function can't take the name of another", () => {
  const define = () => replaceable("Quovane.util.Date", { tomorrow: () => 1 });
  define();
  expect(define).toThrow("Quovane.util.Date.tomorrow");
});
