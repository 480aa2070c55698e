import { existsSync, readdirSync, readFileSync } from "node:fs";
import { dirname, join, relative, resolve } from "node:path";
import { fileURLToPath } from "node:url";
import { rooms } from "./rooms.js";

const importing = /^\s*(?:import|export)\s+(type\s+)?(?:[^"';]*?\sfrom\s+)?["']([.#][^"']*)["']/gm;

/**
 * Finds imports that go up and modules that import each other in a circle.
 * @param {string} root the project's folder
 * @returns {string[]} a sentence for each mistake
 */
export function checkLayers(root) {
  const source = join(root, "src");
  /** @type {Map<string, string[]>} */
  const imports = new Map();
  /** @type {string[]} */
  const mistakes = [];
  for (const name of readdirSync(source, { recursive: true, encoding: "utf8" })) {
    if (!/\.tsx?$/.test(name) || name.endsWith(".d.ts")) continue;
    const file = join(source, name);
    const isTest = /\.test\.ts$|(^|\/)tests\//.test(name);
    const room = roomOf(source, file);
    /** @type {string[]} */
    const needed = [];
    for (const [, isType, path = ""] of readFileSync(file, "utf8").matchAll(importing)) {
      const target = targetOf(source, file, path);
      if (!target) continue;
      const other = roomOf(source, target);
      if (!isTest && rank(other) > rank(room)) {
        mistakes.push(
          `${relative(root, file)} (room "${room}") imports "${path}" from the higher room "${other}": reach it at call ` +
            "time by its published name with service(), or move the code to the room where it belongs.",
        );
      }
      if (!isType) needed.push(target);
    }
    imports.set(file, needed);
  }
  for (const circle of findCircles(imports)) {
    const files = circle.map((file) => relative(source, file)).join(" -> ");
    mistakes.push(
      `These modules import each other in a circle: ${files}. Move what they share to a module of its own.`,
    );
  }
  return mistakes;
}

/** @param {string} source @param {string} file */
function roomOf(source, file) {
  const path = relative(source, file).split(/[\\/]/);
  return path.length > 1 ? (path[0] ?? "") : "shell";
}

/** @param {string} room */
function rank(room) {
  const place = rooms.indexOf(room);
  if (place < 0) throw new Error(`src/${room} is no known room: add it to scripts/rooms.js in its place.`);
  return place;
}

/** @param {string} source @param {string} file @param {string} path */
function targetOf(source, file, path) {
  const base = path.startsWith("#") ? join(source, path.slice(1)) : resolve(dirname(file), path);
  return [`${base}.ts`, join(base, "index.ts")].find(existsSync);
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
  const mistakes = checkLayers(process.cwd());
  for (const mistake of mistakes) console.error(mistake);
  process.exitCode = mistakes.length > 0 ? 1 : 0;
}
