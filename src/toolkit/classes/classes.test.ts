/*
 * Checks that classes written in modules and classes defined by scripts behave alike in their
 * options, hooks, statics, names, mixins and base calls, and in how they end. `Panel` and
 * `WidePanel` serve several tests, while the other classes belong to one group or test. Published
 * classes are entered in a registry that all tests here share, so a new test needs names of its
 * own unless it means to replace a class.
 */
import { describe, expect, expectTypeOf, test, vi } from "vitest";
import { Evented } from "../events";
import { Base, further } from "./base";
import { addOperations, define } from "./define";
import { mix } from "./mixin";
import { option, options } from "./options";
import { published, singleton } from "./publish";
import {
  classNameOf,
  createByName,
  createByType,
  find,
  isOrDerives,
  publishedBase,
  publishedSubclasses,
  root,
} from "./registry";

type Script = any;
const Quovane = root as Script;

/**
 * `Columns` is listed in `ownStatics` so that subclasses don't see it, although a static is
 * otherwise inherited in JavaScript.
 */
@published("Quovane.test.Panel", { also: ["Quovane.TestPanel"], type: "qvtestpanel", ownStatics: ["Columns"] })
class Panel extends options(Evented, {
  title: "none",
  size: option<number, number | string>(1),
  layout: { kind: "fit", gap: 4 },
  list: [] as string[],
  footer: null as string | null,
}) {
  static Manager: unknown = "base";
  static Columns: unknown = { a: 1 };
  /**
   * Reads `Manager` through `this`, so the answer follows the class on which it is called.
   */
  static describe(): string {
    return `panel ${this.Manager}`;
  }
  /**
   * `create` applies options only after `new` has finished, so the update hooks find this list in
   * place.
   */
  steps: string[] = [];
  frame = "thin";

  /**
   * Turns "5" into 5. Answering `undefined` refuses the value, and the option keeps what it had.
   */
  applySize(size: number | string) {
    return size === "refuse" ? undefined : Number(size);
  }
  /**
   * `old` is undefined for the first value, which gives the step `size undefined>5`.
   */
  updateSize(size: number, old: number | undefined) {
    this.steps.push(`size ${old}>${size}`);
  }
  updateTitle(title: string, old: string | undefined) {
    // Reading an option that wasn't reached yet applies it first.
    this.steps.push(`title ${old}>${title} beside ${this.size}`);
  }
  greet(name: string) {
    return `hello ${name}`;
  }
}

@published("Quovane.test.WidePanel")
class WidePanel extends options(Panel, { title: "wide", layout: { gap: 8 } }) {
  override greet(name: string) {
    return `${super.greet(name)}!`;
  }
}

describe("a class written in a module and one defined by a script", () => {
  // Its `layout` names only `kind`, so the gap of 8 from `WidePanel` has to remain after merging.
  const Scripted = define("Quovane.test.Scripted", {
    extend: "Quovane.test.WidePanel",
    also: "Quovane.ScriptedPanel",
    options: { colour: "red", layout: { kind: "card" } },
    statics: { Columns: { b: 2 }, own: 1 },
    inheritedStatics: {
      describe() {
        return `scripted ${(this as Script).callBase()}`;
      },
    },
    // `early` is set before `callBase`, which applies the options: `updateColour` runs within that
    // call and already reads it.
    constructor(config: object) {
      (this as Script).early = "early";
      (this as Script).callBase(config);
    },
    frame: "thick",
    greet(name: string) {
      // The base gets the changed name: `Panel` answers "hello YOU", `WidePanel` adds "!", and
      // this adds " from thick red".
      return `${this.callBase(name.toUpperCase())} from ${this.frame} ${this.colour}`;
    },
    updateColour(colour: string) {
      this.steps.push(`${this.early} ${colour}`);
    },
  }) as unknown as typeof WidePanel;

  @published("Quovane.test.OnTop")
  class OnTop extends Scripted {
    override greet(name: string) {
      return `on top: ${super.greet(name)}`;
    }
  }

  test.each([
    ["in a module", WidePanel, "hello you!", []],
    ["by a script", Scripted, "hello YOU! from thick red", ["early red"]],
    ["in a module over a script's", OnTop, "on top: hello YOU! from thick red", ["early red"]],
  ])("made %s: options, hooks and base calls are alike", (_, cls, greeting, more) => {
    // The same object must come out of `create`, of a plain `new` as scripts write it, and of a
    // search by name.
    for (const panel of [
      cls.create({ size: "5", list: ["x"] }),
      new (cls as Script)({ size: "5", list: ["x"] }),
      createByName<WidePanel>(classNameOf(cls), { size: "5", list: ["x"] }),
    ]) {
      // `title` is declared first, yet the step for `size` comes first: `updateTitle` reads
      // `this.size`, which is still pending and is applied at that moment. Colour belongs to the
      // scripted subclass and comes last.
      expect(panel.steps).toEqual(["size undefined>5", "title undefined>wide beside 5", ...more]);
      expect(panel.greet("you")).toBe(greeting);
      expect(panel.self).toBe(cls);
      expect(panel.layout.gap).toBe(8);
      panel.size = 5;
      // Setters return the object, so they chain. Had the refused value been kept as undefined,
      // the last step would read `size undefined>7`.
      (panel as Script).setSize("refuse").setSize("7");
      expect(panel.steps.at(-1)).toBe("size 5>7");
    }
    // A class that was never published can be made with a plain `new` too.
    const Unpublished: Script = class extends cls {};
    expect(new Unpublished({ size: "5" }).size).toBe(5);
  });

  test("statics: own ones are absent below, inherited ones are read until written", () => {
    expect([Panel.Columns, WidePanel.Columns, Scripted.Columns, OnTop.Columns]).toEqual([
      { a: 1 },
      undefined,
      { b: 2 },
      undefined,
    ]);
    expect([(Scripted as Script).own, (OnTop as Script).own]).toEqual([1, undefined]);
    // Writing on `WidePanel` leaves "base" on `Panel`. `OnTop` has no `Manager` of its own and
    // finds "wide" above it; its `describe` comes from `Scripted`, which puts "scripted" before
    // the base's answer.
    WidePanel.Manager = "wide";
    expect([Panel.describe(), WidePanel.describe(), OnTop.describe()]).toEqual([
      "panel base",
      "panel wide",
      "scripted panel wide",
    ]);
  });

  test("names: every name answers the same class, and classes know theirs", () => {
    expect(Quovane.test.Panel).toBe(Panel);
    expect(Quovane.TestPanel).toBe(Panel);
    expect(find("Quovane.ScriptedPanel")).toBe(Scripted);
    expect((globalThis as Script).define).toBe(Quovane.define);
    expect(createByType<Panel>("qvtestpanel", { title: "t" }).title).toBe("t");
    expect(classNameOf(OnTop.create())).toBe("Quovane.test.OnTop");
    expect(publishedBase(WidePanel)).toBe(Panel);
    // Only direct subclasses are listed: `Scripted` derives from `WidePanel` and is absent.
    expect(publishedSubclasses(Panel)).toEqual([WidePanel]);
    expect([isOrDerives(OnTop, Panel), isOrDerives(Panel, OnTop)]).toEqual([true, false]);
    // What every JavaScript object inherits must not be taken for a class.
    expect(find("constructor")).toBeUndefined();
    expect(() => createByName("Quovane.Missing")).toThrow('There is no class "Quovane.Missing"');
  });
});

describe("options", () => {
  test("lists and records are new for each object, and a configuration merges over the class's records", () => {
    // `{ gap: 1 }` replaces only the gap, and `kind` stays "fit". The second panel still has 4, so
    // the merge hasn't changed the class's own record.
    const [one, two] = [Panel.create({ layout: { gap: 1 } }), Panel.create()];
    one.list.push("x");
    expect([two.list, one.layout, two.layout]).toEqual([[], { kind: "fit", gap: 1 }, { kind: "fit", gap: 4 }]);
    expectTypeOf(one.footer).toEqualTypeOf<string | null>();
  });

  test("the configuration stays readable, and the current one lists every option in order", () => {
    // `isMain` is no option: it stays in `initialConfig` but is missing from the current
    // configuration. That one follows the order of declaration, so `footer` comes last though
    // `title` and others weren't given.
    const panel = Panel.create({ ...further({ isMain: true }), footer: null });
    expect(panel.initialConfig).toEqual({ isMain: true, footer: null });
    expect(Object.keys(panel.getCurrentConfig())).toEqual(["title", "size", "layout", "list", "footer"]);
  });

  test("an overridden getter or setter counts for the property too", () => {
    class Loud extends Panel {
      /**
       * Goes through `readOption`, since reading `this.title` here would call this getter again.
       * "a" is kept as "A" and read as "A!".
       */
      getTitle() {
        return `${this.readOption("title")}!`;
      }
      setTitle(title: string) {
        this.keepOption("title", title.toUpperCase());
      }
    }
    const loud = Loud.create({ title: "a" });
    expect(loud.title).toBe("A!");
  });
});

test("a singleton takes the place of its namespace, and can be given more operations later", () => {
  // Published before the singleton exists, so `Quovane.testcore` already holds a class that must
  // remain reachable once the singleton takes that place.
  @published("Quovane.testcore.Info")
  class Info extends Base {}
  class Core extends Base {
    Platform = "hybrid";
    name() {
      return "core";
    }
  }
  const core = singleton(Core, "Quovane.testcore", { also: ["Quovane.TestCore"] });
  expect(Quovane.testcore).toBe(core);
  expect(Quovane.testcore.Info).toBe(Info);
  expect(Quovane.TestCore.name()).toBe("core");
  // Each round's `callBase` reaches the operation as it stood before: "core", then "core!", then
  // "core!?".
  for (const more of ["!", "?"]) {
    addOperations(core, {
      name() {
        return `${(this as Script).callBase()}${more}`;
      },
    });
  }
  expect(Quovane.testcore.name()).toBe("core!?");
  // Extending a singleton by its name builds on its class. Operations added to the `core` object
  // and classes below its name don't come along.
  const Other = define("Quovane.testother", { extend: "Quovane.testcore", singleton: true }) as Script;
  expect([Other.name(), Other.Info]).toEqual(["core", undefined]);
});

test("a script replaces operations of a class that stands, for all of its objects and subclasses", () => {
  @published("Quovane.test.Door")
  class Door extends options(Base, { state: "open" }) {
    static count() {
      return 1;
    }
    tell() {
      return `is ${this.state}`;
    }
  }
  class Gate extends Door {}
  // Made before the override, so its state was applied without `applyState` and stays "open",
  // while its `tell` is already the new one. The gate made afterwards gets "SHUT".
  const earlier = Gate.create();
  Quovane.override("Quovane.test.Door", {
    statics: { count: () => 2 },
    tell: function (this: Script) {
      return `it ${this.callBase()}`;
    },
    applyState: (state: string) => state.toUpperCase(),
  });
  expect([earlier.tell(), Gate.create({ state: "shut" }).tell(), Gate.count()]).toEqual([
    "it is open",
    "it is SHUT",
    2,
  ]);
  expect(() => Quovane.override("Quovane.test.None", {})).toThrow(/no class/);
});

test("a class stands below another one's name, whichever was there first; a class defined again replaces the other", () => {
  const Page = define("Quovane.testpage", {});
  // `testpage` exists before the class below it, `testlist` only after. Both orders must keep
  // `View` reachable.
  for (const name of ["testpage.View", "testlist.View"]) define(`Quovane.${name}`, {});
  define("Quovane.testlist", { extend: Page });
  expect(Quovane.testpage.View).toBe(find("Quovane.testpage.View"));
  expect(Quovane.testlist.View).toBe(find("Quovane.testlist.View"));
  // Defining the name again must leave one subclass in the list, the new one, and keep `View`
  // below it.
  const List = define("Quovane.testlist", { extend: Page });
  expect(publishedSubclasses(Page)).toEqual([List]);
  expect(Quovane.testlist.View).toBe(find("Quovane.testlist.View"));
});

test("mixins bring their operations and options", () => {
  class Sized extends options(Base, { width: 3 }) {
    double() {
      return this.width * 2;
    }
  }
  class Box extends mix(Base, Sized) {}
  expect(Box.create({ width: 4 }).double()).toBe(8);
  // `callBase` reaches the mixin's operation: 3 * 2 + 1 is 7. The `getUnit` of the second mixin
  // counts for the property, so `unit` reads "own" and not "px".
  const Scripted = define("Quovane.test.Mixed", {
    mixins: [Sized, define("Quovane.test.Unit", { options: { unit: "px" }, getUnit: () => "own" })],
    double: function () {
      return this.callBase() + 1;
    },
  });
  const mixed = (Scripted as Script).create();
  expect([mixed.double(), mixed.unit]).toEqual([7, "own"]);
  // One function serves two mixins, so its `callBase` has to find a different base in each place.
  const twice = function (this: Script) {
    return this.callBase() * 2;
  };
  const Twice = define("Quovane.test.Twice", { double: twice });
  const Again = define("Quovane.test.Again", { extend: Scripted, mixins: [Twice] });
  // `Again` doubles 7 to 14. `Last` adds only `Twice2`, which gives 28; `Twice` is already there
  // through `Again`, and counting it once more would give 56.
  const Last = define("Quovane.test.Last", {
    extend: Again,
    mixins: [define("Quovane.test.Twice2", { double: twice }), Twice],
  });
  expect([Again, Last].map((cls) => (cls as Script).create().double())).toEqual([14, 28]);
});

test("a mixin never hides what its class does at the end of an object", () => {
  const ended = vi.fn();
  // Doesn't call its base, so it runs only if nothing mixed in covers it.
  const ending = { destroy: () => ended() };
  // `Evented` is already among the ancestors here and in the next class, so mixing it in again
  // must not put its `destroy` over the class's own.
  const Raising = define("Quovane.test.Raising", { extend: Evented, mixins: [Evented], ...ending }) as Script;
  const Again = define("Quovane.test.RaisingAgain", { extend: Raising, mixins: [Evented] }) as Script;
  Again.create().destroy();
  expect(ended).toHaveBeenCalledOnce();
  // Here the base doesn't derive from `Evented`, whose `destroy` would cover the one in `ending`.
  // `define` throws, so the loss can't go unnoticed.
  expect(() =>
    define("Quovane.test.Lost", { extend: define("Quovane.test.Ending", ending), mixins: [Evented] }),
  ).toThrow('Evented can\'t be mixed in: its "destroy" would hide');
});

test("what an object owns is given back once, last taken first", () => {
  const released = vi.fn();
  class Owner extends Base {
    override construct(config: Record<string, unknown>) {
      super.construct(config);
      this.own(() => released("first"));
      this.own(() => released("second"));
    }
  }
  const owner = Owner.create();
  owner.destroy();
  // Returns at once because `isDestroyed` is set, so no release runs twice.
  owner.destroy();
  expect(released.mock.calls).toEqual([["second"], ["first"]]);
});
