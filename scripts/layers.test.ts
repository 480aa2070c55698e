/*
 * Runs checkLayers on small projects written to a temporary folder, one per row. A row gives a
 * title, the files below src with their text, and a pattern for each mistake expected, in order;
 * an empty list demands that nothing is reported.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { expect, test } from "vitest";
import { checkLayers } from "./layers.js";

const higher = /core\/a\.ts.*"sync".*published name/;

// "sync" stands after "core" in rooms, so core/a.ts may not import from it. In "a circle",
// "./a.js" is resolved to a.ts, which closes a -> b -> a; a type import is not counted as loaded,
// so "types of one another" leaves only b -> a.
test.each([
  ["a higher room", { "core/a.ts": 'import { b } from "#sync/b";', "sync/b.ts": "" }, [higher]],
  ["over several lines", { "core/a.ts": 'import {\n  one,\n} from "../sync/b";', "sync/b.ts": "" }, [higher]],
  ["all of a module", { "core/a.ts": 'export * from "../sync/b";', "sync/b/index.ts": "" }, [higher]],
  ["a type", { "core/a.ts": 'type B = import("#sync/b").B;', "sync/b.ts": "" }, [higher]],
  ["when it is needed", { "core/a.ts": 'const b = await import("#sync/b");', "sync/b.ts": "" }, [higher]],
  ["files by a pattern", { "core/a.ts": 'import.meta.glob(["./*.ts", "../sync/*.ts"]);' }, [higher]],
  ["a file outside of src", { "core/a.ts": 'import "../../dev/host";' }, [/core\/a\.ts.*outside of src: move/]],
  ["outside of src, by a test", { "core/tests/a.ts": 'import "../../../dev/host";' }, []],
  ["an unknown room", { "kitchen/a.ts": 'import "../core/a";' }, [/src\/kitchen is no known room: add it/]],
  [
    "a circle",
    { "core/a.ts": 'import { b } from "./b";', "core/b.ts": 'export { a } from "./a.js";' },
    [/in a circle: .*a\.ts -> .*Move what they share/],
  ],
  [
    "types of one another",
    { "core/a.ts": 'import type { B } from "./b";', "core/b.ts": 'import { a } from "./a";' },
    [],
  ],
  ["odd files", { "core/a.ts/b.txt": "", "core/a.d.ts": 'import "#sync/b";', "core/b.ts": '"import' }, []],
])("an import of %s", (_, files, mistakes) => {
  const root = mkdtempSync(join(tmpdir(), "layers-"));
  for (const [name, text] of Object.entries(files)) {
    // "core/a.ts/b.txt" makes a.ts a folder, which must not be read as a module.
    mkdirSync(dirname(join(root, "src", name)), { recursive: true });
    writeFileSync(join(root, "src", name), text as string);
  }
  expect(checkLayers(root)).toEqual(mistakes.map((pattern) => expect.stringMatching(pattern)));
  rmSync(root, { recursive: true });
});
