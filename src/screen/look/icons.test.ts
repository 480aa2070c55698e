/*
 * Looks through the stylesheets under src for double-quoted url("...") references and fails with
 * the paths that lead to no file, each resolved from its stylesheet's own folder.
 */
import { existsSync, readdirSync, readFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { expect, test } from "vitest";

test("each picture that a style names is among the files", () => {
  const styles = readdirSync("src", { recursive: true, encoding: "utf8" }).filter((file) => file.endsWith(".css"));
  const missing = styles.flatMap((file) =>
    [...readFileSync(join("src", file), "utf8").matchAll(/url\("(?!data:|#)([^"]+)"\)/g)]
      .map(([, path = ""]) => join("src", dirname(file), path))
      .filter((path) => !existsSync(path)),
  );
  // Had no stylesheet been found, nothing could be missing and the next check would pass emptily.
  expect(styles.length).toBeGreaterThan(0);
  expect(missing).toEqual([]);
});
