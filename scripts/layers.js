import { readdirSync, readFileSync } from "node:fs";
import { dirname, join, relative, resolve, sep } from "node:path";
import { fileURLToPath } from "node:url";
import { root as project } from "./install.js";
import { rooms } from "./rooms.js";

/** `import … from "…"`, `export … from "…"` and `import "…"`, also over several lines. */
const statement = /^\s*(?:import|export)\b\s*(type\b(?!\s+from\b)\s*)?(?:[^"';()]*?\bfrom\s*)?["']([^"']+)["']/gm;
/** `import("…")`, as a value or a type, and each pattern of `import.meta.glob("…")`: neither runs when a module is loaded. */
const call = /\bimport(?:\.meta\.glob(?:<[^>]*>)?)?\(\s*(\[[^\]]*\]|["'`][^"'`]*["'`])/g;

/**
 * Finds imports that go up or out of `src`, and modules that import each other in a circle.
 * @param {string} root the project's folder
 * @returns {string[]} a sentence for each mistake
 */
export function checkLayers(root) {
  const source = join(root, "src");
  /** The modules by path, each with those that are loaded before it. @type {Map<string, string[]>} */
  const modules = new Map();
  const entries = readdirSync(source, { recursive: true, withFileTypes: true });
  for (const entry of entries) {
    if (entry.isFile() && /(?<!\.d)\.tsx?$/.test(entry.name)) modules.set(join(entry.parentPath, entry.name), []);
  }
  /** @type {Set<string>} */
  const mistakes = new Set();
  for (const [file, needed] of modules) {
    const name = relative(root, file);
    const room = roomOf(source, file);
    if (!rooms.includes(room)) {
      mistakes.add(`src/${room} is no known room: add it to scripts/rooms.js in its place, or move its files.`);
      continue;
    }
    const isTest = /\.test\.tsx?$/.test(file) || relative(source, file).split(sep).includes("tests");
    for (const { path, isLoaded } of importsOf(readFileSync(file, "utf8"))) {
      const target = path.startsWith("#") ? join(source, path.slice(1)) : resolve(dirname(file), path);
      const found = [target, `${target}.ts`, `${target}.tsx`, join(target, "index.ts"), target.replace(/\.js$/, ".ts")];
      const module = found.find((path) => modules.has(path));
      if (module && isLoaded) needed.push(module);
      if (isTest || path.endsWith(".json")) continue;
      const other = roomOf(source, module ?? target);
      if (other === "..") {
        mistakes.add(`${name} imports "${path}" from outside of src: move what it needs into a room of src.`);
      } else if (rank(other) > rank(room)) {
        mistakes.add(
          `${name} (room "${room}") imports "${path}" from the higher room "${other}": reach it at call ` +
            "time by its published name with service(), or move the code to the room where it belongs.",
        );
      }
    }
  }
  for (const circle of findCircles(modules)) {
    const files = circle.map((file) => relative(source, file)).join(" -> ");
    mistakes.add(`These modules import each other in a circle: ${files}. Move what they share to a module of its own.`);
  }
  return [...mistakes];
}

/**
 * The project's own files that a module names, and whether they are loaded before it.
 * @param {string} text
 */
function importsOf(text) {
  const stated = [...text.matchAll(statement)].map(([, type, path = ""]) => ({ path, isLoaded: !type }));
  const called = [...text.matchAll(call)].flatMap(([, paths = ""]) =>
    [...paths.matchAll(/["'`]([^"'`]*)["'`]/g)].map(([, path = ""]) => ({ path, isLoaded: false })),
  );
  return [...stated, ...called].filter(({ path }) => /^[.#]/.test(path));
}

/** A pattern that names no single room may reach the highest. @param {string} room */
function rank(room) {
  return rooms.includes(room) ? rooms.indexOf(room) : rooms.length - 1;
}

/** The room of a file; what stands in `src` itself belongs to the highest. @param {string} source @param {string} file */
function roomOf(source, file) {
  const [room = "", ...rest] = relative(source, file).split(sep);
  return rest.length > 0 || room === ".." ? room : (rooms.at(-1) ?? "");
}

/** @param {Map<string, string[]>} imports */
function findCircles(imports) {
  /** @type {string[][]} */
  const circles = [];
  /** @type {Map<string, "open" | "done">} */
  const states = new Map();
  /** @type {string[]} */
  const path = [];
  /** @param {string} file */
  const visit = (file) => {
    states.set(file, "open");
    path.push(file);
    for (const next of imports.get(file) ?? []) {
      const state = states.get(next);
      if (state === "open") circles.push([...path.slice(path.indexOf(next)), next]);
      else if (!state) visit(next);
    }
    path.pop();
    states.set(file, "done");
  };
  for (const file of imports.keys()) if (!states.has(file)) visit(file);
  return circles;
}

if (process.argv[1] === fileURLToPath(import.meta.url)) {
  const mistakes = checkLayers(project);
  for (const mistake of mistakes) console.error(mistake);
  process.exitCode = mistakes.length > 0 ? 1 : 0;
}
