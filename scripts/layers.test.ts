import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { expect, test } from "vitest";
import { checkLayers } from "./layers.js";

test.each([
  [
    "an import from a higher room",
    { "core/log.ts": 'import { box } from "#screen/box";', "screen/box.ts": "" },
    [/core\/log\.ts.*"screen".*published name/],
  ],
  [
    "a circle",
    { "core/a.ts": 'import { b } from "./b";', "core/b.ts": 'export { a } from "./a";' },
    [/in a circle: .*a\.ts -> .*Move what they share/],
  ],
  [
    "types of one another",
    { "core/a.ts": 'import type { B } from "./b";', "core/b.ts": 'import { a } from "./a";' },
    [],
  ],
  [
    "an import over several lines",
    { "core/a.ts": 'import {\n  one,\n} from "../sync/b";', "sync/b.ts": "" },
    [/"sync"/],
  ],
])("%s", (_, files, mistakes) => {
  const root = mkdtempSync(join(tmpdir(), "layers-"));
  for (const [name, text] of Object.entries(files)) {
    mkdirSync(dirname(join(root, "src", name)), { recursive: true });
    writeFileSync(join(root, "src", name), text as string);
  }
  expect(checkLayers(root)).toEqual(mistakes.map((pattern) => expect.stringMatching(pattern)));
  rmSync(root, { recursive: true });
});
