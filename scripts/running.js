import { mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";

/** Whether a process of that number runs on this machine; one of another user can be seen, but not signalled. @param {unknown} id */
export function isRunning(id) {
  const number = Number(id);
  if (!Number.isInteger(number) || number <= 0) return false;
  try {
    return process.kill(number, 0);
  } catch (error) {
    return codeOf(error) === "EPERM";
  }
}

/** @param {unknown} error */
const codeOf = (error) => /** @type {NodeJS.ErrnoException} */ (error).code;

/**
 * Lets one command at a time do something. A lock whose process has ended counts no more, and neither does one that stays
 * without a process: who made it ended at once.
 * @param {string} lock @returns {() => void} ends the turn
 */
export function takeTurn(lock) {
  /** @type {string | undefined} */
  let before;
  for (;;) {
    try {
      writeFileSync(lock, String(process.pid), { flag: "wx" });
      return () => rmSync(lock, { force: true });
    } catch (error) {
      if (codeOf(error) !== "EEXIST") throw error;
    }
    const owner = read(lock);
    if (owner === before && !isRunning(owner)) rmSync(lock, { force: true });
    else {
      if (owner !== before && isRunning(owner)) console.log(`Waiting for process ${owner}, which holds ${lock} ...`);
      Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 300);
    }
    before = owner;
  }
}

/** @param {string} file */
function read(file) {
  try {
    return readFileSync(file, "utf8");
  } catch {
    return undefined;
  }
}

/**
 * Marks a folder as used by this process until it ends.
 * @param {string} folder @returns {string[]} the numbers of the other processes that use it
 */
export function shareFolder(folder) {
  mkdirSync(folder, { recursive: true });
  const own = join(folder, `${userMark}${process.pid}`);
  writeFileSync(own, "");
  process.on("exit", () => rmSync(own, { force: true }));
  const marks = readdirSync(folder).filter((name) => name.startsWith(userMark) && join(folder, name) !== own);
  for (const name of marks) if (!isRunning(name.slice(userMark.length))) rmSync(join(folder, name), { force: true });
  return marks.map((name) => name.slice(userMark.length)).filter(isRunning);
}

const userMark = ".used-by-";
